#include "engine/maps/bumps/bump_layers.h"

#include <algorithm>
#include <cmath>

#include "engine/maps/bumps/bump_normals.h"
#include "engine/maps/layer_evaluation.h"
#include "engine/maps/layer_lookup.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/texels/blended_lookups.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// ---- Normal maps ----

// The alpha says how much of the direction counts; off the map it is 0.
static AlphaColor LookUpDirection(const MapLayerRec& layer) {
  if (!(layer.target & kTargetAlphaWeighted))
    return FilterMapColor(layer.image, FootprintOf(layer), layer.amount);
  AlphaColor direction;
  float coverage = layer.amount;
  FilterMapARGB(layer.image, FootprintOf(layer), direction, coverage);
  direction.alpha *= coverage;
  return direction;
}

// Red follows growing u, green growing v, and blue stands on both; the sign is still open. The layer's
// bitangent points against v.
static Vec3 SurfaceDirection(const MapLayerRec& layer, const Color3& color) {
  const float u = 0.5f - color.red, v = color.green - 0.5f, up = (color.blue - 0.5f) * ReliefSide();
  const Vec3 &a = layer.tangent, &b = layer.bitangent;
  Vec3 c;
  Vec3Cross(c, a, b);
  return {c.x * up + a.x * u + b.x * v, c.y * up + a.y * u + b.y * v, c.z * up + a.z * u + b.z * v};
}

static Vec3 Scaled(const Vec3& vector, float factor) {
  return {vector.x * factor, vector.y * factor, vector.z * factor};
}

void ApplyNormalMap(const ShadingSampleRec& sample, Vec3& normal) {
  constexpr float kShortest = 5e-6f;
  const MapLayerRec& layer = *sample.currentLayer;
  const AlphaColor color = LookUpDirection(layer);
  Vec3 direction = SurfaceDirection(layer, color.color);
  if (!(color.alpha > 0) || !Vec3Normalize(direction, kShortest)) return;

  const bool isBehind = Vec3Dot(direction, sample.facetNormal) < 0;
  const float strength = layer.bumpStrength * std::min(color.alpha, 1.0f);
  if (isBehind != (strength < 0)) direction = Scaled(direction, -1);
  const float share = std::min(std::fabs(strength), 1.0f);
  Vec3 bent = {std::lerp(normal.x, direction.x, share), std::lerp(normal.y, direction.y, share),
               std::lerp(normal.z, direction.z, share)};
  if (Vec3Normalize(bent, kShortest)) normal = bent;
}

// ---- Heights ----

BumpStep BumpStepOf(const MapLayerRec& layer) {
  return {std::max(1.0f, layer.footprint[0]), std::max(1.0f, layer.footprint[1])};
}

static void BumpBySlope(ShadingSampleRec& sample, const BumpStep& step, float gu, float gv, Vec3& normal) {
  if (gu != 0 || gv != 0) PerturbBumpNormal(sample, step.u, step.v, gu, gv, normal);
}

void BumpByHeights(ShadingSampleRec& sample) {
  const MapLayerRec& layer = *sample.currentLayer;
  const BumpStep step = BumpStepOf(layer);
  const float u = layer.point.x, v = layer.point.y;
  // One by one, since each lookup may draw random numbers.
  const float left = MapLayerHeight(layer, u - step.u, v);
  const float above = MapLayerHeight(layer, u, v + step.v);
  const float right = MapLayerHeight(layer, u + step.u, v);
  const float below = MapLayerHeight(layer, u, v - step.v);
  BumpBySlope(sample, step, (left - right) * 0.5f, (above - below) * 0.5f, sample.normal);
}

void BumpByMatte(ShadingSampleRec& sample, float alpha, Vec3& normal) {
  const MapLayerRec& layer = *sample.currentLayer;
  const float amount = std::min(layer.amount, 1.0f);
  if (!(amount > 0)) return;
  const BumpStep step = BumpStepOf(layer);
  // The amount scales the slope, not the heights: an even matte stays flat however faint it is.
  const float here = alpha / amount;
  const auto heightAt = [&](float u, float v) {
    float height = here;
    LerpMapAlpha(layer.image, {u, v, step.u, step.v}, 1, height);
    return height;
  };
  const float left = heightAt(layer.point.x - step.u, layer.point.y);
  const float above = heightAt(layer.point.x, layer.point.y + step.v);
  BumpBySlope(sample, step, (left - here) * amount, (above - here) * amount, normal);
}

void SampleBumpMap(ShadingSampleRec& sample, Vec3& normal) {
  MapLayerRec& layer = *sample.currentLayer;
  const uint32_t code = layer.target & kTargetCode;
  if (code == kTargetNormal) return ApplyNormalMap(sample, normal);
  if (!ResetAmount(layer, sample)) return;
  if (code == kTargetMatte) {
    float alpha = 0;
    LerpMapAlpha(layer.image, FootprintOf(layer), layer.amount, alpha);
    return BumpByMatte(sample, alpha, normal);
  }
  const BumpStep step = BumpStepOf(layer);
  const float u = layer.point.x, v = layer.point.y;
  const float here = MapLayerHeight(layer, u, v);
  const float left = MapLayerHeight(layer, u - step.u, v);
  const float above = MapLayerHeight(layer, u, v + step.v);
  BumpBySlope(sample, step, left - here, above - here, normal);
}

}  // namespace engine
