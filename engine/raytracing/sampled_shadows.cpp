#include <array>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/shadow_steps.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"
#include "engine/surfaces/projection.h"

namespace engine {

static bool AreSharable(const Color3& a, const Color3& b, const Color3& c, const Color3& d) {
  return AreAlike(0.75f, a, b, c, d);
}

// Where nothing throws a shadow on the block, one look answers for all its samples.
static bool IsWholeBlockLit(ShadingSampleRec& sample, const LightRec& light) {
  if (!CastsPlainRays(light)) return false;
  std::array<RayPath, 64> paths;
  size_t count = 0;
  const auto add = [&](int32_t column, int32_t row) {
    if (count < paths.size()) {
      RayPath& path = paths[count];
      path.start = ClcsProjectOnFacetPlane(*sample.facet, column, row);
      PointSubtract(path.way, ShadowRayTarget(light, path.start), path.start);
    }
    ++count;
  };
  ForEachCell(sample, [&](const RayCell& cell) {
    cell.ForEachOther(add);
    if (cell.Covers(0, 0)) add(cell.lastColumn, cell.lastRow);
  });
  return count > 1 && count <= paths.size() && NoShadowRayHits(sample, light, {paths.data(), count});
}

bool RaytSubsampledShadow(ShadingSampleRec& sample, const LightRec& light) {
  const bool isLit = IsWholeBlockLit(sample, light);
  const auto trace = [&](int32_t column, int32_t row) {
    if (isLit) return AnswerOf(sample, light).color;
    const Point start = ClcsProjectOnFacetPlane(*sample.facet, column, row);
    Color3 passing = AnswerOf(sample, light).color;
    return RaytShadowRay(sample, light, start, ShadowRayTarget(light, start), passing) ? passing : Color3();
  };
  Color3 sum;
  uint32_t count = 0;
  const auto add = [&](const Color3& passing) {
    sum += passing;
    ++count;
  };
  ForEachCell(sample, [&](const RayCell& cell) {
    bool isShared = false;
    Color3 last;
    if (cell.Covers(0, 0)) {
      add(last = trace(cell.lastColumn, cell.lastRow));
      rayTracer.shadowCells.Keep(cell, light.subSampleIndex, last);
      isShared = isLit || rayTracer.shadowCells.Agrees(cell, light.subSampleIndex, AreSharable);
    }
    cell.ForEachOther([&](int32_t column, int32_t row) { add(isShared ? last : trace(column, row)); });
  });
  AnswerOf(sample, light).color = sum * (1 / float(count));
  return LargestPart(sum) > 0;
}

}  // namespace engine
