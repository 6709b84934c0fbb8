#include "examples/pictures.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "examples/scene_writer/targa.h"

namespace pictures {

std::string Paint(int width, int height, const std::function<Tint(double x, double y)>& picture) {
  return scene_writer::Targa(width, height, [&](int column, int row) {
    const Tint tint = picture((column + 0.5) / width, (row + 0.5) / height);
    const auto byte = [](double value) { return uint8_t(std::lround(std::clamp(value, 0.0, 1.0) * 255)); };
    return scene_writer::Color{byte(tint.red), byte(tint.green), byte(tint.blue)};
  });
}

static double Random(int x, int y, int octave) {
  uint32_t hash = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(octave) * 2246822519u;
  hash = (hash ^ hash >> 13) * 1274126177u;
  return double((hash ^ hash >> 16) & 0xFFFF) / 0xFFFF;
}

static double SmoothStep(double t) { return t * t * (3 - 2 * t); }

static double Octave(double x, double y, int period, int octave) {
  const int left = int(std::floor(x)), bottom = int(std::floor(y));
  const auto corner = [&](int i, int j) {
    const auto around = [=](int place) { return (place % period + period) % period; };
    return Random(around(left + i), around(bottom + j), octave);
  };
  const double u = SmoothStep(x - left), v = SmoothStep(y - bottom);
  return std::lerp(std::lerp(corner(0, 0), corner(1, 0), u), std::lerp(corner(0, 1), corner(1, 1), u), v);
}

double Clouds(double x, double y, int period, int octaves) {
  double sum = 0, weight = 0, share = 1;
  for (int octave = 0; octave < octaves; ++octave, share /= 2, x *= 2, y *= 2, period *= 2) {
    sum += share * Octave(x, y, period, octave);
    weight += share;
  }
  return sum / weight;
}

}  // namespace pictures
