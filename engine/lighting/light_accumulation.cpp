#include "engine/lighting/light_accumulation.h"

#include <algorithm>
#include <utility>

#include "engine/runtime/color_math.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/light_record.h"

namespace engine {

constexpr float kDark = 1e-5f;

template <class Change>
static void ForEachAccumulation(Change change) {
  for (LightAccumulation* light = indirectLight.first; light; light = light->next) change(*light);
}

// ---- For a frame ----

LightAccumulation* ReadAccumulationCurve(RecordReader& in) {
  const LightResponseCurve* curve = ReadResponseCurve(in);
  auto* accumulation = curve ? EngineNew<LightAccumulation>() : nullptr;
  if (!accumulation) return nullptr;
  accumulation->curve = curve;
  accumulation->next = indirectLight.first;
  return indirectLight.first = accumulation;
}

void AccumulationSetParameters(float scale, float addedScale, float saturation) {
  constexpr float kLeastScale = 0.0001f;
  indirectLight.scale = std::max(scale, kLeastScale);
  indirectLight.addedScale = addedScale;
  indirectLight.desaturation = saturation > 0 ? 1 - saturation : 1;
}

bool AccumulationAllocateBuffers(int32_t count) {
  if (count == 0) return true;
  bool hasRoom = true;
  ForEachAccumulation([&](LightAccumulation& light) {
    light.directions = static_cast<Color3*>(EngineAlloc(uint64_t(count) * sizeof(Color3)));
    hasRoom &= light.directions != nullptr;
  });
  return hasRoom;
}

LightAccumulation* TakePhotonAccumulation(LightRec& light) {
  if (light.accumulation && !indirectLight.ofPhotons) indirectLight.ofPhotons = light.accumulation;
  return std::exchange(light.accumulation, nullptr);
}

void ApplyPhotonAccumulationCurve(Color3& color) {
  const LightResponseCurve& curve = *indirectLight.ofPhotons->curve;
  for (float* channel : {&color.red, &color.green, &color.blue})
    *channel = ResponseCurveValue(curve, *channel);
}

// ---- For a place that gathers light ----

void AccumulationBegin(int32_t directionCount) {
  indirectLight.directionCount = directionCount;
  ForEachAccumulation([](LightAccumulation& light) { light.sum = {}; });
}

void AccumulationBeginDirection(int32_t direction) {
  indirectLight.direction = direction;
  ForEachAccumulation([=](LightAccumulation& light) { light.directions[direction] = {}; });
}

void AccumulationRecord(LightAccumulation& accumulation, const Color3& color) {
  const Color3 arriving = color * indirectLight.share;
  accumulation.sum += arriving;
  accumulation.directions[indirectLight.direction] += arriving;
}

static void AccumulationComputeGains(LightAccumulation& light) {
  light.sum *= 1 / float(std::max(indirectLight.directionCount, 1));
  const Color3& mean = light.sum;
  light.hasLight = HighestPart(mean) > kDark;
  const auto gain = [&](float channel) {
    return ResponseCurveValue(*light.curve, channel) / std::max(channel, kDark);
  };
  light.gain = {gain(mean.red), gain(mean.green), gain(mean.blue)};
}

void AccumulationFinish() { ForEachAccumulation(AccumulationComputeGains); }

void AccumulationApply(Color3& color, int32_t direction) {
  constexpr float kUnseen = 0.0001f;
  ForEachAccumulation([&](LightAccumulation& light) {
    Color3& brought = light.directions[direction];
    if (!light.hasLight || HighestPart(brought) < kUnseen) return;
    const Color3 before = brought;
    brought *= light.gain;
    color += (brought - before) * indirectLight.scale;
  });
}

}  // namespace engine
