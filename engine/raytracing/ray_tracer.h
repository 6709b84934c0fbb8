#pragma once

#include <cstdint>

#include "engine/raytracing/ray_cells.h"
#include "engine/raytracing/ray_context.h"

// What the ray tracer holds for a frame. Each ray of a tree borrows a context, last in, first out.
namespace engine {

// The groups whose surfaces a shadow ray has crossed, and the way to each from the one before, at first from
// the ray's start.
struct CrossedGroups {
  static constexpr uint32_t kMost = 8192;
  struct Crossing {
    const GroupRec* group;
    float distance;
  };
  Point last;  // place of the last crossing
  uint32_t count = 0;
  Crossing crossings[kMost];
};

struct SampledRays {
  Color3 reflection, refraction;
};

struct GlossySamples;

struct RayTracer {
  RayContextRec* contexts = nullptr;  // as many as rays may follow from each other, and one for shadow rays
  uint32_t limit = 0;
  uint32_t depth = 0;  // contexts in use
  CrossedGroups* crossed = nullptr;
  GlossySamples* glossy = nullptr;
  bool mirrorsSharply = false;  // for now, whatever the surfaces say
  CellTable<SampledRays> rayCells;
  bool foundLivePictures = false;  // which every sample has to look for with rays of its own
  CellTable<Color3> shadowCells;   // with a layer for each light that casts shadows by rays
};
inline RayTracer rayTracer;

void RaytReset();
void RaytSetup(uint32_t recursion, uint32_t bspSetting);  // for the prepared frame

// Null without ray tracing, or when all are in use.
RayContextRec* RaytPushContext();

// Null without ray tracing only. Beyond the limit the ray is not traced: it sees the background.
RayContextRec* RaytPushContextClamped();
void RaytPopContext();
inline bool MayTrace() { return rayTracer.depth <= rayTracer.limit; }  // the ray pushed last

RayContextRec& RaytShadowContext();

// How shaders and lights name the kinds of rays.
enum class RayCode : uint32_t { none, mirrored = 3, refracted, shadow, shader, gathering = 8, other = 13 };
RayCode RaytRayKindOfSample(const ShadingSampleRec& sample);
RayCode RaytCurrentRayKind();  // of the first ray of the tree; none outside

void RaytReportNoMemory(uint64_t size);

// A new ray from the sample's point, as long as the scene: what it hits inherits the sample's place in the
// picture. Direction, weight and media are the caller's.
void BeginRay(RayContextRec& ray, ShadingSampleRec& parent, uint32_t kind);

}  // namespace engine
