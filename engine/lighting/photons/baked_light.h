#pragma once

#include <functional>

#include "engine/lighting/photons/photon_estimates.h"
#include "engine/lighting/photons/photon_memory.h"
#include "engine/runtime/file_spec.h"
#include "engine/scene/group_records.h"

// One light's way onto the surfaces that keep it: from its photons or a file, to all places of a group.
namespace engine {

// What the light gives to a place, without its intensity.
using LightField = std::function<PhotonEstimate(const Vec3& place, const Vec3& normal, PhotonSides sides)>;

// For one group, as in files: without the light's intensity.
struct BakedLight {
  GroupRec* group = nullptr;
  bool knowsSides = true;  // the front of all polygons, also of those without normals; older files don't
  GrowArray<ColorARGB> colors = {};  // packed
  GrowArray<uint32_t> words = {};    // of the mesh that they belong to, when they are from a file

  void Free() {
    colors.Free();
    words.Free();
  }
};

// What keeps the light: the vertices of a group, or a finer mesh.
struct BakingTarget {
  const char *bakingTitle, *loadingTitle;
  int32_t GroupRec::*place;  // 0 in groups without it

  int64_t (*prepare)(GroupRec& group);  // the number of times that it will ask the light
  void (*bake)(BakedLight& light, const LightField& field);
  void (*write)(const BakedLight& light, FileSpec* file);
  bool (*read)(BakedLight& light, FileSpec* file);   // false when it doesn't fit the group
  void (*keep)(BakedLight& light, float intensity);  // adds it to what other lights have given
};

void AddBakedColor(ColorARGB& sum, const ColorARGB& color, float factor);

}  // namespace engine
