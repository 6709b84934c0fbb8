#pragma once

#include "engine/lighting/bell_curve.h"
#include "engine/lighting/indirect_light/gi_state.h"

// How far the light of one place holds for another.
namespace engine {

struct SharingTables {
  static constexpr int kSteps = 10000;
  BellCurve offset;                 // over the square of the sine of a step's slope
  double turning[kSteps + 1] = {};  // over the cosine between two normals, from coneSine down to -coneSine
};

// What the frame's settings demand.
struct LightSharing {
  double leastAlikeness = 0;  // of normals: 1 + their cosine
  double coneSine = 1;        // of half the cone in which places look around
  float colorTolerance = 0;
  float leastWeight = 1;  // of all neighbours together
  const SharingTables* tables = nullptr;
};
inline LightSharing lightSharing;

// For the frame's settings. False without memory.
bool GillBuildFalloffTables();

// How far b's light may stand for a's, from 0 to 1.
float GillSampleWeight(const GiSpot& a, const GiSpot& b);

// The share of a spot's light that falls on a surface with another normal at the same place.
float GillDirectionalFalloff(const GiSpot& spot, const Vec3& lightDirection, const Vec3& normal);

inline const SeenLight& SeenBy(const GiSample& sample) { return gi.lights[sample.light].seen; }

// What a sample gives to others.
inline SeenLight LightOf(const GiSample& sample) {
  const GiLight& light = gi.lights[sample.light];
  return {light.smoothingWeight != 0 ? light.smoothed : light.seen.light, light.seen.direction};
}

// The mean light of several places.
class LightMean {
 public:
  void Add(const SeenLight& seen, float weight) {
    sum.light += seen.light * weight;
    sum.direction.x += seen.direction.x * weight;
    sum.direction.y += seen.direction.y * weight;
    sum.direction.z += seen.direction.z * weight;
    total += weight;
  }
  // Of at least one place with a weight.
  SeenLight Result() const {
    const float share = 1 / total;
    const Vec3& way = sum.direction;
    return {sum.light * share, {way.x * share, way.y * share, way.z * share}};
  }

 private:
  SeenLight sum;
  float total = 0;
};

}  // namespace engine
