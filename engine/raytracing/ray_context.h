#pragma once

#include "engine/scene/group_records.h"
#include "engine/scene/shading_sample.h"

namespace engine {

// A ray hits the groups that share a bit of its kind.
enum RayKind : uint32_t {
  kShadowRay = kGroupCastsShadows,
  kReflectionRay = kGroupReflected,
  kRefractionRay = kGroupRefracted,  // bent or straight, through the surface
  kRefractionInReflection = kReflectionRay | kRefractionRay,
  kShaderRay = kShadowRay | kReflectionRay | kRefractionRay,
};

// A place in one of the triangles of a facet, whose corners are the facet's vertices 0, `lastVertex` - 1 and
// `lastVertex`. The last two weigh u and v, the first one the rest.
struct FacetPlace {
  uint32_t lastVertex = 2;
  double u = 0, v = 0;
};

struct RayHit : FacetPlace {
  FacetRec* facet = nullptr;
  const GroupRec* group = nullptr;  // the facet's; to ask that one takes longer
  double distance = 0;              // in lengths of the ray's direction
  Point point;
};

// A ray leaves the surface that it starts on, and those that this one touches there.
constexpr double kNearestHit = 1e-6;

struct Ray {
  Point origin;
  Point direction;
  double length = 0;             // how far it goes, in lengths of the direction
  double nearest = kNearestHit;  // what is closer is not hit, in the same lengths
  uint32_t kind = 0;             // RayKind
  const FacetRec* startFacet = nullptr;
  const FacetRec* skipFacet = nullptr;  // never hit
  bool checksNeighbors = false;         // smooth neighbours of the start facet are not hit either
  bool meetsAllSides = false;           // also those that their group does not show
};

// A ray, and the sample that shades what it hits.
struct RayContextRec : Ray {
  RayHit hit;
  ShadingSampleRec sample;
  MaterialRec material;  // the sample's working copy
};

}  // namespace engine
