#include "engine/lighting/response_curves.h"

#include <algorithm>

#include "engine/runtime/heaps.h"
#include "engine/scene/light_record.h"
#include "engine/scene/record_codecs.h"

namespace engine {

static LightResponseCurve* firstCurve = nullptr;

void ForgetResponseCurves() { firstCurve = nullptr; }

// The smooth part leaves both points in the direction of the straight one beside it.
static CurveTable TabulateResponse(double x1, double y1, double x2, double y2) {
  const auto hermite = [](double s, double from, double to, double tangentFrom, double tangentTo) {
    const double square = s * s, cube = square * s;
    return from * (2 * cube - 3 * square + 1) + to * (3 * square - 2 * cube) +
           tangentFrom * (cube - 2 * square + s) + tangentTo * (cube - square);
  };
  return TabulateCurve({x1, y1}, {x2, y2}, (x2 - x1) / CurveTable::kSteps, [&](double s) {
    return CurvePoint{hermite(s, x1, x2, x1, 1 - x2), hermite(s, y1, y2, y1, 1 - y2)};
  });
}

// Not a number gives the least one.
static double Clamped(float value, double least, double most) {
  return value > least ? std::min<double>(value, most) : least;
}

LightResponseCurve* ReadResponseCurve(RecordReader& in) {
  constexpr double kLeastWidth = 0.0001;
  float a = 0, b = 0, c = 0, d = 0;
  in.Fields(a, b, c, d);
  const double x1 = Clamped(a, 0.0001, 0.9998), y1 = Clamped(b, 0, 1), y2 = Clamped(d, 0, 1);
  double x2 = Clamped(c, 0.0002, 0.9999);
  if (x2 - x1 < kLeastWidth) x2 = x1 + kLeastWidth;
  for (LightResponseCurve* curve = firstCurve; curve; curve = curve->next) {
    if (curve->x1 == float(x1) && curve->y1 == float(y1) && curve->x2 == float(x2) &&
        curve->y2 == float(y2)) {
      return curve;
    }
  }
  auto* curve = EngineNew<LightResponseCurve>();
  if (!curve) return nullptr;
  *curve = {firstCurve, float(x1), float(y1), float(x2), float(y2), TabulateResponse(x1, y1, x2, y2)};
  return firstCurve = curve;
}

static float Interpolate(float xa, float ya, float xb, float yb, float x) {
  constexpr float kUpright = 1e-8f;
  const float width = xb - xa;
  return width < kUpright ? (ya + yb) / 2 : ya + (yb - ya) * (x - xa) / width;
}

float ResponseCurveValue(const LightResponseCurve& curve, float x) {
  if (x >= 1) return x;
  if (x <= curve.x1) return Interpolate(0, 0, curve.x1, curve.y1, x);
  if (x >= curve.x2) return Interpolate(curve.x2, curve.y2, 1, 1, x);
  return curve.table.At((x - curve.x1) / (curve.x2 - curve.x1) * CurveTable::kSteps);
}

void ApplyResponseCurve(const LightRec& light, Color3& color) {
  if (!light.responseCurve || light.intensity == 0) return;
  const auto value = [&](float channel) {
    return ResponseCurveValue(*light.responseCurve, channel / light.intensity) * light.intensity;
  };
  const Color3 before = color;
  color.red = value(before.red);
  color.green = before.green == before.red ? color.red : value(before.green);
  color.blue = before.blue == before.red ? color.red : value(before.blue);
}

}  // namespace engine
