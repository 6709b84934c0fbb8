#include "colorpicker/color_conversions.h"

#include <algorithm>
#include <array>
#include <cmath>

// Six sectors make the circle of hues. In each, one channel is the highest, one the lowest, and the third on
// its way between them.
template <class Channel>
static std::array<Channel, 3> SpreadOverSector(int32_t sector, Channel high, Channel middle, Channel low) {
  const Channel reds[] = {high, middle, low, low, middle, high};
  return {reds[sector], reds[(sector + 4) % 6], reds[(sector + 2) % 6]};
}

// ---- Floats ----

static bool IsZero(float value) { return std::abs(value) < 1e-7f; }

void RGBToHSV(float r, float g, float b, float& h, float& s, float& v) {
  const float delta = std::max({r, g, b}) - std::min({r, g, b});
  h = s = 0;
  v = std::max({r, g, b});
  if (IsZero(v)) return;
  s = delta / v;
  if (IsZero(s)) return;
  if (r == v) {
    h = (g - b) / delta;
  } else if (g == v) {
    h = (b - r) / delta + 2;
  } else {
    h = (r - g) / delta + 4;
  }
  h *= 60;
  if (h < 0) h += 360;
}

void HSVToRGB(float h, float s, float v, float& r, float& g, float& b) {
  if (IsZero(s)) {
    r = g = b = v;
    return;
  }
  if (h > 360) h = std::fmod(h, 360.0f);
  if (IsZero(h - 360)) h = 0;
  const float sector = std::floor(h / 60);
  if (!(sector >= 0 && sector < 6)) return;
  const float fraction = h / 60 - sector;
  const bool rises = int32_t(sector) % 2 == 0;
  const float middle = v * (1 - s * (rises ? 1 - fraction : fraction));
  const auto color = SpreadOverSector(int32_t(sector), v, middle, v * (1 - s));
  r = color[0];
  g = color[1];
  b = color[2];
}

void RGBToCMYK(float r, float g, float b, float& c, float& m, float& y, float& k) {
  k = 1 - std::max({r, g, b});
  const float rest = 1 - k;
  const auto share = [&](float channel) { return IsZero(rest) ? 0 : (1 - channel - k) / rest; };
  c = share(r);
  m = share(g);
  y = share(b);
}

void CMYKToRGB(float c, float m, float y, float k, float& r, float& g, float& b) {
  const auto channel = [k](float ink) { return 1 - std::min(1.0f, k + (1 - k) * ink); };
  r = channel(c);
  g = channel(m);
  b = channel(y);
}

FWFloatColor FWLimitedColor(const FWFloatColor& color) {
  const auto limited = [](float channel) {
    return std::isfinite(channel) ? std::clamp(channel, 0.0f, 1.0f) : 0;
  };
  return {limited(color.alpha), limited(color.red), limited(color.green), limited(color.blue)};
}

// ---- Bytes ----

static uint8_t Highest(const FWRGBTriple& color) { return std::max({color.red, color.green, color.blue}); }
static uint8_t Lowest(const FWRGBTriple& color) { return std::min({color.red, color.green, color.blue}); }

static FWRGBTriple MakeTriple(const std::array<int32_t, 3>& channels) {
  return {uint8_t(channels[0]), uint8_t(channels[1]), uint8_t(channels[2])};
}

struct HuePlace {
  int32_t sector;
  int32_t rise;  // of the channel between the highest and the lowest, from 0 to 255
};
static HuePlace FindHue(uint8_t hue) {
  const int32_t place = hue == 255 ? 0 : hue * 6;
  const int32_t sector = place / 255, fraction = place % 255;
  return {sector, sector % 2 == 0 ? fraction : 255 - fraction};
}

uint8_t RGBToHue8(const FWRGBTriple& color) {
  const int32_t r = color.red, g = color.green, b = color.blue, high = Highest(color);
  const int32_t circle = 6 * (high - Lowest(color));
  if (circle == 0) return 0;
  if (r == high) return uint8_t((g - b) * 255 / circle);  // below 0 it comes around
  if (g == high) return uint8_t((b - r) * 255 / circle + 85);
  return uint8_t((r - g) * 255 / circle + 170);
}

HSV8 RGBToHSV8(const FWRGBTriple& color) {
  const int32_t v = Highest(color);
  if (v == 0) return {};
  return {RGBToHue8(color), uint8_t((v - Lowest(color)) * 255 / v), uint8_t(v)};
}

FWRGBTriple HSVToRGB8(const HSV8& color) {
  const int32_t s = color.s, v = color.v;
  const auto [sector, rise] = FindHue(color.h);
  const int32_t middle = (255 * 255 - (255 - rise) * s) * v / (255 * 255);
  return MakeTriple(SpreadOverSector(sector, v, middle, (255 - s) * v / 255));
}

HWB8 RGBToHWB8(const FWRGBTriple& color) {
  return {RGBToHue8(color), Lowest(color), uint8_t(255 - Highest(color))};
}

FWRGBTriple HWBToRGB8(const HWB8& color) {
  const int32_t v = 255 - color.b, w = color.w;
  if (v < w) return MakeTriple({v, v, v});
  const auto [sector, rise] = FindHue(color.h);
  return MakeTriple(SpreadOverSector(sector, v, w + (v - w) * rise / 255, w));
}

CMYK8 RGBToCMYK8(const FWRGBTriple& color) {
  const int32_t rest = Highest(color);
  if (rest == 0) return {0, 0, 0, 255};
  const auto share = [rest](uint8_t channel) { return uint8_t((rest - channel) * 255 / rest); };
  return {share(color.red), share(color.green), share(color.blue), uint8_t(255 - rest)};
}

FWRGBTriple CMYKToRGB8(const CMYK8& color) {
  const auto channel = [k = color.k](uint8_t ink) { return uint8_t(255 - (ink * (255 - k) / 255 + k)); };
  return {channel(color.c), channel(color.m), channel(color.y)};
}

FWRGBTriple HLSToRGB8(uint8_t h, uint8_t l, uint8_t s) {
  if (s == 0) return {l, l, l};
  const int32_t high = l <= 127 ? l * (255 + s) : (255 - s) * l + 255 * s;  // both times 255
  const int32_t low = 510 * l - high;
  const auto channel = [&](int32_t place) {
    place = (place + 1530) % 1530;
    const int32_t part = std::clamp(std::min(place, 1020 - place), 0, 255);
    return uint8_t((low + (high - low) * part / 255) / 255);
  };
  return {channel(h * 6 + 510), channel(h * 6), channel(h * 6 - 510)};
}

uint8_t Luminance8(const FWRGBTriple& color) {
  return uint8_t((77 * color.red + 150 * color.green + 29 * color.blue) >> 8);
}
