#include "engine/maps/layer_evaluation.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/maps/bumps/bump_layers.h"
#include "engine/maps/layer_lookup.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/matte_layers.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/maps/texels/blended_lookups.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/maps/texels/clip_coverage.h"
#include "engine/maps/texels/map_coordinates.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- Footprint ----

static float LargestOf(float a, float b) { return std::max({std::fabs(a), std::fabs(b), std::fabs(a + b)}); }

static float AcrossSeam(const MapLayerRec& layer, float du) {
  if (du < -layer.seamHalfPeriod) return du + layer.seamPeriod;
  if (du > layer.seamHalfPeriod) return du - layer.seamPeriod;
  return du;
}

void MapLayerFootprint(MapLayerRec& layer) {
  const Vec3& point = layer.point;
  float du1 = layer.neighbor1.x - point.x, dv1 = layer.neighbor1.y - point.y;
  float du2 = point.x - layer.neighbor2.x, dv2 = point.y - layer.neighbor2.y;

  const bool isSphere = layer.projection == kSpherical || layer.projection == kSphericalDome ||
                        layer.projection == kAngularDome;
  if (!(layer.flags & kLayerProjected) && (isSphere || layer.projection == kCylindrical)) {
    du1 = AcrossSeam(layer, du1);
    du2 = AcrossSeam(layer, du2);
  }
  // Around a pole the neighbours lie on far longitudes: what counts is how near the pole is.
  if (isSphere && std::fabs(du2 - du1) >= layer.seamHalfPeriod) {
    const float latitude = point.y - layer.offset.y;
    const float lowest =
        std::min({std::fabs(latitude), std::fabs(latitude + dv1), std::fabs(latitude - dv2)});
    dv1 = std::fabs(layer.scale.y) * (std::numbers::pi_v<float> / 2) - lowest;
    dv2 = 0;
  }
  layer.footprint[0] = std::min(std::max(layer.minimumFootprint, LargestOf(du1, du2)), layer.image.width);
  layer.footprint[1] = std::min(std::max(layer.minimumFootprint, LargestOf(dv1, dv2)), layer.image.height);
}

// ---- Projection ----

static void ProjectPoint(MapLayerRec& layer, int32_t projection, const Matrix3f* axes) {
  if (!axes) return TrtnProjectPoint(layer, projection, layer.point);
  TangentFrame tangents{layer.tangent, layer.bitangent};
  TrtnProjectFootprint(layer, projection, *axes, layer.point, tangents);
  layer.tangent = tangents.tangent;
  layer.bitangent = tangents.bitangent;
}

static void ProjectSample(MapLayerRec& layer, bool left, bool up, const Matrix3f* axes) {
  const int32_t projection = ProjectionOf(layer);
  const bool isProjected = layer.flags & kLayerProjected;
  if (!isProjected) ProjectPoint(layer, projection, axes);
  if (!(layer.flags & kLayerNeighbors)) {
    layer.footprint[0] = layer.footprint[1] = layer.filterSize;
    return;
  }
  if (left && !isProjected) TrtnProjectPoint(layer, projection, layer.neighbor1);
  if (up && !isProjected) TrtnProjectPoint(layer, projection, layer.neighbor2);
  MapLayerFootprint(layer);
}

void ProjectMapLayer(MapLayerRec& layer, bool left, bool up) { ProjectSample(layer, left, up, nullptr); }

// ---- Fades ----

// The factor scales the amount; false where nothing is left.
static bool Fade(MapLayerRec& layer, float factor) {
  if (factor <= 0) return false;
  if (factor < 1) layer.amount *= factor;
  return true;
}

bool ResetAmount(MapLayerRec& layer, const ShadingSampleRec& sample) {
  layer.amount = layer.baseAmount;
  return !(layer.flags & kLayerFades) || Fade(layer, BoxFade(layer.fadeExtents, ObjectPosition(sample)));
}

// How far the depth changes within the footprint.
static float DepthStep(const MapLayerRec& layer) {
  if (!(layer.flags & kLayerNeighbors)) return layer.filterSize;
  return layer.minimumFootprint *
         LargestOf(layer.neighbor1.z - layer.point.z, layer.point.z - layer.neighbor2.z);
}

// A layer reaches from depth 0 to 1, from 0 to -1 when its scale runs backwards, and around a cube from -1
// to 1. Its ends are as soft as one step; when that is only rounding they are sharp.
static bool FadeByDepth(MapLayerRec& layer, float step) {
  if (layer.flags & kLayerNoDepthFade) return true;
  const bool isCube = layer.flags & kLayerCubeFaces;
  const float depth = !isCube && layer.scale.z < 0 ? -layer.point.z : layer.point.z;
  const float rounding = DepthRounding(layer);
  const auto fadeAt = [&](float distance) {
    return step > rounding ? Fade(layer, 0.5f + distance * (1 / step)) : distance >= -rounding;
  };
  return fadeAt(isCube ? 1 + depth : depth) && fadeAt(1 - depth);
}

