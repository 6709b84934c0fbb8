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
float GillSampleWeight(const GiSample& a, const GiSample& b);

// The share of a sample's light that falls on a surface with another normal at the same place.
float GillDirectionalFalloff(const GiSample& sample, const Vec3& normal);

// What a sample gives to others.
inline const GatheredLight& LightOf(const GiSample& sample) {
  return sample.smoothingWeight != 0 ? sample.smoothed : sample.seen.light;
}

// The mean light of several places.
class LightMean {
 public:
  void Add(const GatheredLight& light, const Vec3& direction, float weight) {
    sum.light += light * weight;
    sum.direction.x += direction.x * weight;
    sum.direction.y += direction.y * weight;
    sum.direction.z += direction.z * weight;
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
