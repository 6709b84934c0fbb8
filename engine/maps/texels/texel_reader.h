#pragma once

#include "engine/maps/texels/texel_address.h"
#include "engine/maps/texels/texel_decoding.h"

// Reads the texels of one face, in its format, as a lookup wants them.
namespace engine {

enum class TexelUse { alpha, color, weightedByAlpha, overBackground };

struct TexelAsStored {
  Floats operator()(Floats texel) const { return texel; }
};

inline Floats OverBackground(Floats texel, Floats background) {
  const float alpha = texel[0];
  if (alpha >= 1) return texel;
  Floats blended = alpha > 0 ? background + (texel - background) * alpha : background;
  blended[0] = alpha;
  return blended;
}

// What else can become of a texel before it counts.
class FinishedTexel {
 public:
  FinishedTexel(const MapImageRec& image, TexelUse use)
      : isWeighted(use == TexelUse::weightedByAlpha),
        isBlended(use == TexelUse::overBackground && !image.matted),
        background(ToFloats(image.background)) {
    if (!image.invertAny) return;
    const float alpha = image.invertAlpha, color = image.invertColor;
    offset = Floats{alpha, color, color, color};
    sign = 1 - 2 * offset;
  }

  Floats operator()(Floats texel) const {
    texel = offset + sign * texel;
    if (isBlended) return OverBackground(texel, background);
    return isWeighted ? texel * Floats{1, texel[0], texel[0], texel[0]} : texel;
  }

 private:
  bool isWeighted, isBlended;
  Floats background;
  Floats offset = {}, sign = Floats{} + 1;
};

// Texels that lie in one tile, from one to the right and upwards.
struct TexelBlock {
  const uint8_t* first;
  int32_t step, rowStep;  // in bytes
  int32_t columns, rows;
};

template <class Format, class Finish>
class TexelReader {
 public:
  TexelReader(const MapImageRec& image, int32_t face, const Format& decode, const Finish& finish)
      : pages(image.pages[face]), tilesAcross(image.tilesAcross), decode(decode), finish(finish) {}

  Floats Value(const uint8_t* texel) const { return finish(decode(texel)); }

  const uint8_t* At(uint32_t column, uint32_t row) const {
    PageDesc& page = pages[row / kFormat.tileRows * tilesAcross + column / kFormat.tileWidth];
    return CacbPageBytes(page) + row % kFormat.tileRows * kFormat.tileRowBytes +
           column % kFormat.tileWidth * kFormat.bytes;
  }

  const uint8_t* Find(const MapWindow& window, int32_t x, int32_t y) const {  // null off the map
    const int32_t column = window.across.At(x).place, row = window.up.At(y).place;
    return column < 0 || row < 0 ? nullptr : At(window.Column(column), window.Row(row));
  }

  // From a texel on the map.
  TexelBlock BlockAt(const MapWindow& window, int32_t x, int32_t y) const {
    const MapAxis::Run columns = window.across.At(x), rows = window.up.At(y);
    const uint32_t column = window.Column(columns.place), row = window.Row(rows.place);
    return {At(column, row), columns.step * int32_t(kFormat.bytes),
            -rows.step * int32_t(kFormat.tileRowBytes),
            CountInTile(columns, column % kFormat.tileWidth, kFormat.tileWidth),
            CountInTile(rows, kFormat.tileRows - 1 - row % kFormat.tileRows, kFormat.tileRows)};
  }

 private:
  static constexpr TexelFormat kFormat = Format::kFormat;

  static int32_t CountInTile(const MapAxis::Run& texels, uint32_t place, uint32_t size) {
    if (texels.step == 0) return texels.count;
    return std::min(texels.count, int32_t(texels.step > 0 ? size - place : place + 1));
  }

  PageDesc* pages;
  uint32_t tilesAcross;
  Format decode;
  Finish finish;
};

// Whether texels can be read at all. Light beyond white has no colour without a tone curve, which limits it.
inline bool IsReadable(const MapImageRec& image, TexelUse use) {
  return BytesPerPixel(image.depthCode) > 0 &&
         (image.toneCurve || use == TexelUse::alpha || !IsFloatDepth(image.depthCode));
}

// A function of its own for each format, with all that a texel takes inside its loop.
template <class Visit, class Reader>
[[gnu::noinline, gnu::flatten]] auto VisitTexels(const Visit& visit, const Reader& texels) {
  return visit(texels);
}

// Calls `visit` with a reader. It is compiled for every format, so that nothing in it depends on one.
template <class Visit>
auto WithTexels(const MapImageRec& image, int32_t face, TexelUse use, const Visit& visit) {
  const bool isPlain = !image.invertAny && use != TexelUse::weightedByAlpha &&
                       (use != TexelUse::overBackground || image.matted);
  const auto read = [&](const auto& decode) {
    return isPlain ? VisitTexels(visit, TexelReader(image, face, decode, TexelAsStored()))
                   : VisitTexels(visit, TexelReader(image, face, decode, FinishedTexel(image, use)));
  };
  const auto readWithGamma = [&]<class Plain, class Gamma>() {
    return gammaTables.mapGamma ? read(Gamma()) : read(Plain());
  };
  switch (image.depthCode) {
    case 8:
      return read(PaletteTexels{image.palettes[face]});
    case 16:
      return readWithGamma.template operator()<WordTexels<16, false>, WordTexels<16, true>>();
    case 33:
      return readWithGamma.template operator()<WordTexels<33, false>, WordTexels<33, true>>();
    case 34:
      return read(HdrTexels<34>(image.toneCurve));
    case 48:
      return readWithGamma.template operator()<WordTexels<48, false>, WordTexels<48, true>>();
    case 49:
      return read(HdrTexels<49>(image.toneCurve));
    case 64:
      return readWithGamma.template operator()<WordTexels<64, false>, WordTexels<64, true>>();
    case 65:
      return read(HdrTexels<65>(image.toneCurve));
    default:
      return readWithGamma.template operator()<ByteTexels<false>, ByteTexels<true>>();
  }
}

}  // namespace engine
