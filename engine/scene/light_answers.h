#pragma once

#include "engine/scene/light_record.h"
#include "engine/scene/shading_sample.h"

// Lights are constant while a frame renders: what they give to a sample lies with the sample, so that rays
// may ask the same lights about other places while it waits for them.
namespace engine {

// What the last question about a light gave, with the place that it was asked for.
struct LightSampleState {
  const FacetRec* facet = nullptr;
  int32_t column = INT32_MAX, row = INT32_MAX;
  Point point;  // what the sample's rays hit has the same column and row
  Vec3 normal;
  float threshold = 0;
  float factor = 1;  // the light at the sample is colour times factor
  Color3 color;
  float cosine = 0;
  Vec3 direction;   // towards the light
  Color3 behind;    // of lights with a surface: what falls on the back, with its cosine,
  Color3 specular;  // and the highlight of areas. Both times the factor too
  uint32_t lit = 0;
  bool isFiltered = false;  // the colour went through the light's map and gel
};

inline LightSampleState& AnswerOf(ShadingSampleRec& sample, const LightRec& light) {
  return sample.lightAnswers[light.number];
}
inline const LightSampleState& AnswerOf(const ShadingSampleRec& sample, const LightRec& light) {
  return sample.lightAnswers[light.number];
}

// Room for the answers of all lights to one sample. It goes with the frame's memory.
LightSampleState* NewLightAnswers();

// For the sample of a facet that takes the place of another one, which may have lain at the same point.
void ForgetLightAnswers(ShadingSampleRec& sample);

}  // namespace engine
