#pragma once

#include "engine/lighting/indirect_light/gi_state.h"
#include "engine/lighting/indirect_light/hdr_light.h"
#include "engine/runtime/growable_array.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// One direction in which a place looks, and the light that it finds there.
struct GiDirection {
  Vec3 towards;
  bool isUsed = false;  // of those around a place, some lie below its surface
  Color3 surroundings;  // light from all around the scene,
  Color3 surfaces;      // and from what stands there
};

// The directions in which the places of a frame look. They are either spread over a cone, which turns to the
// normal of each place, or those of the lights that an image was cut into.
class GiDirectionSet {
 public:
  // The more light from a direction counts, the more lie close to it. At least 10, and often a few more than
  // asked for. The angle is the whole cone's, in degrees. False without memory.
  bool Build(int32_t count, float coneAngle);

  HdriLight image;                                          // with samples: its lights are the directions
  bool TakeLights() { return found.Reserve(image.count); }  // once it has them; false without memory

  int32_t Count() const { return IsImage() ? image.count : int32_t(cone.count); }
  bool IsImage() const { return image.samples != nullptr; }

  // To a place. The facet's normal may point to either side.
  void Orient(uint32_t seed, const Vec3& normal, const Vec3& facetNormal);

  // Without any light yet. Null for a direction in which the place doesn't look.
  GiDirection* Direction(int32_t i);

  // All that was found, as it falls on the place.
  SeenLight Combine(const ShadingSampleRec& place);

 private:
  struct Weights {
    float surroundings = 1, surfaces = 1;
  };
  Weights WeightsOf(int32_t i) const;
  Color3 Highlights(const ShadingSampleRec& place) const;
  void FinishImageLight(GatheredLight& light) const;

  GrowArray<Vec3> cone;  // around (0, -1, 0)
  GrowArray<GiDirection> found;
  Vec3 axes[3];  // of the cone, where the place has it
  Vec3 normal, facetNormal;
};

}  // namespace engine
