#include "engine/shading/background_colors.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/color_math.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/vector_math.h"

namespace engine {

Point WorldDirection(const Point& direction) {
  const Matrix4d& view = frame.camera.world;  // a rotation: its rows are the world's axes
  const auto along = [&](int row) {
    return view[row][0] * direction.x + view[row][1] * direction.y + view[row][2] * direction.z;
  };
  return {along(0), along(1), along(2)};
}

float Elevation(const Point& world) {
  const double length = PointLength(world);
  return length > 0 ? float(std::clamp(world.y / length, -1.0, 1.0)) : 0;
}

// The share of the horizon's colour, 1 at the horizon itself.
static Color3 GradientColor(const Gradient& gradient, float share) {
  const float curve = gradient.value == 1 ? share : std::min(CurvePower(share, gradient.value), 1.0f);
  return gradient.base + gradient.difference * curve;
}

void ApplySky(AlphaColor& background, float elevation) {
  if (!frame.settings.gradient1) return;
  background = {1, GradientColor(frame.environment.gradient[0], 1 - std::max(elevation, 0.0f))};
}

void ApplyGround(AlphaColor& background, float elevation) {
  if (!frame.settings.gradient2 || elevation >= 0) return;
  background = {1, GradientColor(frame.environment.gradient[1], 1 + elevation)};
}

Point LineOfSight(double column, double row) {
  const Environment& environment = frame.environment;
  if (!frame.camera.projection.perspective) return {0, 0, 1};
  return {column * environment.gradientStepX + environment.gradientCenterX,
          row * environment.gradientStepY + environment.gradientCenterY, 1};
}

static Color3 WithPower(const Color3& color, float power) {
  if (!gammaTables.outputGamma) return color;
  const auto raise = [=](float value) { return std::pow(std::max(value, 0.0f), power); };
  return {raise(color.red), raise(color.green), raise(color.blue)};
}

Color3 LightOfPicture(const Color3& color) { return WithPower(color, frame.pictureGamma); }
Color3 PictureOfLight(const Color3& light) { return WithPower(light, 1 / frame.pictureGamma); }

Color3 BackgroundForRay(const Vec3& direction) {
  const ColorARGB color = frame.environment.background;
  AlphaColor background = {1, {color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f}};
  if (HasGradient()) {
    const float elevation = Elevation(WorldDirection(PointFromVec3(direction)));
    ApplySky(background, elevation);
    ApplyGround(background, elevation);
  }
  return LightOfPicture(background.color);
}

}  // namespace engine
