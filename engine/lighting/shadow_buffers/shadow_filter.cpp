#include "engine/lighting/shadow_buffers/shadow_filter.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/shadow_buffers/shadow_kernels.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/rounding.h"
#include "engine/scene/group_records.h"

namespace engine {

// What a sample covers in the buffer, in texels around a point.
struct BufferFootprint {
  BufferPoint center;
  float halfWidth, halfHeight;
};

static bool ShdoProjectPoint(const ShadingSampleRec& sample, const ShadowSettingsRec& settings,
                             BufferFootprint& footprint) {
  footprint.halfWidth = footprint.halfHeight = settings.minimumFootprint;
  return ProjectToBuffer(settings, sample.point, footprint.center);
}

static float Extent(float a, float b, float c, float d) {
  return std::max(std::max(a, b), std::max(c, d)) - std::min(std::min(a, b), std::min(c, d));
}

static bool ShdoProjectFootprint(const ShadingSampleRec& sample, ShadowSettingsRec& settings,
                                 BufferFootprint& footprint) {
  BufferPoint center, up, upLeft, left;
  const auto project = [&](int corner, BufferPoint& result) {
    return ProjectToBuffer(settings, sample.pixelQuad[corner], result);
  };
  if (!project(0, center) || !project(1, up)) return false;
  ShadowSettingsRec::PixelEdge& edge = settings.edge;
  if (edge.facet == sample.facet && edge.column == sample.sampleColumn && edge.row == sample.sampleRow) {
    left.x = edge.x[0], left.y = edge.y[0];
    upLeft.x = edge.x[1], upLeft.y = edge.y[1];
  } else if (!project(2, upLeft) || !project(3, left)) {
    return false;
  }
  const int32_t nextColumn = sample.sampleColumn + int32_t(sample.group->shadingResolution);
  edge = {sample.facet, nextColumn, sample.sampleRow, {center.x, up.x}, {center.y, up.y}};

  const float width = Extent(center.x, up.x, upLeft.x, left.x);
  const float height = Extent(center.y, up.y, upLeft.y, left.y);
  footprint.center = center;
  footprint.halfWidth = std::max(width * settings.footprintScale, settings.minimumFootprint);
  footprint.halfHeight = std::max(height * settings.footprintScale, settings.minimumFootprint);
  return true;
}

// Cuts off what lies beyond the buffer's edges.
static void ClipRegion(float right, float bottom, BufferRegion& region) {
  const float area = (region.right - region.left) * (region.bottom - region.top);
  float outside = 0;
  const auto cut = [&](float& edge, float limit, float length) {
    outside += std::fabs(edge - limit) * length;
    edge = limit;
  };
  if (region.left < 0) cut(region.left, 0, region.bottom - region.top);
  if (region.top < 0) cut(region.top, 0, region.right - region.left);
  if (region.right > right) cut(region.right, right, region.bottom - region.top);
  if (region.bottom > bottom) cut(region.bottom, bottom, region.right - region.left);
  region.outsideShare = std::min(outside / area, 1.0f);
}

// About as many cells as positions are wanted, and about square.
static void CutIntoCells(const ShadowSettingsRec& settings, BufferRegion& region) {
  const float width = region.right - region.left, height = region.bottom - region.top;
  const uint32_t fewest = settings.fewestSamples, most = settings.mostSamples;
  if (!(width * height >= float(most))) return;
  const auto rows = uint32_t(RoundToInt(std::sqrt(float(most) * height / width)));
  region.rows = std::clamp(rows, fewest, most);
  region.columns = std::clamp(most / region.rows, fewest, most);
}

// The end of a row or column of texels, as a position that still lies on the last one when it is rounded.
static float LastPosition(int32_t size) { return float(size - std::max(0.001, size * 0x1p-24)); }

// False when the footprint misses the buffer, or is no number.
static bool ShdoSetupRegion(const ShadowSettingsRec& settings, const BufferFootprint& footprint,
                            BufferRegion& region) {
  const auto& [center, halfWidth, halfHeight] = footprint;
  const float right = LastPosition(settings.width), bottom = LastPosition(settings.height);
  const float x = std::min(halfWidth, float(settings.width));
  const float y = std::min(halfHeight, float(settings.height));
  region = {center.x - x, center.y - y, center.x + x, center.y + y};
  const bool isInside = region.left < right && region.right >= 0 && region.top < bottom && region.bottom >= 0;
  if (!isInside) return false;
  ClipRegion(right, bottom, region);
  CutIntoCells(settings, region);
  return true;
}

float ShdoShadowFraction(const ShadingSampleRec& sample, ShadowSettingsRec& settings) {
  const bool isPrimary = !sample.parent;
  const float outside = settings.outsideIsLit;
  BufferFootprint footprint;
  BufferRegion region;
  const bool isSeen = isPrimary ? ShdoProjectFootprint(sample, settings, footprint)
                                : ShdoProjectPoint(sample, settings, footprint);
  if (!isSeen || !ShdoSetupRegion(settings, footprint, region)) return outside;

  const bool usesPlane = isPrimary && sample.flags & kFeaturePlaneShadows;
  const auto kernel = ChooseShadowKernel(region.columns > 0, sample.flags & kFeatureCastsShadows, usesPlane);
  const float lit = kernel(settings, footprint.center, region);
  return region.outsideShare == 0 ? lit : (1 - region.outsideShare) * lit + region.outsideShare * outside;
}

bool ShdoLeavesTraces(const ShadingSampleRec& sample, const ShadowSettingsRec& settings) {
  const float side = 2 * settings.minimumFootprint + 1;  // with room for rounding
  return !sample.parent || side * side >= float(settings.mostSamples);
}

bool ShdoApplyShadow(const ShadingSampleRec& sample, ShadowSettingsRec& settings, float& factor,
                     Color3& color) {
  const float lit = ShdoShadowFraction(sample, settings);
  if (lit == 1) return true;
  if (settings.isColored) {
    color *= settings.shadowed * lit + settings.passing;
    return true;
  }
  factor *= lit;
  return lit > 0;
}

}  // namespace engine
