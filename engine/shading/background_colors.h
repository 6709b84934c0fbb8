#pragma once

#include "engine/runtime/frame_state.h"

// What lies behind the scene, by the direction in which one looks.
namespace engine {

inline bool HasGradient() { return frame.settings.gradient1 || frame.settings.gradient2; }

Point WorldDirection(const Point& direction);  // from camera space
float Elevation(const Point& world);           // the sine of the direction's angle above the horizon

// Where the frame has them.
void ApplySky(AlphaColor& background, float elevation);
void ApplyGround(AlphaColor& background, float elevation);

Color3 BackgroundForRay(const Vec3& direction);  // in camera space

}  // namespace engine
