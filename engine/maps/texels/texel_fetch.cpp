#include "engine/maps/texels/texel_fetch.h"

#include <cstring>

#include "engine/maps/texels/map_coordinates.h"
#include "engine/maps/texels/texel_reader.h"

namespace engine {

// Of a column and a row of the page image.
static AlphaColor Read(const MapImageRec& image, int32_t face, int32_t column, int32_t row, TexelUse use) {
  return WithTexels(image, face, use, [=](const auto& texels) {
    return ToColor(texels.Value(texels.At(uint32_t(column), uint32_t(row))));
  });
}

static bool Fetch(const MapImageRec& image, int32_t x, int32_t y, TexelUse use, AlphaColor& texel) {
  if (!IsReadable(image, use) || !MapTexelAddress(image, x, y)) return false;
  texel = Read(image, 0, x, y, use);
  return true;
}

bool FetchTexelAlpha(const MapImageRec& image, int32_t x, int32_t y, float& alpha) {
  AlphaColor texel;
  const bool isOnMap = Fetch(image, x, y, TexelUse::alpha, texel);
  alpha = texel.alpha;
  return isOnMap;
}

bool FetchTexelColor(const MapImageRec& image, int32_t x, int32_t y, Color3& color) {
  AlphaColor texel;
  if (!Fetch(image, x, y, TexelUse::color, texel)) return false;
  color = texel.color;
  return true;
}

bool FetchTexel(const MapImageRec& image, int32_t x, int32_t y, AlphaColor& texel) {
  if (Fetch(image, x, y, TexelUse::color, texel)) return true;
  texel.alpha = 0;
  return false;
}

bool FetchCubeTexel(const MapImageRec& image, int32_t x, int32_t y, int32_t face, AlphaColor& texel) {
  if (!IsReadable(image, TexelUse::color) || !CubeTexelAddress(image, face, x, y)) return false;
  texel = Read(image, face, x, y, TexelUse::color);
  return true;
}

void BlendTexelOverMatte(AlphaColor& texel, const MapImageRec& image) {
  if (!image.matted) texel = ToColor(OverBackground(ToFloats(texel), ToFloats(image.background)));
}

void DecodeTexel(const MapImageRec& image, const uint8_t* bytes, AlphaColor& texel) {
  if (!IsReadable(image, TexelUse::color)) return;
  uint8_t padded[8] = {};
  std::memcpy(padded, bytes, BytesPerPixel(image.depthCode));
  texel = WithTexels(image, 0, TexelUse::overBackground,
                     [&](const auto& texels) { return ToColor(texels.Value(padded)); });
}

}  // namespace engine
