#include "engine/scene/light_answers.h"

#include <memory>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

LightSampleState* NewLightAnswers() {
  const uint64_t count = frame.counters.lights, size = count * sizeof(LightSampleState);
  if (count == 0) return nullptr;
  auto* answers = static_cast<LightSampleState*>(EngineAlloc(size));
  if (answers) {
    std::uninitialized_value_construct_n(answers, count);
  } else {
    ReportOutOfMemory(FourCC("CTRL"), 8, size);
  }
  return answers;
}

void ForgetLightAnswers(ShadingSampleRec& sample) {
  for (uint32_t i = 0; i < frame.counters.lights; ++i) sample.lightAnswers[i].facet = nullptr;
}

}  // namespace engine
