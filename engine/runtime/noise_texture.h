#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// Noise as a texture of space, which breaks up the light of visible volumes.
namespace engine {

enum NoiseTextureFlag : uint32_t {
  kNoiseBands = 1u << 31,           // folded by a sine
  kNoiseSegments = 1u << 29,        // a ray takes the mean along its way, instead of one value
  kNoiseBlends = 1u << 28,          // towards 1
  kNoiseCurve = 1u << 27,           // bent by a power
  kNoiseCurveFromBlack = 1u << 26,  // the power applies to the value, or else to what is missing to 1
  kNoiseAtLight = 1u << 25,         // the one value of a ray is taken as deep as the light is
};

// FixNoiseTexture turns the values as they are read into those that the functions below need.
struct NoiseTextureRec {
  Matrix4d matrix;      // to the texture's space
  float gain = 0;       // from one octave to the next
  float threshold = 0;  // read: the share of space that is covered; fixed: noise below it counts as 0
  float scale = 1;      // fixed: brings the rest of the noise back to the range up to 1
  float exponent = 1;   // read: below 0 for kNoiseCurveFromBlack
  float blend = 0;
  float bandAmplitude = 0;
  float amplitude = 0;  // of bands the frequency
  float phase = 0;      // read: turns; fixed: radians
  uint32_t flags = 0;
  int32_t samplesPerUnit = 1;  // read: -1 for kNoiseAtLight
  int32_t maximumSamples = 0;
  int32_t smoothOctaves = 0;
  int32_t octaves = 0;  // the smooth ones included
};

void FixNoiseTexture(NoiseTextureRec& texture);

// From 0 to 1.
float NoiseTextureValue(const NoiseTextureRec& texture, const Point& position);  // in the texture's space
float NoiseTextureAt(const NoiseTextureRec& texture, const Point& point);
float NoiseTextureGradient(const NoiseTextureRec& texture, const Point& from, const Point& to);  // the mean

}  // namespace engine
