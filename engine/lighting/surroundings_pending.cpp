// Until skies and global illumination are built, a frame that gets something from them stops the run with a
// message.
#include <array>

#include "common/four_char_code.h"
#include "engine/lighting/surroundings.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/light_record.h"

namespace engine {

void SkyReadChunk() {
  if (!frame.settings.sky) return;
  BfioReadLong(control.file);  // samples on a pixel's side
  for (int object = 0; object < 2; ++object) {
    const uint32_t layerCount = BfioReadLong(control.file);
    if (layerCount != 0) return ReportMissingFeature("draw skies");
  }
}

static bool SomeLightIsGlobal() {
  for (const LightRec* light = lights.first; light; light = light->next) {
    if (light->flags3 & kLightGlobal) return true;
  }
  return false;
}

void GillReadSettings() {
  enum Word {
    kEnabled = 1,
    kDirections = 2,
    kHitDirections = 3,
    kSurroundings = 11,
    kMode = 13,
    kBounces = 21
  };
  constexpr int32_t kPlainColor = 1;
  if (BfioPeekLong(control.file) != FourCC("cgil")) return;
  std::array<int32_t, 25> words;
  BfioReadNumbers(control.file, words.data(), words.size());
  for (int object = 0; object < 3; ++object) {
    const bool present = BfioReadLong(control.file) != 0;
    if (present && BfioReadLong(control.file) != 0) {
      return ReportMissingFeature("surround scenes with maps");
    }
  }

  const bool gathers = words[kDirections] > 0 || words[kHitDirections] > 0;
  const bool surrounded = words[kSurroundings] != 0 && words[kMode] == kPlainColor;
  const bool works = (gathers && (surrounded || words[kBounces] > 0)) || SomeLightIsGlobal();
  if (words[kEnabled] != 0 && frame.settings.rayTracing && works) {
    ReportMissingFeature("simulate global illumination");
  }
}

}  // namespace engine
