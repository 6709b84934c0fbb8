#include "engine/shading/sample_shading.h"

#include <limits>

#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/facet_shading.h"
#include "engine/shading/sample_maps.h"
#include "engine/shading/sample_result.h"
#include "engine/surfaces/projection.h"

namespace engine {

static void ResetAccumulators(const GroupRec& group, ShadingSampleRec& sample) {
  if (sample.flags & kFeatureSpecular) sample.specularSum = {};
  sample.reflection = {};
  sample.reflectionFootprint = 1;
  if (group.flags & kGroupTransparent) {
    sample.opacity = sample.material->initialOpacity;
    sample.transmission = {};
    sample.behind = {};
  }
  sample.ambientLight = frame.environment.ambientTotal;
  sample.alpha = 1;
  sample.color = {};
}

static void PlaceSample(ShadingSampleRec& sample, int32_t column, int32_t row) {
  sample.sampleX = float(column);
  sample.sampleY = float(row);
  sample.sampleColumn = column;
  sample.sampleRow = row;
  sample.point = ClcsProjectOnFacetPlane(*sample.facet, column, row);
  sample.surfacePoint = sample.point;
}

static void SetEyeVector(ShadingSampleRec& sample) {
  const double distance = PointLength(sample.point);
  sample.eyeDistance = sample.fogDistance = float(distance);
  if (frame.camera.projection.perspective) {
    Point eye;
    Vec3FromPoint(sample.eye, PointScale(eye, sample.point, -1 / distance));
  } else {
    sample.eye = {0, 0, -1};
  }
}

static void SetNormal(ShadingSampleRec& sample, InterpolantReader& values, const SurfacePosition& at,
                      bool smooth) {
  Vec3 normal = values.NextVector(at);
  // Between vertices whose normals are opposed there is none.
  if (smooth && !Vec3Normalize(normal, std::numeric_limits<float>::min())) normal = sample.facetNormal;
  sample.normal = sample.baseNormal = normal;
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
  const GroupRec& group = *band.group;
  ShadingSampleRec& sample = band.sample;
  if (group.channels != 0 || (group.featureFlags & kFeaturePremultiplied)) ResetWorkingMaterial(band);
  ResetAccumulators(group, sample);

  PlaceSample(sample, column, row);
  sample.pixelColumn = blockColumn;
  sample.pixelRow = blockRow;
  SurfacePosition at;
  if (band.switches.surfaceParameters) at = SurfacePositionOf(band.facetSample, sample.point);

  SurfacePosition mapAt = at;
  SampleNeighbors neighbors;
  const bool hasMaps = band.switches.lightMaps || band.switches.groupMaps;
  if (hasMaps) neighbors = FindNeighbors(band, mapAt);

  InterpolantReader values(band);
  if (band.switches.lit || group.maps) SetEyeVector(sample);
  if (band.switches.lit) {
    const InterpolantReader normal = values;
    SetNormal(sample, values, at, band.switches.smoothNormal);
    if (band.switches.neighborNormals) SetNeighborNormals(band, normal, neighbors);
  }
  if (band.switches.vertexColors) TakeVertexColor(band, values, at);
  if (band.switches.lightMaps) SampleLightMaps(band, values, mapAt, neighbors);
  if (band.switches.groupMaps) SampleGroupMaps(band, values, mapAt, neighbors);

  FinishSample(band, at);
}

}  // namespace engine
