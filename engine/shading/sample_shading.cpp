#include "engine/shading/sample_shading.h"

#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/shading/facet_preparation.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/sample_defaults.h"
#include "engine/shading/sample_maps.h"
#include "engine/shading/sample_result.h"
#include "engine/shading/surface_values.h"
#include "engine/surfaces/projection.h"

namespace engine {

static void PlaceSample(ShadingSampleRec& sample, int32_t column, int32_t row) {
  sample.sampleX = float(column);
  sample.sampleY = float(row);
  sample.sampleColumn = column;
  sample.sampleRow = row;
  sample.point = ClcsProjectOnFacetPlane(*sample.facet, column, row);
  sample.surfacePoint = sample.point;
}

void SetEyeVector(ShadingSampleRec& sample, const Point& point) {
  const double distance = PointLength(point);
  sample.eyeDistance = sample.fogDistance = float(distance);
  if (frame.camera.projection.perspective) {
    Point eye;
    Vec3FromPoint(sample.eye, PointScale(eye, point, -1 / distance));
  } else {
    sample.eye = {0, 0, -1};
  }
}

// The corners are one shading block apart. Those to the left are what the last block of the row had.
static void SetPixelQuad(ShadingSampleRec& sample, int32_t step) {
  auto& [center, up, upLeft, left] = sample.pixelQuad;
  const int32_t column = sample.pixelColumn, row = sample.pixelRow;
  const bool followsLast = sample.lastPixelRow == row && sample.lastPixelColumn == column - step;
  if (followsLast) upLeft = up, left = center;
  center = ClcsProjectOnFacetPlane(*sample.facet, column, row);
  up = ClcsProjectOnFacetPlane(*sample.facet, column, row - step);
  if (!followsLast) {
    left = ClcsProjectOnFacetPlane(*sample.facet, column - step, row);
    upLeft = {left.x - center.x + up.x, left.y - center.y + up.y, left.z - center.z + up.z};
  }
  sample.lastPixelColumn = column;
  sample.lastPixelRow = row;
}

static void SetNormal(ShadingSampleRec& sample, const Vec3& normal, bool smooth) {
  if (smooth) return SetSmoothNormal(sample, normal);
  sample.normal = sample.baseNormal = normal;
}

void SetUpSampleToClip(BandRec& band, int32_t column, int32_t row, const SurfacePosition& at) {
  ShadingSampleRec& sample = band.sample;
  ResetSample(sample);
  PlaceSample(sample, column, row);
  SetEyeVector(sample, sample.point);
  if (band.switches.lit) {
    SetNormal(sample, InterpolantReader(band).NextVector(at), band.switches.smoothNormal);
  }
}

static float AtLeastZero(float value) { return value > 0 ? value : 0; }

static void TakeVertexColor(BandRec& band, InterpolantReader& values, const SurfacePosition& at) {
  if (band.group->flags & kGroupVertexLight) {
    const Vec3 light = values.NextVector(at);
    band.sample.ambientLight = {AtLeastZero(light.x), AtLeastZero(light.y), AtLeastZero(light.z)};
  } else {
    band.material.alpha = LimitFraction(values.Next(at));
    const Vec3 color = values.NextVector(at);
    band.material.surface = {LimitFraction(color.x), LimitFraction(color.y), LimitFraction(color.z)};
  }
}

void ShadeSample(BandRec& band, int32_t column, int32_t row, int32_t blockColumn, int32_t blockRow) {
  CheckHostCallback();  // one sample can take long; whoever walks the samples stops
  LayrClearColourSlots();
  const GroupRec& group = *band.group;
  ShadingSampleRec& sample = band.sample;
  if (group.channels != 0 || (group.featureFlags & kFeaturePremultiplied)) ResetWorkingMaterial(band);
  ResetSample(sample);

  PlaceSample(sample, column, row);
  sample.pixelColumn = blockColumn;
  sample.pixelRow = blockRow;
  SurfacePosition at;
  if (band.switches.surfaceParameters) at = SurfacePositionOf(band.facetSample, sample.point);

  SurfacePosition mapAt = at;
  SampleNeighbors neighbors;
  const BandRec::Switches& switches = band.switches;
  if (switches.lightMaps || switches.groupMaps || switches.neighborNormals)
    neighbors = FindNeighbors(band, mapAt);

  InterpolantReader values(band);
  if (band.switches.lit || group.maps) SetEyeVector(sample, sample.point);
  if (band.switches.lit) {
    if (band.switches.pixelQuad) SetPixelQuad(sample, int32_t(group.shadingResolution));
    const InterpolantReader normal = values;
    SetNormal(sample, values.NextVector(at), band.switches.smoothNormal);
    if (band.switches.neighborNormals) SetNeighborNormals(band, normal, neighbors);
  }
  if (band.switches.vertexColors) TakeVertexColor(band, values, at);
  if (band.switches.lightMaps) SampleLightMaps(band, values, mapAt, neighbors);
  bool needsLight = band.switches.lit;
  if (band.switches.groupMaps) needsLight = SampleGroupMaps(band, values, mapAt, neighbors);
  if (band.switches.neighborNormals) neighbors.current->normal = sample.normal;

  FinishSample(band, at, needsLight);
}

}  // namespace engine
