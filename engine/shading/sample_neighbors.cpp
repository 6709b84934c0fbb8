#include "engine/shading/sample_neighbors.h"

#include <limits>

#include "engine/runtime/vector_math.h"
#include "engine/surfaces/projection.h"

namespace engine {

static NeighborCell& CellOf(const BandRec& band, int32_t column) {
  const int32_t index = column - band.sampleRect.left + int32_t(band.sample.samplesPerPixel);
  return *reinterpret_cast<NeighborCell*>(sampleTables.cells + uint64_t(index) * sampleTables.cellSize);
}

static SurfacePosition Place(const BandRec& band, int32_t column, int32_t row, Point& point) {
  point = ClcsProjectOnFacetPlane(*band.facet, column, row);
  return SurfacePositionOf(band.facetSample, point);
}

SampleNeighbors FindNeighbors(BandRec& band, SurfacePosition& at) {
  ShadingSampleRec& sample = band.sample;
  const int32_t column = sample.sampleColumn, row = sample.sampleRow;
  const int32_t blockColumn = sample.pixelColumn, blockRow = sample.pixelRow;
  const auto step = int32_t(band.group->shadingResolution);
  if (column != blockColumn || row != blockRow) at = Place(band, blockColumn, blockRow, sample.point);

  SampleNeighbors neighbors;
  neighbors.current = &CellOf(band, column);
  const NeighborCell& left = CellOf(band, column - step);
  if (left.facet == band.facet && left.row == row) neighbors.left.cell = &left;
  NeighborCell& current = *neighbors.current;  // as long as the row above has left it there
  if (current.facet == band.facet && current.row == row - step) neighbors.up.cell = &current;
  current.facet = band.facet;
  current.row = row;

  const bool wantsPoints = band.switches.neighborPoints;
  if (!neighbors.left.cell || wantsPoints) {
    neighbors.left.at = Place(band, blockColumn - step, blockRow, sample.leftPoint);
  }
  if (!neighbors.up.cell || wantsPoints) {
    neighbors.up.at = Place(band, blockColumn, blockRow - step, sample.upPoint);
  }
  return neighbors;
}

void SetNeighborNormals(BandRec& band, const InterpolantReader& normal, SampleNeighbors& neighbors) {
  ShadingSampleRec& sample = band.sample;
  const int32_t column = sample.sampleColumn, row = sample.sampleRow;
  const auto step = int32_t(band.group->shadingResolution);
  const bool isFirstOfBlock = column == sample.pixelColumn && row == sample.pixelRow;

  const auto set = [&](SampleNeighbors::Neighbor& neighbor, int32_t left, int32_t up, const Point& point,
                       Point& bumpPoint, Vec3& result) {
    neighbor.normalIsNew = !isFirstOfBlock || !neighbor.cell;
    if (!neighbor.normalIsNew) {
      result = neighbor.cell->normal;
      return;
    }
    SurfacePosition at = neighbor.at;
    bumpPoint = point;
    if (!isFirstOfBlock) at = Place(band, column - left, row - up, bumpPoint);
    result = normal.Peek(at);
    if (band.switches.smoothNormal && !Vec3Normalize(result, std::numeric_limits<float>::min())) {
      result = sample.facetNormal;
    }
  };
  set(neighbors.left, step, 0, sample.leftPoint, sample.bumpLeftPoint, sample.leftNormal);
  set(neighbors.up, 0, step, sample.upPoint, sample.bumpUpPoint, sample.upNormal);
}

}  // namespace engine
