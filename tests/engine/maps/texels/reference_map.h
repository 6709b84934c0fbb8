#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <random>
#include <vector>

#include "engine/maps/texels/hdr_texel.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/shared_tables.h"
#include "tests/support/resident_map.h"

namespace engine {

using Channels = std::array<double, 4>;  // alpha, red, green, blue

inline double HalfValue(int half) {
  const int exponent = half >> 10 & 31, fraction = half & 1023;
  const double size = exponent == 31  ? (fraction ? NAN : INFINITY)
                      : exponent == 0 ? std::ldexp(fraction, -24)
                                      : std::ldexp(1024 + fraction, exponent - 25);
  return half & 0x8000 ? -size : size;
}

// A map of random texels that tells what they are, worked out one by one and without haste.
class ReferenceMap : public ResidentMap {
 public:
  ReferenceMap(uint32_t depthCode, int32_t width, int32_t height, uint32_t seed = 1, uint32_t faceCount = 1)
      : ResidentMap(depthCode, width, height, faceCount), palette(256) {
    std::mt19937 random(seed);
    const auto fraction = [&] { return float(random() % 1001) / 1000; };
    for (AlphaColor& entry : palette) entry = {fraction(), {fraction(), fraction(), fraction()}};
    for (uint32_t face = 0; face < faceCount; ++face) {
      image.palettes[face] = palette.data();
      for (int32_t i = 0; i < width * height; ++i) {
        for (uint32_t byte = 0; byte < BytesPerPixel(depthCode); ++byte) {
          Texel(i % width, i / width, face)[byte] = uint8_t(random());
        }
      }
    }
    image.matted = true;
    curve.minimum = 0.25f;
    curve.maximum = 20;
    if (IsFloatDepth(depthCode)) image.toneCurve = &curve;
  }

  // None off the map. Counts from the bottom row.
  std::optional<Channels> At(int64_t x, int64_t y) {
    const auto column = Place(x, image.cropRect.width, image.wrapX);
    const auto row = Place(y, image.cropRect.height, image.wrapY);
    if (!column || !row) return {};
    Channels texel = Decoded(Texel(image.cropRect.left + *column, image.cropRect.bottom - 1 - *row));
    if (image.invertAlpha) texel[0] = 1 - texel[0];
    for (int i = 1; i < 4 && image.invertColor; ++i) texel[i] = 1 - texel[i];
    return texel;
  }

  Channels Decoded(const uint8_t* bytes) const {
    const auto word = [&](int i) {
      const double value = (bytes[2 * i] << 8 | bytes[2 * i + 1]) / 65535.0;
      return gammaTables.mapGamma ? std::pow(value, gammaTables.logarithmScale * std::log(10)) : value;
    };
    const auto light = [&](double value) {
      const double raised = std::max(value > 0 ? value : 0.0, curve.minimumOff ? 0.0 : double{curve.minimum});
      return std::min(raised, double{curve.maximum});
    };
    const auto half = [&](int i) { return HalfValue(bytes[2 * i + 1] << 8 | bytes[2 * i]); };
    const auto rgbe = [&](int i) {
      return light(bytes[3] == 0 ? 0 : std::ldexp(bytes[i] / 255.0, bytes[3] - 128));
    };
    const AlphaColor& entry = palette[bytes[0]];
    switch (image.depthCode) {
      case 8:
        return {entry.alpha, entry.color.red, entry.color.green, entry.color.blue};
      case 16:
        return {1, word(0), word(0), word(0)};
      case 32:
        return {bytes[0] / 255.0, bytes[1] / 255.0, bytes[2] / 255.0, bytes[3] / 255.0};
      case 33:
        return {word(0), word(1), word(1), word(1)};
      case 34:
        return {1, rgbe(0), rgbe(1), rgbe(2)};
      case 48:
        return {1, word(0), word(1), word(2)};
      case 49:
        return {1, light(half(0)), light(half(1)), light(half(2))};
      case 64:
        return {word(0), word(1), word(2), word(3)};
      default:
        return {half(3) > 0 ? half(3) : 0, light(half(0)), light(half(1)), light(half(2))};
    }
  }

  ToneCurveRec curve;
  std::vector<AlphaColor> palette;

 private:
  static std::optional<int32_t> Place(int64_t index, int64_t size, MapWrap wrap) {
    const int64_t period = wrap == MapWrap::mirror ? 2 * size : size;
    const int64_t rest = (index % period + period) % period;
    if (wrap == MapWrap::none && (index < 0 || index >= size)) return {};
    if (wrap == MapWrap::clamp) return int32_t(std::clamp<int64_t>(index, 0, size - 1));
    return int32_t(rest < size ? rest : period - 1 - rest);
  }
};

constexpr uint32_t kDepthCodes[] = {8, 16, 32, 33, 34, 48, 49, 64, 65};
constexpr MapWrap kWraps[] = {MapWrap::none, MapWrap::clamp, MapWrap::repeat, MapWrap::mirror};

inline Channels ToChannels(const AlphaColor& c) {
  return {c.alpha, c.color.red, c.color.green, c.color.blue};
}

struct CubeDirection {
  double x, y, z;
};

// From the centre of a cube to a point of a face, whose sides go from -1 to 1.
inline CubeDirection FaceDirection(int32_t face, double a, double b) {
  const CubeDirection directions[] = {{-a, b, -1}, {a, b, 1}, {-1, b, a}, {1, b, -a}, {a, 1, -b}, {a, -1, b}};
  return directions[face];
}

}  // namespace engine
