#include "engine/lighting/sky/sky.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/lighting/sky/map_stack.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"

namespace engine {

static GroupRec* ReadObject() {
  constexpr int32_t kDamaged = -1000;
  const uint32_t layerCount = BfioReadLong(control.file);
  GroupRec* object = layerCount > 0 ? SkyNewEnvironmentObject() : nullptr;
  for (uint32_t i = 0; i < layerCount && !errors.AbortFlag; ++i) {
    const uint32_t id = BfioReadLong(control.file);
    if (!SkyReadLayer(*object, id)) ReportSystemError(FourCC("SKY "), 12, kDamaged);
  }
  return object && object->maps ? object : nullptr;
}

void SkyReadChunk() {
  constexpr uint32_t kMostSamples = 64;
  if (!frame.settings.sky) return;
  sky.samplesOnASide = std::clamp(BfioReadLong(control.file), 1u, kMostSamples);
  sky.background = ReadObject();
  sky.foreground = ReadObject();
  if (sky.background) frame.keepsTransmission = true;
}

}  // namespace engine
