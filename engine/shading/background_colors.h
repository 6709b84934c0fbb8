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

// In which the picture shows a place, counted in pixels from its upper left corner; in camera space, any
// length.
Point LineOfSight(double column, double row);

// Backgrounds and pixels are stored as the picture shows them.
Color3 LightOfPicture(const Color3& color);
Color3 PictureOfLight(const Color3& light);

Color3 BackgroundForRay(const Vec3& direction);  // in camera space

}  // namespace engine
