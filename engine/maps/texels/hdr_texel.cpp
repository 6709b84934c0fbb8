#include "engine/maps/texels/hdr_texel.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/maps/texels/texel_decoding.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/heaps.h"

namespace engine {

ToneCurveRec* ReadToneCurve() {
  constexpr uint32_t kVersion = 2;
  if (BfioReadLong(control.file) != kVersion) return nullptr;
  ToneCurveRec* curve = EngineNew<ToneCurveRec>();
  if (!curve) return nullptr;
  curve->minimum = BfioReadFloat(control.file);
  curve->minimumOff = BfioReadLong(control.file);
  curve->maximum = std::max(BfioReadFloat(control.file), 0.0001f);
  curve->count = BfioReadLong(control.file);
  curve->enabled = BfioReadByte(control.file);
  curve->knee = BfioReadFloat(control.file);
  curve->top = BfioReadFloat(control.file);
  curve->exponent = BfioReadFloat(control.file);
  return curve;
}

static float ToneOf(float value, const ToneCurveRec& curve) {
  if (value >= curve.knee) return curve.top;
  const float toKnee = 1 - value / curve.knee;
  return (1 - float(std::pow(double{toKnee}, double{curve.exponent}))) * curve.top;
}

bool ApplyToneCurve(const ToneCurveRec* curve, Color3& color) {
  if (!curve || curve->enabled == 0) return false;
  color = {ToneOf(color.red, *curve), ToneOf(color.green, *curve), ToneOf(color.blue, *curve)};
  return true;
}

bool MakeLightCurve(const ToneCurveRec* own, const ToneCurveRec*& curve) {
  curve = nullptr;
  if (!own) return true;
  auto* its = EngineNew<ToneCurveRec>();
  if (!its) return false;
  *its = *own;
  its->enabled = 1;
  its->knee = 1;
  curve = its;
  return true;
}

AlphaColor DecodeHdrTexel(const uint8_t* texel, uint32_t depthCode) {
  uint8_t padded[8] = {};  // as much as decoders read
  std::memcpy(padded, texel, BytesPerPixel(depthCode));
  const auto decode = [&]<uint32_t depth>() { return ToColor(HdrTexels<depth>(nullptr)(padded)); };
  switch (depthCode) {
    case 34:
      return decode.operator()<34>();
    case 49:
      return decode.operator()<49>();
    default:
      return decode.operator()<65>();
  }
}

}  // namespace engine
