#include "engine/maps/texels/box_filter.h"

#include "engine/maps/texels/footprint_walks.h"
#include "engine/maps/texels/texel_fetch.h"

namespace engine {
namespace {

struct TexelSums {
  Floats texels = {};
  float weight = 0, offMap = 0;  // of the texels on and off the map
  float area = 1, share = 1;

  // What a sum amounts to, of the whole footprint.
  template <class Sum>
  Sum OfFootprint(Sum sum) const {
    return sum / area * share;
  }

  // With a colour where there is no map.
  Floats Mean(const AlphaColor& outside) const {
    return OfFootprint(offMap == 0 ? texels : texels + ToFloats(outside) * offMap);
  }
};

// Flat, as most footprints are so small that calls would take a good part of the time.
[[gnu::flatten]] TexelSums SumCoveredTexels(const MapImageRec& image, int32_t face,
                                            const MapFootprint& footprint, TexelUse use) {
  const MapWindow window = WindowAt(image, footprint, use);
  CoveredTexels columns(footprint.x, footprint.width), rows(footprint.y, footprint.height);
  TexelSums sums;
  sums.area = columns.length * rows.length;
  const bool isCut = columns.ClipTo(window.across) | rows.ClipTo(window.up);
  if (!columns.IsEmpty() && !rows.IsEmpty()) {
    sums.weight = rows.Sum(columns.Sum(1));
    sums.texels = WithTexels(image, face, use, [&](const auto& texels) {
      return SumExactly(
          columns, rows, [&](int32_t x, int32_t y) { return texels.BlockAt(window, x, y); },
          [&](const uint8_t* texel) { return texels.Value(texel); });
    });
  }
  if (isCut) sums.offMap = sums.area - sums.weight;
  return sums;
}

TexelSums SumRandomTexels(const MapImageRec& image, int32_t face, const MapFootprint& footprint,
                          TexelUse use) {
  const MapWindow window = WindowAt(image, footprint, use);
  return WithTexels(image, face, use, [&](const auto& texels) {
    Floats sum = {};
    uint32_t onMap = 0;
    VisitRandomTexels(image, footprint, [&](int32_t x, int32_t y) {
      if (const uint8_t* texel = texels.Find(window, x, y)) sum += texels.Value(texel), ++onMap;
    });
    const uint32_t offMap = image.sampleCount * image.sampleCount - onMap;
    return TexelSums{sum, float(onMap), float(offMap), 1, image.sampleWeight};
  });
}

TexelSums SumTexels(const MapImageRec& image, const MapFootprint& wanted, TexelUse use, int32_t face = 0) {
  const MapFootprint footprint = Limited(wanted);
  return IsExact(image, footprint) ? SumCoveredTexels(image, face, footprint, use)
                                   : SumRandomTexels(image, face, footprint, use);
}

void ApplyCurve(const MapImageRec& image, AlphaColor& result) {
  if (image.toneCurve) ApplyToneCurve(image.toneCurve, result.color);
}

}  // namespace

void SetFilterSamples(MapImageRec& image, uint32_t sampleCount) {
  constexpr uint32_t kDefault = 5, kMaximum = 1024;  // a lookup still ends with a million samples
  const uint32_t count = sampleCount == 0 ? kDefault : std::min(sampleCount, kMaximum);
  const float square = float(count) * float(count);
  image.sampleCount = count;
  image.cellFraction = 1 / float(count);
  image.sampleWeight = 1 / square;
  image.exactFilterArea = 1.5f * square;
}

float MapFootprintCoverage(const MapImageRec& image, const MapFootprint& wanted, float value) {
  const MapAxis across(image.cropRect.width, image.wrapX), up(image.cropRect.height, image.wrapY);
  if (across.Wraps() && up.Wraps()) return value;
  const MapFootprint footprint = Limited(wanted);
  if (IsExact(image, footprint)) {
    CoveredTexels columns(footprint.x, footprint.width), rows(footprint.y, footprint.height);
    const float area = columns.length * rows.length;
    columns.ClipTo(across);
    rows.ClipTo(up);
    return columns.IsEmpty() || rows.IsEmpty() ? 0 : rows.Sum(columns.Sum(1)) / area * value;
  }
  uint32_t onMap = 0;
  VisitRandomTexels(image, footprint,
                    [&](int32_t x, int32_t y) { onMap += across.At(x).place >= 0 && up.At(y).place >= 0; });
  return float(onMap) * image.sampleWeight * value;
}

void FilterMapAlpha(const MapImageRec& image, const MapFootprint& footprint, float& alpha, float& coverage) {
  const TexelSums sums = SumTexels(image, footprint, TexelUse::alpha);
  alpha = sums.weight > 0 ? sums.texels[0] / sums.weight : 0;
  coverage *= sums.OfFootprint(sums.weight);
}

void FilterMapARGB(const MapImageRec& image, const MapFootprint& footprint, AlphaColor& result,
                   float& coverage) {
  const TexelSums sums = SumTexels(image, footprint, TexelUse::color);
  coverage *= sums.OfFootprint(sums.weight);
  if (sums.weight <= 0) return;
  result = ToColor(sums.texels / sums.weight);
  ApplyCurve(image, result);
}

AlphaColor FilterMapColor(const MapImageRec& image, const MapFootprint& footprint, float value) {
  const TexelSums sums = SumTexels(image, footprint, TexelUse::color);
  if (sums.weight <= 0) return {};
  Floats mean = sums.texels / sums.weight;
  mean[0] = sums.OfFootprint(sums.weight) * value;
  AlphaColor result = ToColor(mean);
  ApplyCurve(image, result);
  return result;
}

AlphaColor FilterMapPremultiplied(const MapImageRec& image, const MapFootprint& footprint, float value) {
  const TexelSums sums = SumTexels(image, footprint, TexelUse::weightedByAlpha);
  const float alpha = sums.texels[0];
  if (!(alpha > 0)) return {};
  Floats mean = sums.texels / alpha;
  mean[0] = sums.OfFootprint(alpha) * value;
  return ToColor(mean);
}

void MapBoxFilter(const MapImageRec& image, const MapFootprint& footprint, AlphaColor& result) {
  const TexelSums sums = SumTexels(image, footprint, TexelUse::overBackground);
  result.color = ToColor(sums.Mean(result)).color;
  ApplyCurve(image, result);
}

// ---- Cubes ----

// Over the edges of a face. Texels are handed on as colours.
static TexelSums SumCubeTexels(const MapImageRec& image, int32_t face, const MapFootprint& footprint,
                               const AlphaColor& outside) {
  AlphaColor texel;
  const auto fetch = [&](int32_t x, int32_t y) {
    if (!FetchCubeTexel(image, x, y, face, texel)) texel = outside;
  };
  TexelSums sums;
  if (IsExact(image, footprint)) {
    const CoveredTexels columns(footprint.x, footprint.width), rows(footprint.y, footprint.height);
    sums.area = columns.length * rows.length;
    sums.texels = SumExactly(
        columns, rows,
        [&](int32_t x, int32_t y) {
          fetch(x, y);
          return TexelBlock{reinterpret_cast<const uint8_t*>(&texel), 0, 0, 1, 1};
        },
        LoadNumber<Floats>);
  } else {
    VisitRandomTexels(image, footprint, [&](int32_t x, int32_t y) {
      fetch(x, y);
      sums.texels += ToFloats(texel);
    });
    sums.share = image.sampleWeight;
  }
  return sums;
}

void CubeMapBoxFilter(const MapImageRec& image, int32_t face, const MapFootprint& footprint,
                      AlphaColor& result) {
  const float size = image.width - 1;  // a point in the last half texel is nearest to the next face
  const float halfWidth = footprint.width / 2, halfHeight = footprint.height / 2;
  const bool isInside = footprint.x >= halfWidth && footprint.x + halfWidth < size &&
                        footprint.y >= halfHeight && footprint.y + halfHeight < size;
  const TexelSums sums = isInside ? SumTexels(image, footprint, TexelUse::color, face)
                                  : SumCubeTexels(image, face, Limited(footprint), result);
  result = ToColor(sums.Mean(result));
  ApplyCurve(image, result);
}

}  // namespace engine
