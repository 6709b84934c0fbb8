#include "engine/runtime/noise_texture.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/color_math.h"
#include "engine/runtime/lattice_noise.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"

namespace engine {

static void FixFlags(NoiseTextureRec& texture) {
  const auto set = [&](uint32_t flag, bool on) {
    texture.flags = on ? texture.flags | flag : texture.flags & ~flag;
  };
  set(kNoiseBands, texture.flags & kNoiseBands && texture.amplitude > 0);
  set(kNoiseBlends, texture.blend != 0);
  set(kNoiseAtLight, texture.samplesPerUnit == -1);
  set(kNoiseSegments, texture.samplesPerUnit != 1 && texture.samplesPerUnit != -1);
  set(kNoiseCurveFromBlack, texture.exponent < 0);
  set(kNoiseCurve, std::fabs(texture.exponent) > 0 && std::fabs(texture.exponent) != 1);
}

void FixNoiseTexture(NoiseTextureRec& texture) {
  FixFlags(texture);
  texture.samplesPerUnit = TruncateToInt(std::fabs(double(texture.samplesPerUnit)));
  texture.exponent = std::fabs(texture.exponent);
  const float coverage = LimitFraction(texture.threshold);
  texture.scale = coverage > 0 ? 1 / coverage : 1;
  texture.threshold = 1 - coverage;
  texture.blend = LimitFraction(texture.blend);
  texture.phase *= 6.2831855f;  // 2π
}

static float Noise(const NoiseTextureRec& t, const Point& p) {
  if (!(t.flags & kNoiseBands))
    return Turbulence(p.x, p.y, p.z, t.gain, t.amplitude, t.smoothOctaves, t.octaves);
  return TurbulenceSine(p.x, p.y, p.z, t.gain, float(t.phase + p.y), t.bandAmplitude, t.amplitude,
                        t.smoothOctaves, t.octaves);
}

float NoiseTextureValue(const NoiseTextureRec& texture, const Point& position) {
  const float value = LimitFraction((Noise(texture, position) - texture.threshold) * texture.scale);
  if (value == 0 || value == 1 || !(texture.flags & kNoiseCurve)) return value;
  return texture.flags & kNoiseCurveFromBlack ? std::pow(value, texture.exponent)
                                              : 1 - std::pow(1 - value, texture.exponent);
}

static Point ToTexture(const NoiseTextureRec& texture, Point point) {
  TransformPoint4d(point.x, point.y, point.z, texture.matrix);
  return point;
}

static float Blended(const NoiseTextureRec& texture, float value) {
  return texture.flags & kNoiseBlends ? value + (1 - value) * texture.blend : value;
}

float NoiseTextureAt(const NoiseTextureRec& texture, const Point& point) {
  return Blended(texture, NoiseTextureValue(texture, ToTexture(texture, point)));
}

// The samples are one step apart, and the last one counts as much as the part of a step that is left for it.
// Of a long way only the beginning is looked at.
static float MeanAlong(const NoiseTextureRec& texture, Point point, const Point& step, double steps) {
  const double whole = std::floor(steps), rest = steps - whole;
  const int32_t count = std::min(TruncateToInt(whole), texture.maximumSamples);
  double sum = 0;
  for (int32_t i = 0; i < count; ++i) {
    sum += NoiseTextureValue(texture, point);
    point = {point.x + step.x, point.y + step.y, point.z + step.z};
  }
  return float((sum + rest * NoiseTextureValue(texture, point)) / (count + rest));
}

float NoiseTextureGradient(const NoiseTextureRec& texture, const Point& from, const Point& to) {
  const Point start = ToTexture(texture, from), end = ToTexture(texture, to);
  Point step;
  PointSubtract(step, end, start);
  const double steps = PointLength(step) * texture.samplesPerUnit;
  const bool isOneSample = !(steps > 1) || texture.maximumSamples <= 0;
  if (isOneSample) return Blended(texture, NoiseTextureValue(texture, start));
  PointScale(step, step, 1 / steps);
  return Blended(texture, MeanAlong(texture, start, step, steps));
}

}  // namespace engine
