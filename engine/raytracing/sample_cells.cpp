#include "engine/raytracing/sample_cells.h"

#include <tuple>

#include "engine/raytracing/glossy_rays.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/sample_shading.h"
#include "engine/shading/shaders/shader_host.h"
#include "engine/surfaces/projection.h"

namespace engine {

// The normal goes on turning as it does between the sample and its neighbours, which are a block away.
static Vec3 NormalAt(const ShadingSampleRec& sample, int32_t column, int32_t row) {
  const float step = sample.group->shadingStep;
  const float right = float(column - sample.sampleColumn) / step, down = float(row - sample.sampleRow) / step;
  const Vec3 &here = sample.normal, &left = sample.leftNormal, &up = sample.upNormal;
  Vec3 normal = {here.x + (here.x - left.x) * right + (here.x - up.x) * down,
                 here.y + (here.y - left.y) * right + (here.y - up.y) * down,
                 here.z + (here.z - left.z) * right + (here.z - up.z) * down};
  Normalize3f(normal.x, normal.y, normal.z);
  return normal;
}

static SampledRays RaytSubPositionRays(RayContextRec& ray, ShadingSampleRec& sample, RayNeeds needs,
                                       int32_t column, int32_t row) {
  auto changing =
      std::tie(sample.sampleX, sample.sampleY, sample.surfacePoint, sample.eyeDistance, sample.fogDistance,
               sample.eye, sample.normal, sample.material->reflectivity, sample.sampleWeight);
  const std::tuple<float, float, Point, float, float, Vec3, Vec3, Color3, float> kept = changing;
  sample.normal = NormalAt(sample, column, row);
  sample.sampleX = float(column);
  sample.sampleY = float(row);
  sample.sampleWeight = frame.settings.raster.sampleWeight;
  sample.surfacePoint = ClcsProjectOnFacetPlane(*sample.facet, column, row);
  SetEyeVector(sample, sample.surfacePoint);

  SampledRays result;
  if (needs.refraction) RaytRefract(ray, sample, result.refraction);
  if (needs.reflection) RaytReflect(ray, sample, result.reflection);
  changing = kept;
  return result;
}

// What the last sample of a cell gave holds for all of it where the neighbouring cells agree.
static RayNeeds FindDifferences(const RayCell& cell, const SampledRays& last, RayNeeds needs) {
  constexpr float kReflectionShare = 0.75f, kRefractionShare = 0.9375f;
  if (rayTracer.foundLivePictures) return needs;
  auto& table = rayTracer.rayCells;
  table.Keep(cell, 0, last);
  const auto agree = [&](float share, Color3 SampledRays::*kind) {
    return table.Agrees(cell, 0, [&](const auto& a, const auto& b, const auto& c, const auto& d) {
      return AreAlike(share, a.*kind, b.*kind, c.*kind, d.*kind);
    });
  };
  return {needs.reflection && !agree(kReflectionShare, &SampledRays::reflection),
          needs.refraction && !agree(kRefractionShare, &SampledRays::refraction)};
}

static void TraceCells(RayContextRec& ray, ShadingSampleRec& sample, RayNeeds needs) {
  SampledRays sum;
  float count = 0;
  const auto add = [&](const SampledRays& rays) {
    sum.reflection += rays.reflection;
    sum.refraction += rays.refraction;
    ++count;
  };
  ForEachCell(sample, [&](const RayCell& cell) {
    SampledRays last;
    RayNeeds missing = needs;
    if (cell.Covers(0, 0)) {
      last = RaytSubPositionRays(ray, sample, needs, cell.lastColumn, cell.lastRow);
      missing = FindDifferences(cell, last, needs);
      add(last);
    }
    cell.ForEachOther([&](int32_t column, int32_t row) {
      SampledRays own = last;
      if (missing.reflection || missing.refraction) {
        const SampledRays traced = RaytSubPositionRays(ray, sample, missing, column, row);
        if (missing.reflection) own.reflection = traced.reflection;
        if (missing.refraction) own.refraction = traced.refraction;
      }
      add(own);
    });
  });
  if (needs.reflection) sample.reflection = sum.reflection * (1 / count);
  sample.behind += sum.refraction * (1 / count);
}

// One cone of rays does for all of the block. A narrow one blends with what each sample mirrors sharply.
void RaytTraceSampleCells(RayContextRec& ray, ShadingSampleRec& sample, RayNeeds needs) {
  const float blurred = needs.reflection ? BlurredShare(sample) : 0;
  if (blurred == 0) return TraceCells(ray, sample, needs);
  Color3 reflection;
  RaytReflect(ray, sample, reflection);
  needs.reflection = blurred < 1;
  if (needs.reflection || needs.refraction) {
    const Kept outside(rayTracer.mirrorsSharply);
    rayTracer.mirrorsSharply = needs.reflection;
    TraceCells(ray, sample, needs);
  }
  sample.reflection = needs.reflection ? Blend(sample.reflection, reflection, blurred) : reflection;
}

}  // namespace engine
