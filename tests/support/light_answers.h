#pragma once

#include <algorithm>

#include "engine/runtime/frame_state.h"
#include "engine/scene/light_answers.h"

namespace test_support {

// For tests that make lights by hand, numbered below 16: samples that get their defaults after this may ask
// them, and so may rays of a scene that is prepared after this. Others take what this returns.
inline engine::LightSampleState* MakeRoomForLightAnswers() {
  static engine::LightSampleState answers[16];
  std::ranges::fill(answers, engine::LightSampleState());
  engine::frame.counters.lights = std::size(answers);
  return engine::lights.answers = answers;
}

}  // namespace test_support
