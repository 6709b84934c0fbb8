#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

// How an image with light beyond white is brought into the scene.
struct ToneCurveRec {
  uint32_t version = 2;
  float minimum = 0;  // texels are held between the two
  uint32_t minimumOff = 0;
  float maximum = 0.0001f;
  uint32_t count = 0;
  uint32_t enabled = 0;  // the curve itself, which runs from 0 to `top` at `knee`
  float knee = 1, top = 1, exponent = 1;
};

ToneCurveRec* ReadToneCurve();  // from the control file; null when it can't be kept
bool ApplyToneCurve(const ToneCurveRec* curve, Color3& color);

// For light that comes from a picture: the curve is always on then, and bends light up to 1. The picture
// itself keeps its own. False without memory; a picture without a curve gives a light without one.
bool MakeLightCurve(const ToneCurveRec* own, const ToneCurveRec*& curve);

// A texel of the depths 34, 49 or 65 as it is stored, without limits.
AlphaColor DecodeHdrTexel(const uint8_t* texel, uint32_t depthCode);

}  // namespace engine
