#pragma once

#include <deque>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"
#include "engine/shading/illumination.h"
#include "tests/support/light_answers.h"

namespace engine {

// A white surface straight before the eye, one unit away, in a frame without lights.
struct LitSurface {
  GroupRec group;
  FacetRec facet;
  MaterialRec material;
  ShadingSampleRec sample;
  std::deque<LightRec> ownLights;

  LitSurface() {
    frame = FrameState();
    run = RunState();
    lights = LightList();
    sample.lightAnswers = test_support::MakeRoomForLightAnswers();
    group.flags = kGroupInPass;
    material.surface = material.ambientReflectance = material.diffuseFactors = material.specular = {1, 1, 1};
    sample.group = &group;
    sample.facet = &facet;
    sample.material = &material;
    sample.point = {0, 0, 1};
    sample.normal = sample.eye = {0, 0, -1};
  }
  ~LitSurface() { lights = LightList(); }
  LitSurface(const LitSurface&) = delete;

  // Light positions are seen from the surface, with z towards the eye.
  LightRec& AddLight(double x, double y, double z) {
    LightRec& light = ownLights.emplace_back();
    light.number = uint32_t(ownLights.size()) - 1;
    light.position = {x, y, 1 - z};
    light.color = {1, 1, 1};
    light.flags2 = 1 << 6;
    light.next = lights.first;
    return *(lights.first = &light);
  }

  Color3 Illuminated() {
    ++sample.sampleColumn;  // it remembers the lights' last answers
    sample.color = sample.specularSum = {};
    IlluminateSample(sample);
    return sample.color;
  }
  float Brightness() { return Illuminated().red; }
};

}  // namespace engine
