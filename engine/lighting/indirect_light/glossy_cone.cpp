#include "engine/lighting/indirect_light/glossy_cone.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/runtime/vector_math.h"

namespace engine {

// At which the cosine to this power falls to one half, in radians.
static double LobeAngle(double exponent) { return std::acos(std::pow(0.5, 1 / exponent)); }

// Half of the cone, in radians. The settings have a whole one, in degrees, for the usual exponent.
static double AngleOf(float specularExponent, float coneScale) {
  constexpr double kUsualExponent = 200, kSharpest = 299;
  constexpr double kDegree = std::numbers::pi / 180, kWidest = 30;
  const double exponent = std::clamp(std::floor(double{specularExponent}), 1.0, kSharpest);
  const double share = LobeAngle(exponent) / LobeAngle(kUsualExponent);
  return std::clamp(share * coneScale * 0.5, 0.0, kWidest) * kDegree;
}

bool SetupGlossyCone(GlossyCone& cone, const GroupRec& group, const Vec3& eye, const Vec3& normal) {
  constexpr double kBrightness = 5;
  constexpr double kUsualRoom = 0.00381;  // 1 - cosine, of 5 degrees; wider cones are as much darker
  cone.mirrored = MirroredDirection(eye, normal, Vec3Dot(eye, normal));
  cone.normal = normal;
  const double angle = AngleOf(group.material.specularExponent, cone.settings->coneScale);
  cone.cosine = float(std::cos(angle));
  cone.sine = float(std::sin(angle));
  if (!(group.featureFlags & kFeatureSpecular) || cone.cosine >= 1) return false;
  const double strength = kBrightness * kUsualRoom / (1 - double{cone.cosine});
  cone.strength = float(group.material.specularIntensity * strength);
  return true;
}

}  // namespace engine
