// Until global illumination is built, a frame that gets something from it stops the run with a message.
#include "engine/lighting/global_illumination.h"

#include <array>

#include "common/four_char_code.h"
#include "engine/lighting/sky/surroundings.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/light_record.h"

namespace engine {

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
  ReadSurroundings();

  const bool gathers = words[kDirections] > 0 || words[kHitDirections] > 0;
  const bool surrounded =
      words[kSurroundings] != 0 && (words[kMode] == kPlainColor || surroundings.illumination);
  const bool works = (gathers && (surrounded || words[kBounces] > 0)) || SomeLightIsGlobal();
  if (words[kEnabled] != 0 && frame.settings.rayTracing && works) {
    ReportMissingFeature("simulate global illumination");
  }
}

}  // namespace engine
