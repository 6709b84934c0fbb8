#include "engine/maps/reflection_maps.h"

#include "engine/maps/layer_evaluation.h"
#include "engine/maps/layer_lookup.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/projections/reflection_projection.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/vector_math.h"

namespace engine {

void SampleMapFootprint(const MapLayerRec& layer, const MapFootprint& footprint, AlphaColor& result) {
  if (layer.image.matted) {
    result = FilterMapColor(layer.image, footprint, 1);
  } else if (layer.target & kTargetAlphaSource) {
    float alpha = 0;
    FilterMapAlpha(layer.image, footprint, alpha, result.alpha);
    result.color = {alpha, alpha, alpha};
  } else {
    float coverage = 1;
    FilterMapARGB(layer.image, footprint, result, coverage);
    result.alpha *= coverage;
  }
}

void EvaluateReflectionLayer(ShadingSampleRec& sample) {
  const MapLayerRec& layer = *sample.currentLayer;
  if (layer.videoSource == 0) {
    SampleMapFootprint(layer, FootprintOf(layer), sample.mapResult);
  } else {
    AddVideoSource(sample, layer, Luminance(sample.material->reflectivity) * layer.amount);
  }
}

// The picture stands still on the screen, and mirrors nothing.
static void AddScreenPicture(ShadingSampleRec& sample, MapLayerRec& layer, bool left, bool up) {
  const float u = sample.sampleX * layer.scale.x + layer.offset.x;
  const float v = sample.sampleY * layer.scale.y + layer.offset.y;
  const float nearest = layer.minimumFootprint = layer.filterSize * sample.reflectionFootprint;
  layer.point = {u, v, layer.point.z};
  layer.neighbor1 = {u - (left ? layer.scale.x : nearest), v, layer.neighbor1.z};
  layer.neighbor2 = {u, v - (up ? layer.scale.y : nearest), layer.neighbor2.z};
  MapLayerFootprint(layer);
  MapBoxFilter(layer.image, FootprintOf(layer), sample.mapResult);
  sample.reflection += sample.mapResult.color * layer.amount;
}

struct ReflectedNeighbors {
  bool left, up;  // still to be projected
};

static void LookUpCube(MapLayerRec& layer, int32_t face, AlphaColor& result) {
  CubeMapBoxFilter(layer.image, face, FootprintOf(layer), result);
  if (layer.image.matted) result.alpha = 1;  // the colours have been scaled by it
}

static bool IsCube(const MapLayerRec& layer) {
  return layer.projection == kCubic || layer.projection == kCrossDome;
}

// Leaves the result as it is where the ray misses the map.
static void LookUpReflection(ShadingSampleRec& sample, MapLayerRec& layer, const Vec3& ray,
                             const ReflectedNeighbors* neighbors) {
  const bool isCube = IsCube(layer);
  int32_t face = isCube ? kChooseCubeFace : 0;
  if (!TrtnProjectReflection(layer, face, ray, sample.normal, layer.point)) return;
  const Vec3 direction = layer.point;
  if (isCube) TrtnCubeFaceCoords(layer, face, layer.point);

  if (neighbors) {
    const auto project = [&](const Vec3& normal, Vec3& point) {
      TrtnProjectReflection(layer, face, point, normal, point);
    };
    if (neighbors->left) project(sample.leftNormal, layer.neighbor1);
    if (neighbors->up) project(sample.upNormal, layer.neighbor2);
    if (isCube) TrtnCubeFaceCoords(layer, face, layer.neighbor1);
    if (isCube) TrtnCubeFaceCoords(layer, face, layer.neighbor2);
    layer.minimumFootprint = layer.filterSize * sample.reflectionFootprint;
    MapLayerFootprint(layer);
  } else {
    layer.footprint[0] = layer.footprint[1] = layer.filterSize;
  }

  if (!isCube) return EvaluateReflectionLayer(sample);
  LookUpCube(layer, face, sample.mapResult);
  layer.point = direction;  // neighbours of this sample may look through another face
}

static void BlendReflection(ShadingSampleRec& sample, const MapLayerRec& layer, float amount) {
  sample.mapResult.alpha *= amount;
  BlendMapColor(sample.reflection, sample.mapResult, layer.target);
}

void SampleReflectionMap(ShadingSampleRec& sample, bool left, bool up) {
  MapLayerRec& layer = *sample.currentLayer;
  sample.mapResult = {1, {}};
  if (layer.projection == kScreen) return AddScreenPicture(sample, layer, left, up);
  const ReflectedNeighbors neighbors{left, up};
  LookUpReflection(sample, layer, layer.point, layer.flags & kLayerNeighbors ? &neighbors : nullptr);
  BlendReflection(sample, layer, layer.baseAmount);
}

void SampleReflectionMapAtHit(ShadingSampleRec& sample) {
  MapLayerRec& layer = *sample.currentLayer;
  if (layer.projection == kScreen) return;
  sample.mapResult = {1, {}};
  LookUpReflection(sample, layer, Opposite(sample.eye), nullptr);
  BlendReflection(sample, layer, layer.amount);
}

AlphaColor LookUpSurroundings(MapLayerRec& layer, const Vec3& direction) {
  const Matrix4f& toLayer = layer.transform;
  Vec3 mirrorAxis = {toLayer[0][2], toLayer[1][2], toLayer[2][2]};
  Vec3Normalize(mirrorAxis, 1e-10f);
  int32_t face = IsCube(layer) ? kChooseCubeFace : 0;
  layer.point = {};
  if (!TrtnProjectReflection(layer, face, direction, mirrorAxis, layer.point)) return {};
  layer.footprint[0] = layer.footprint[1] = layer.filterSize;
  AlphaColor result = {1, {}};
  if (IsCube(layer)) {
    TrtnCubeFaceCoords(layer, face, layer.point);
    LookUpCube(layer, face, result);
  } else {
    SampleMapFootprint(layer, FootprintOf(layer), result);
  }
  result.alpha *= layer.baseAmount;
  return result;
}

}  // namespace engine
