#include "engine/shading/sample_shading.h"

#include <limits>

#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/facet_shading.h"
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

// Takes the facet's interpolants one after the other, in the order in which they were prepared.
struct InterpolantReader {
  const FacetInterpolant* next;
  SurfacePosition at;
  bool affine;

  float Next() { return Interpolate(*next++, at, affine); }
};

static void SetNormal(ShadingSampleRec& sample, InterpolantReader& values, bool smooth) {
  Vec3 normal{values.Next(), values.Next(), values.Next()};
  // Between vertices whose normals are opposed there is none.
  if (smooth && !Vec3Normalize(normal, std::numeric_limits<float>::min())) normal = sample.facetNormal;
  sample.normal = sample.baseNormal = normal;
}

static float AtLeastZero(float value) { return value > 0 ? value : 0; }

static void TakeVertexColor(BandRec& band, InterpolantReader& values) {
  if (band.group->flags & kGroupVertexLight) {
    band.sample.ambientLight = {AtLeastZero(values.Next()), AtLeastZero(values.Next()),
                                AtLeastZero(values.Next())};
  } else {
    band.material.alpha = LimitFraction(values.Next());
    band.material.surface = {LimitFraction(values.Next()), LimitFraction(values.Next()),
                             LimitFraction(values.Next())};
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

  InterpolantReader values{sampleTables.interpolants, at,
                           (band.facetSample.flags & FacetSampleRec::kAffine) != 0};
  if (band.switches.lit) {
    SetEyeVector(sample);
    SetNormal(sample, values, band.switches.smoothNormal);
  }
  if (band.switches.vertexColors) TakeVertexColor(band, values);

  FinishSample(band, at);
}

}  // namespace engine