// ---- Live pictures ----

float AddVideoSource(ShadingSampleRec& sample, const MapLayerRec& layer, float amount) {
  const float coverage = MapFootprintCoverage(layer.image, FootprintOf(layer), amount);
  if (!(coverage > 0)) return 0;
  if (layer.videoSource == 1) {
    sample.effectKey += coverage;
  } else {
    ShadingSampleRec::Warp& warp = sample.warp[layer.videoSource - 2];
    warp.amount += coverage;
    warp.u = layer.point.x;
    warp.v = layer.point.y;
    MapPointToImageCoords(layer.image, warp.u, warp.v);
  }
  return coverage;
}

// The live picture takes the place of the surface and of other live pictures, unless its light is added.
static void ShowVideoSource(ShadingSampleRec& sample, const MapLayerRec& layer) {
  constexpr uint32_t kAdds = kTargetBlends | kTargetBlendMode;
  const float coverage = AddVideoSource(sample, layer, layer.amount);
  if (coverage == 0 || (layer.target & kTargetCode) == kTargetAddedColor || (layer.target & kAdds) == kAdds)
    return;
  if (layer.videoSource > 1) {
    ShadingSampleRec::Warp& own = sample.warp[layer.videoSource - 2];
    for (ShadingSampleRec::Warp& warp : sample.warp) {
      warp.amount = &warp == &own ? std::min(warp.amount, 1.0f) : std::max(warp.amount - coverage, 0.0f);
    }
  }
  sample.material->surface *= std::max(1 - coverage, 0.0f);
}

// ---- Evaluation ----

static void ClipSample(ShadingSampleRec& sample, const MapLayerRec& layer) {
  const bool usesAlpha = layer.target & (kTargetAlphaSource | kTargetAlphaWeighted);
  float share = 1;
  (usesAlpha ? MapAlphaClipCoverage : MapLumaClipCoverage)(layer.image, FootprintOf(layer),
                                                           layer.clipThreshold, share);
  sample.opacity *= share;
}

AlphaColor LookUpLayer(const MapLayerRec& layer, float amount) {
  const MapFootprint footprint = FootprintOf(layer);
  if (layer.target & kTargetAlphaSource) {
    float alpha = 0;
    FilterMapAlpha(layer.image, footprint, alpha, amount);
    return {amount, {alpha, alpha, alpha}};
  }
  return layer.target & kTargetAlphaWeighted ? FilterMapPremultiplied(layer.image, footprint, amount)
                                             : FilterMapColor(layer.image, footprint, amount);
}

static void EvaluateMapLayer(ShadingSampleRec& sample, float depthStep) {
  MapLayerRec& layer = *sample.currentLayer;
  const uint32_t code = layer.target & kTargetCode;
  if (!FadeByDepth(layer, depthStep)) return;
  if (layer.videoSource != 0) return ShowVideoSource(sample, layer);
  if (code == kTargetMatte) return EvaluateMatteLayer(sample);
  if (layer.flags & kLayerBumps) {
    return code == kTargetNormal ? ApplyNormalMap(sample, sample.normal) : BumpByHeights(sample);
  }
  if (code == kTargetClip && layer.clipThreshold > 0) return ClipSample(sample, layer);
  sample.mapResult = LookUpLayer(layer, layer.amount);
  ApplyMapToMaterial(sample, sample.mapResult, layer.target);
}

void SampleTextureMap(ShadingSampleRec& sample, bool left, bool up, const Matrix3f* axes) {
  MapLayerRec& layer = *sample.currentLayer;
  ProjectSample(layer, left, up, axes);  // also where the layer has faded: its neighbours ask for the point
  if (ResetAmount(layer, sample)) EvaluateMapLayer(sample, DepthStep(layer));
}

// Where light is gathered, the mean of many hits smooths a picture, so that each takes the nearest texel.
// Heights stay smooth: steeper bumps would scatter less light.
static float FilterSizeAtHit(const MapLayerRec& layer) {
  return frame.pass.Gathers() && !(layer.flags & kLayerBumps) ? 0 : layer.filterSize;
}

// A hit has no neighbours; those in the layer are an earlier sample's. Seen directly they lie so near that
// the layer's ends are almost sharp.
void SampleTextureMapAtHit(ShadingSampleRec& sample, int32_t projection, const Matrix3f* axes) {
  MapLayerRec& layer = *sample.currentLayer;
  layer.point = TransformPoint(layer.point, layer.transform);
  if (!ResetAmount(layer, sample)) return;
  ProjectPoint(layer, projection, axes);
  layer.footprint[0] = layer.footprint[1] = FilterSizeAtHit(layer);
  EvaluateMapLayer(sample, layer.flags & kLayerNeighbors ? 0 : layer.filterSize);
}

float SampleDisplacementMap(const MapLayerRec& layer) {
  return MapLayerHeight(layer, layer.point.x, layer.point.y) * layer.displacementScale;
}

}  // namespace engine
