#include "engine/lighting/indirect_light/face_energies.h"

#include <limits>

#include "engine/maps/texels/texel_reader.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"

namespace engine {

FaceEnergies::~FaceEnergies() {
  for (GrowArray<float>& face : texels) face.Free();
  row.Free();
}

// Each texel with its room as alpha, by which its light is scaled.
void FaceEnergies::ReadRow(const MapImageRec& image, int32_t face, int32_t y, int32_t left, int32_t right) {
  constexpr float kBrightest = 1e20f;  // so that no sum becomes endless
  const Rect& crop = image.cropRect;
  const bool isCube = image.faceCount > 1;
  const float room = directions.RoomInRow(y + 0.5);
  row.count = right - left;
  std::ranges::fill(row, AlphaColor());
  if (room == 0 || !image.pages[face] || !IsReadable(image, TexelUse::overBackground)) return;
  WithTexels(image, face, TexelUse::overBackground, [&](const auto& texels) {
    const auto firstColumn = uint32_t(left + (isCube ? 0 : crop.left));
    const auto imageRow = uint32_t(y + (isCube ? 0 : crop.top));
    for (uint32_t i = 0; i < uint32_t(row.count); ++i) {
      Floats texel = texels.Value(texels.At(firstColumn + i, imageRow));
      texel = Smaller(Larger(texel, Floats{}), FourOf(kBrightest));
      texel[0] = 1;
      row[i] = ToColor(texel * room);
    }
  });
  for (int32_t x = left; x < right; ++x) {
    if (directions.IsBelowHorizon(face, x + 0.5, y + 0.5)) row[x - left] = {};
  }
}

bool FaceEnergies::Measure() {
  const int32_t width = image.cropRect.width, height = image.cropRect.height;
  MapImageRec measured = image;
  ToneCurveRec curve;
  if (image.toneCurve) {
    curve = *image.toneCurve;
    curve.minimumOff = 0;
    measured.toneCurve = &curve;
  }
  if (!row.Reserve(width)) return false;
  for (uint32_t face = 0; face < image.faceCount; ++face) {
    if (!texels[face].Reserve(int64_t{width} * height)) return false;
    float* energy = texels[face].items;
    for (int32_t y = 0; y < height && CheckHostCallback(); ++y) {
      ReadRow(measured, int32_t(face), y, 0, width);
      for (const AlphaColor& texel : row) energies[face] += * energy++ = HighestPart(texel.color);
    }
  }
  return true;
}

// Whole lights first. The rest go where each of them has the most to stand for; faces without any come first
// then, the brightest ahead.
FaceEnergies::Shares FaceEnergies::ShareLightsAmongFaces(int64_t count) const {
  constexpr double kNever = std::numeric_limits<double>::infinity();
  Shares shares = {};
  double all = 0;
  for (const double energy : energies) all += energy;
  if (!(all > 0)) return shares;
  int64_t rest = count;
  for (size_t face = 0; face < shares.size(); ++face) {
    rest -= shares[face] = int64_t(double(count) * energies[face] / all);
  }
  const auto fullness = [&](size_t face) {
    if (!(energies[face] > 0)) return kNever;
    return shares[face] > 0 ? double(shares[face]) / energies[face] : -energies[face];
  };
  for (; rest > 0; --rest) {
    size_t emptiest = 0;
    for (size_t face = 1; face < shares.size(); ++face) {
      if (fullness(face) <= fullness(emptiest)) emptiest = face;
    }
    ++shares[emptiest];
  }
  return shares;
}

bool FaceEnergies::Split(int32_t face, int64_t lights, GrowArray<SplitRegion>& regions) const {
  return SplitIntoRegions(texels[face].items, image.cropRect.width, image.cropRect.height, lights, regions);
}

AlphaColor FaceEnergies::SumOf(int32_t face, const SplitRegion& region) {
  double room = 0, red = 0, green = 0, blue = 0;
  for (int32_t y = region.top; y < region.bottom && CheckHostCallback(); ++y) {
    ReadRow(image, face, y, region.left, region.right);
    for (const auto& [alpha, color] : row) {
      room += alpha, red += color.red, green += color.green, blue += color.blue;
    }
  }
  return {float(room), {float(red), float(green), float(blue)}};
}

}  // namespace engine
