#include "engine/lighting/light_queries.h"

#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

float ShdwDistanceFalloff(const LightRec& light, double distance) {
  return distance < light.range ? float(1 - distance / light.range) : 0;
}

float ShdwSpotCone(const LightRec& light, const Vec3& direction) {
  return ShdwSpotConeAt(light, float(PointDot(PointFromVec3(direction), light.direction)));
}

float ShdwSpotConeAt(const LightRec& light, float cosine) {
  if (cosine <= light.outerCosine) return 0;
  if (cosine >= light.innerCosine) return 1;
  const float share = (cosine - light.outerCosine) / (light.innerCosine - light.outerCosine);
  if (!(light.flags2 & kLightConeShaped)) return share;
  // An exponent below 1 is stored as its reciprocal and shapes the dark end.
  return light.flags2 & kLightConeSoft ? CurvePower(share, light.coneExponent)
                                       : 1 - CurvePower(1 - share, light.coneExponent);
}

}  // namespace engine
