#include "engine/maps/texels/blended_lookups.h"

#include <algorithm>

#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/color_math.h"

// Filtered lookups that are laid over a value as far as the map covers it.
namespace engine {

static float BlendValue(float from, float to, float amount) {
  return amount >= 1 ? to : from + (to - from) * amount;
}

static Color3 BlendColor(const Color3& from, const Color3& to, float amount) {
  return amount >= 1 ? to : Blend(from, to, amount);
}

void LerpMapAlpha(const MapImageRec& image, const MapFootprint& footprint, float amount, float& alpha) {
  float mapAlpha = 0;
  FilterMapAlpha(image, footprint, mapAlpha, amount);
  if (amount > 0) alpha = BlendValue(alpha, mapAlpha, amount);
}

void LerpMapColor(const MapImageRec& image, const MapFootprint& footprint, float amount, Color3& color) {
  const AlphaColor map = FilterMapColor(image, footprint, amount);
  if (map.alpha > 0) color = BlendColor(color, map.color, map.alpha);
}

void LerpMapARGB(const MapImageRec& image, const MapFootprint& footprint, float amount, AlphaColor& value) {
  AlphaColor map;
  FilterMapARGB(image, footprint, map, amount);
  if (amount <= 0) return;
  value = {BlendValue(value.alpha, map.alpha, amount), BlendColor(value.color, map.color, amount)};
}

// The alpha is the coverage.
static AlphaColor MattedLookup(const MapImageRec& image, const MapFootprint& footprint, float amount) {
  return image.matted ? FilterMapColor(image, footprint, amount)
                      : FilterMapPremultiplied(image, footprint, amount);
}

void LerpMapMatted(const MapImageRec& image, const MapFootprint& footprint, float amount, AlphaColor& value) {
  const AlphaColor map = MattedLookup(image, footprint, amount);
  if (map.alpha > 0) value = {map.alpha, BlendColor(value.color, map.color, map.alpha)};
}

float CompositeMapLookup(const MapImageRec& image, const MapFootprint& footprint, float amount,
                         AlphaColor& value) {
  const AlphaColor map = MattedLookup(image, footprint, amount);
  if (map.alpha <= 0) return map.alpha;
  const float sum = value.alpha + map.alpha;
  if (map.alpha >= 1 || value.alpha == 0) {
    value = map;
  } else if (sum > 1) {
    value = {1, value.color * (1 - map.alpha) + map.color * map.alpha};
  } else {
    value = {sum, (value.color * value.alpha + map.color * map.alpha) * (1 / sum)};
  }
  return map.alpha;
}

float MapLayerHeight(const MapLayerRec& layer, float x, float y) {
  const MapFootprint footprint = {x, y, layer.footprint[0], layer.footprint[1]};
  if (layer.target & kTargetAlphaSource) {
    float alpha = 0, coverage = layer.amount;
    FilterMapAlpha(layer.image, footprint, alpha, coverage);
    return (alpha - layer.midLevel) * coverage;
  }
  const AlphaColor map = layer.target & kTargetAlphaWeighted
                             ? FilterMapPremultiplied(layer.image, footprint, layer.amount)
                             : FilterMapColor(layer.image, footprint, layer.amount);
  return (std::max({map.color.red, map.color.green, map.color.blue}) - layer.midLevel) * map.alpha;
}

}  // namespace engine
