#pragma once

#include "engine/lighting/visible_light/light_volumes.h"

namespace engine {

// Glows cover what lies behind them, volumes only add light.
struct VisibleLight {
  bool found = false;
  float opacity = 0;
  Color3 glow;
  Color3 volume;
};

// What shows of all lights between two points of a ray.
VisibleLight LightAlongRay(VolumeRay kind, const Point& start, const Point& end);

}  // namespace engine
