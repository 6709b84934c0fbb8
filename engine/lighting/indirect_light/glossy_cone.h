#pragma once

#include "engine/lighting/indirect_light/gi_settings.h"
#include "engine/scene/group_records.h"

namespace engine {

// Where a surface mirrors lights that are cut from an image, and how.
struct GlossyCone {
  const GiSettings::Highlights* settings = nullptr;
  float strength = 0;
  Vec3 normal = {};
  Vec3 mirrored = {};          // the eye's direction
  float cosine = 1, sine = 0;  // around it
};

// For an eye in that direction. False when the surface has no highlights.
bool SetupGlossyCone(GlossyCone& cone, const GroupRec& group, const Vec3& eye, const Vec3& normal);

}  // namespace engine
