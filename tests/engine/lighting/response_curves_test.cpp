#include "engine/lighting/response_curves.h"

#include <cmath>

#include "engine/scene/light_record.h"
#include "engine/scene/record_codecs.h"
#include "tests/engine/frame/frame_fixture.h"

using namespace engine;
using test_support::StoredBytes;

namespace {

class ResponseCurves : public FrameTest {
 protected:
  ResponseCurves() { ForgetResponseCurves(); }
  ~ResponseCurves() override { ForgetResponseCurves(); }

  const LightResponseCurve& Read(float x1, float y1, float x2, float y2) {
    StoredBytes stored;
    Open(stored.Put(x1, y1, x2, y2));
    RecordReader in(control.file, 16);
    return *ReadResponseCurve(in);
  }
};

// Where the smooth part first reaches x, found in tiny steps along its Bezier polygon.
double SmoothPart(double x1, double y1, double x2, double y2, double x) {
  const auto at = [](double s, double from, double to, double slopeFrom, double slopeTo) {
    const double r = 1 - s, b = from + slopeFrom / 3, c = to - slopeTo / 3;
    return r * r * r * from + 3 * r * r * s * b + 3 * r * s * s * c + s * s * s * to;
  };
  double s = 0;
  while (s < 1 && at(s, x1, x2, x1, 1 - x2) < x) s += 1e-5;
  return at(s, y1, y2, y1, 1 - y2);
}

}  // namespace

TEST_F(ResponseCurves, GoStraightThenSmoothThenStraight) {
  constexpr float kCurves[][4] = {
      {0.3f, 0.1f, 0.6f, 0.8f}, {0.25f, 0.25f, 0.75f, 0.75f}, {0.1f, 0.6f, 0.9f, 0.7f}, {0.4f, 0, 0.5f, 1}};
  for (const auto& [x1, y1, x2, y2] : kCurves) {
    const LightResponseCurve& curve = Read(x1, y1, x2, y2);
    for (float x = 0; x < 1; x += 0.0123f) {
      const double expected = x <= x1   ? x / x1 * y1
                              : x >= x2 ? 1 - (1 - x) / (1 - x2) * (1 - y2)
                                        : SmoothPart(x1, y1, x2, y2, x);
      EXPECT_NEAR(ResponseCurveValue(curve, x), expected, 0.01) << x1 << ": " << x;
    }
    for (const float beyond : {1.0f, 7.5f}) EXPECT_EQ(ResponseCurveValue(curve, beyond), beyond);
  }
}

TEST_F(ResponseCurves, KeepTheirPointsApart) {
  const LightResponseCurve& least = Read(0, 0, 0, 0);
  EXPECT_FLOAT_EQ(least.x1, 0.0001f);
  EXPECT_FLOAT_EQ(least.x2, 0.0002f);
  const LightResponseCurve& crossed = Read(0.5f, 2, 0.2f, -1);
  EXPECT_FLOAT_EQ(crossed.x2, 0.5001f);
  EXPECT_EQ(crossed.y1, 1);
  EXPECT_EQ(crossed.y2, 0);
  for (const LightResponseCurve* curve : {&least, &crossed, &Read(NAN, NAN, NAN, NAN)}) {
    for (float x = 0; x <= 1; x += 0.01f) EXPECT_TRUE(std::isfinite(ResponseCurveValue(*curve, x)));
  }
  EXPECT_EQ(&Read(0.5f, 2, 0.2f, -1), &crossed);  // lights share it
}

TEST_F(ResponseCurves, HoldForAllStrengthsOfALight) {
  LightRec light;
  light.responseCurve = const_cast<LightResponseCurve*>(&Read(0.8f, 0.4f, 0.9f, 0.9f));
  for (const float intensity : {0.0f, 1.0f, 4.0f, -2.0f}) {
    light.intensity = intensity;
    Color3 color{0.5f * intensity, 0.2f * intensity, 1.5f * intensity};
    ApplyResponseCurve(light, color);
    EXPECT_FLOAT_EQ(color.red, 0.25f * intensity);
    EXPECT_FLOAT_EQ(color.green, 0.1f * intensity);
    EXPECT_FLOAT_EQ(color.blue, 1.5f * intensity);
  }
}
