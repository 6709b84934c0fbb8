#pragma once

#include <cstdint>

#include "framework/foundation/pictures/colors.h"

// Between red, green and blue and other models of colours.

// ---- Channels from 0 to 1, hues from 0 to 360 degrees ----

void RGBToHSV(float r, float g, float b, float& h, float& s, float& v);
void HSVToRGB(float h, float s, float v, float& r, float& g, float& b);  // nothing for a negative hue
void RGBToCMYK(float r, float g, float b, float& c, float& m, float& y, float& k);
void CMYKToRGB(float c, float m, float y, float k, float& r, float& g, float& b);

// ---- Bytes; a hue runs once around from 0 to 255, which is 0 again. In whole numbers only ----

struct HSV8 {
  uint8_t h = 0, s = 0, v = 0;
  bool operator==(const HSV8&) const = default;
};
struct HWB8 {  // hue, whiteness, blackness
  uint8_t h = 0, w = 0, b = 0;
  bool operator==(const HWB8&) const = default;
};
struct CMYK8 {
  uint8_t c = 0, m = 0, y = 0, k = 0;
  bool operator==(const CMYK8&) const = default;
};

HSV8 RGBToHSV8(const FWRGBTriple& color);
uint8_t RGBToHue8(const FWRGBTriple& color);
FWRGBTriple HSVToRGB8(const HSV8& color);
inline FWRGBTriple HueValueToRGB8(uint8_t h, uint8_t v) { return HSVToRGB8({h, 255, v}); }
inline FWRGBTriple HueToRGB8(uint8_t h) { return HueValueToRGB8(h, 255); }
HWB8 RGBToHWB8(const FWRGBTriple& color);
FWRGBTriple HWBToRGB8(const HWB8& color);
CMYK8 RGBToCMYK8(const FWRGBTriple& color);
FWRGBTriple CMYKToRGB8(const CMYK8& color);
FWRGBTriple HLSToRGB8(uint8_t h, uint8_t l, uint8_t s);
inline FWRGBTriple HueLightnessToRGB8(uint8_t h, uint8_t l) { return HLSToRGB8(h, l, 255); }
uint8_t Luminance8(const FWRGBTriple& color);

// ---- Between the two; back to bytes, there is FWColor's constructor ----

FWFloatColor FWLimitedColor(const FWFloatColor& color);  // to 0 and 1; what is no number counts as 0
inline FWFloatColor FWFloatsFromColor(const FWColor& color) {
  return {float(color.alpha) / 255, float(color.red) / 255, float(color.green) / 255,
          float(color.blue) / 255};
}
