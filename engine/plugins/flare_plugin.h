#pragma once

#include <algorithm>
#include <limits>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "engine/runtime/math_types.h"

namespace engine {

// What something covers on the screen, in samples.
struct ScreenBox {
  static constexpr double kFar = std::numeric_limits<double>::infinity();
  double left = kFar, top = kFar, right = -kFar, bottom = -kFar;

  static ScreenBox Everything() { return {-kFar, -kFar, kFar, kFar}; }
  void Include(double x, double y) {
    left = std::min(left, x), right = std::max(right, x);
    top = std::min(top, y), bottom = std::max(bottom, y);
  }
};

// The lens flare of a light, and the plug-in that draws it. The host reference of its calls is the light.
struct FlareRec {
  plugin_protocol::PluginRecordHeader header;
  uint32_t library = 0;     // file reference
  float distanceScale = 0;  // the distance at which a flare that is scaled by it has its full strength
  float intensity = 1;

  // Points of the light, one or many, of which those that are seen come first. None when nothing can hide it.
  Point* points = nullptr;
  uint32_t pointCount = 0, seenCount = 0;
  ScreenBox box;  // of the points that were seen at first
};

}  // namespace engine
