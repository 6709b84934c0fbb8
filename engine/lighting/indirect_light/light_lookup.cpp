#include "engine/lighting/indirect_light/light_lookup.h"

#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/lighting/indirect_light/light_gathering.h"
#include "engine/lighting/indirect_light/light_sharing.h"
#include "engine/lighting/indirect_light/lit_square.h"
#include "engine/lighting/indirect_light/refined_window.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {
namespace {

// ---- Where a sample lies in the grid ----

struct GridPosition {
  GiPlace cell;
  float right, down;  // from there, in cells

  bool IsInCorner() const { return right == 0 && down == 0; }
};

GridPosition FindPosition(const ShadingSampleRec& sample) {
  const GiGrid& grid = gi.grid;
  const RasterSettings& raster = frame.settings.raster;
  // A window around it has to fit into the grid. Only a shader that asks for some other place is held back.
  const auto limit = [&](float place, int32_t size) {
    return std::max(float(grid.spacing), std::min(float(size - 2 - grid.spacing), place));
  };
  const auto cells = float(raster.samplesPerSide);
  const float x =
      limit((sample.sampleX - float(raster.sampleRect.left)) / cells + grid.offsetX, grid.rect.width);
  const float y =
      limit((sample.sampleY - float(raster.sampleRect.top)) / cells + grid.offsetY, grid.rect.height);
  const GiPlace cell{int32_t(x), int32_t(y)};
  return {cell, x - float(cell.column), y - float(cell.row)};
}

// ---- The light around it ----

// What the neighbours can give to a sample.
struct Shares {
  float weights[LitSquare::kMostNeighbors];
  float parts[LitSquare::kMostNeighbors] = {};
};

// From each side of the square, by the way to it. On the side, by the way to its ends.
void ShareBySides(const LitSquare& square, const GridPosition& position, Shares& shares) {
  const GiPlace& cell = position.cell;
  const float right = (float(cell.column - square.corner.column) + position.right) / float(square.size);
  const float down = (float(cell.row - square.corner.row) + position.down) / float(square.size);
  const float parts[] = {1 - down, down, 1 - right, right};
  for (int i = 0; i < 4; ++i) {
    const LitSquare::Side& side = square.sides[i];
    const auto [first, second] = side.neighbors;
    const float offset = i < 2 ? position.right : position.down;
    const float firstWeight = shares.weights[first] * (float(side.distances[1]) - offset);
    const float secondWeight = shares.weights[second] * (float(side.distances[0]) + offset);
    const float scale = parts[i] / (firstWeight + secondWeight);
    shares.parts[first] += firstWeight * scale;
    shares.parts[second] += secondWeight * scale;
  }
}

// The nearer a neighbour is, the more of its light counts.
void ShareByDistance(const LitSquare& square, const GridPosition& position, Shares& shares) {
  constexpr float kLeastWeight = 1e-5f, kSamePlace = 1e-4f;
  for (int32_t i = 0; i < square.count; ++i) {
    if (shares.weights[i] < kLeastWeight) continue;
    const GiPlace& place = square.neighbors[i].place;
    const float distance = std::hypot(float(place.column - position.cell.column) - position.right,
                                      float(place.row - position.cell.row) - position.down);
    if (distance < kSamePlace) {
      std::fill_n(shares.parts, square.count, 0.0f);
      shares.parts[i] = 1;
      return;
    }
    shares.parts[i] = shares.weights[i] / distance;
  }
}

// False when the neighbours have too little in common with the spot.
bool GillInterpolate(const GiSpot& spot, const GridPosition& position, SeenLight& seen) {
  constexpr float kLeastWeight = 0.25f, kBonus = 1.5f;  // for samples on all sides
  const LitSquare& square = FindLitSquare(position.cell);
  Shares shares;
  bool isSurrounded = square.isClosed;
  float sum = 0;
  for (int32_t i = 0; i < square.count; ++i) {
    const float weight = GillSampleWeight(spot, *square.neighbors[i].sample);
    shares.weights[i] = weight;
    sum += weight;
    isSurrounded &= weight >= kLeastWeight;
  }
  if (!(sum * (isSurrounded ? kBonus : 1) > lightSharing.leastWeight)) return false;

  isSurrounded ? ShareBySides(square, position, shares) : ShareByDistance(square, position, shares);
  LightMean mean;
  for (int32_t i = 0; i < square.count; ++i) {
    if (shares.parts[i] > 0) mean.Add(LightOf(*square.neighbors[i].sample), shares.parts[i]);
  }
  seen = mean.Result();
  return true;
}

// ---- Who asks ----

bool LookUpInGrid(const ShadingSampleRec& sample, GatheredLight& light) {
  constexpr float kSameNormal = 0.999f;
  const GiSpot own{sample.facet, sample.surfacePoint, GillNormalOf(sample)};
  const GridPosition position = FindPosition(sample);
  GillPrepareWindow(position.cell);

  const bool showsSamples = gi.settings.showsSamples;
  const GiSample* const stored = SampleAt(position.cell);
  if (showsSamples && stored && stored->flags & kGiEvaluated) return false;
  const GiSpot* source = &own;
  SeenLight seen;
  if (position.IsInCorner() && HasLight(stored) && stored->facet == own.facet) {
    source = stored;
    seen = LightOf(*stored);
  } else if (!GillInterpolate(own, position, seen)) {
    if (showsSamples) return false;
    seen = GillLookAround(own);
  }
  light = seen.light;
  if (Vec3Dot(sample.normal, own.normal) < kSameNormal) {
    light = light * GillDirectionalFalloff(*source, seen.direction, sample.normal);
  }
  return true;
}

}  // namespace

bool GillLookupIrradiance(ShadingSampleRec& sample, GatheredLight& light) {
  light = {};
  if (sample.group->renderingLevel <= kFlatShading) return true;
  // Lights that shine on the buffer only do so too where no place looks around.
  const auto someLightComes = [](int32_t directions) { return directions > 0 || lights.firstGlobal; };
  switch (RaytRayKindOfSample(sample)) {
    case RayCode::mirrored:
    case RayCode::refracted:
      if (someLightComes(gi.settings.hitDirections)) {
        const GiSpot hit{sample.facet, sample.surfacePoint, sample.normal};
        light = GillLookAroundAtHit(hit, sample.eye).light;
      }
      return true;
    case RayCode::shader:
      return true;
    default:
      return !someLightComes(gi.settings.directions) || LookUpInGrid(sample, light);
  }
}

}  // namespace engine
