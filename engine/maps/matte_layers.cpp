#include "engine/maps/matte_layers.h"

#include <iterator>

#include "engine/maps/bumps/bump_layers.h"
#include "engine/maps/layer_lookup.h"
#include "engine/maps/texels/blended_lookups.h"
#include "engine/runtime/color_math.h"

namespace engine {
namespace {

struct Term {
  Color3 MaterialRec::*color;
  float MaterialRec::*scalar = nullptr;
};

// What the matte does. The kinds from 5 on scale a term of the surface by its alpha.
enum MatteKind : int32_t {
  kMatteColor = 1,
  kMatteCoverage = 2,
  kMatteSurfaceAlpha = 3,
  kMatteBump = 4,
  kMatteFirstTerm = 5,
  kMatteReflectionBlur = 13,
};
constexpr Term kMatteTerms[] = {
    {&MaterialRec::surface},
    {&MaterialRec::ambientReflectance},
    {&MaterialRec::specular},
    {&MaterialRec::reflectivity},
    {nullptr, &MaterialRec::opacity},
    {&MaterialRec::addedColor, &MaterialRec::colorMix},
    {nullptr, &MaterialRec::edgeOpacity},
    {&MaterialRec::diffuseFactors},
};
static_assert(std::size(kMatteTerms) == kMatteReflectionBlur - kMatteFirstTerm);

void ScaleTerm(MaterialRec& material, int32_t matteKind, float factor) {
  if (matteKind == kMatteReflectionBlur) {
    material.glossyReflection.blur *= factor;
    return;
  }
  const Term& term = kMatteTerms[matteKind - kMatteFirstTerm];
  if (term.color) material.*term.color *= factor;
  if (term.scalar) material.*term.scalar *= factor;
}

// Looks the layer up over the sample's map result, its alpha alone or its colour too, and lets the matte act.
void ApplyMatteLayer(ShadingSampleRec& sample, bool hasColor) {
  const MapLayerRec& layer = *sample.currentLayer;
  const MapImageRec& image = layer.image;
  MaterialRec& material = *sample.material;
  AlphaColor& result = sample.mapResult;
  const auto lookUp = [&](float alpha, const MapFootprint& footprint) {
    result.alpha = alpha;
    if (hasColor) {
      LerpMapARGB(image, footprint, layer.amount, result);
    } else {
      LerpMapAlpha(image, footprint, layer.amount, result.alpha);
    }
  };

  MapFootprint footprint = FootprintOf(layer);
  switch (layer.matteKind) {
    case kMatteColor:
      result.alpha = 0;
      if (hasColor) LerpMapColor(image, footprint, layer.amount, result.color);
      break;
    case kMatteCoverage:
      result.alpha = 0;
      if (hasColor) LerpMapMatted(image, footprint, layer.amount, result);
      break;
    case kMatteSurfaceAlpha:
      lookUp(material.alpha, footprint);
      material.alpha = result.alpha;
      break;
    case kMatteBump:
      if (!(layer.flags & kLayerBumps)) {
        lookUp(0, footprint);
        break;
      }
      footprint.width = BumpStepOf(layer).u;
      footprint.height = BumpStepOf(layer).v;
      lookUp(0, footprint);
      BumpByMatte(sample, result.alpha, sample.normal);
      break;
    default:
      lookUp(1, footprint);
      if (result.alpha < 1) ScaleTerm(material, layer.matteKind, result.alpha);
  }
  if (layer.flags & kLayerOverrides) BlendMaterialOverride(material, *layer.overrideMaterial, result.alpha);
}

}  // namespace

template <class Value>
static void BlendTerm(Value& value, const Value& other, float amount) {
  value = amount < 1 ? value + (other - value) * amount : other;
}

void BlendMaterialOverride(MaterialRec& material, const MaterialRec& other, float amount) {
  static constexpr Term kTermOfFlag[] = {
      // From attribute flag 3 on.
      {nullptr, &MaterialRec::specularIntensity},
      {nullptr, &MaterialRec::diffuseExponent},
      {&MaterialRec::diffuseFactors},
      {&MaterialRec::edgeTransparency, &MaterialRec::edgeOpacity},
      {nullptr, &MaterialRec::falloffPower},
      {&MaterialRec::addedColor, &MaterialRec::colorMix},
      {&MaterialRec::reflectivity},
      {nullptr, &MaterialRec::refractionIndex},
      {&MaterialRec::transparency, &MaterialRec::opacity},
      {nullptr, &MaterialRec::specularExponent},
      {&MaterialRec::specular, &MaterialRec::diffuseKnee},
      {&MaterialRec::ambientReflectance},
      {&MaterialRec::surface},
  };
  if (!(amount > 0)) return;
  uint32_t flag = 1u << 3;
  for (const Term& term : kTermOfFlag) {
    if (other.attributeFlags & flag) {
      if (term.color) BlendTerm(material.*term.color, other.*term.color, amount);
      if (term.scalar) BlendTerm(material.*term.scalar, other.*term.scalar, amount);
    }
    flag <<= 1;
  }
}

void EvaluateMatteLayer(ShadingSampleRec& sample) {
  static constexpr Color3 MaterialRec::*kColors[] = {
      nullptr,
      nullptr,
      &MaterialRec::surface,
      &MaterialRec::ambientReflectance,
      &MaterialRec::specular,
      &MaterialRec::reflectivity,
      &MaterialRec::transparency,
      &MaterialRec::addedColor,
      &MaterialRec::edgeTransparency,
      &MaterialRec::diffuseFactors,
  };
  constexpr int32_t kNoColor = 1, kAddedColor = 7;
  const int32_t source = sample.currentLayer->matteSource;
  if (source == kNoColor) return ApplyMatteLayer(sample, false);
  if (source < 2 || source > 9) return;

  Color3& color = sample.material->*kColors[source];
  const bool isAdded = source == kAddedColor;
  sample.mapResult.color = isAdded ? Color3() : color;
  ApplyMatteLayer(sample, true);
  color = isAdded ? color + sample.mapResult.color : sample.mapResult.color;
}

}  // namespace engine
