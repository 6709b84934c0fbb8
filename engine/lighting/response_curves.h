#pragma once

#include "engine/lighting/curve_table.h"
#include "engine/runtime/math_types.h"

// Curves that reshape how strong a light is where it falls: straight from (0, 0) to one point, smooth from
// there to a second one, and straight on to (1, 1). Beyond that everything stays as it is.
namespace engine {

class RecordReader;
struct LightRec;

struct LightResponseCurve {
  LightResponseCurve* next = nullptr;  // of the frame's
  float x1 = 0, y1 = 0, x2 = 1, y2 = 1;
  CurveTable table;  // from the first point to the second
};

// Lights with the same curve share it. Null without memory.
LightResponseCurve* ReadResponseCurve(RecordReader& in);
void ForgetResponseCurves();  // of the frame before

float ResponseCurveValue(const LightResponseCurve& curve, float x);

// For lights without a curve it changes nothing.
void ApplyResponseCurve(const LightRec& light, Color3& color);

}  // namespace engine
