#include "colorpicker/slice_painters.h"

#include <bit>

static uint32_t ToPixel(const FWColor& color) { return std::bit_cast<uint32_t>(color); }
static uint32_t ToPixel(const FWRGBTriple& color) {
  return ToPixel(FWColor(0, color.red, color.green, color.blue));
}
static uint32_t ToPixel(uint8_t grey) { return ToPixel(FWRGBTriple{grey, grey, grey}); }

// From 0 to 255 along the way; a way of one pixel has only its beginning.
static uint8_t ToByte(int32_t place, int32_t last) { return last > 0 ? uint8_t(place * 255 / last) : 0; }

// ---- Rows: what a colour becomes with a byte in place of one of its channels ----

template <class Model, auto kReplace>
class RowPainter : public Model {
 public:
  uint32_t PaintPixel(int32_t x, int32_t /*y*/, int32_t maxX, int32_t /*maxY*/) const override {
    return ToPixel(kReplace(this->GetChannels(), ToByte(x, maxX)));
  }
};

using RGB = CRGBSlicePainter;
using HSV = CHSVSlicePainter;
using CMYK = CCMYKSlicePainter;
using HWB = CHWBSlicePainter;
using CGrayRowPainter = RowPainter<RGB, [](const FWColor&, uint8_t p) { return p; }>;
using CRedRowPainter =
    RowPainter<RGB, [](const FWColor& c, uint8_t p) { return FWColor(c.alpha, p, c.green, c.blue); }>;
using CGreenRowPainter =
    RowPainter<RGB, [](const FWColor& c, uint8_t p) { return FWColor(c.alpha, c.red, p, c.blue); }>;
using CBlueRowPainter =
    RowPainter<RGB, [](const FWColor& c, uint8_t p) { return FWColor(c.alpha, c.red, c.green, p); }>;
using CHueRowPainter = RowPainter<HSV, [](const HSV8&, uint8_t p) { return HueToRGB8(p); }>;
using CSaturationRowPainter = RowPainter<HSV, [](const HSV8& c, uint8_t p) {
  return HSVToRGB8({c.h, p, c.v});
}>;
using CValueRowPainter = RowPainter<HSV, [](const HSV8& c, uint8_t p) { return HSVToRGB8({c.h, c.s, p}); }>;
using CCyanRowPainter = RowPainter<CMYK, [](const CMYK8& c, uint8_t p) {
  return CMYKToRGB8({p, c.m, c.y, c.k});
}>;
using CMagentaRowPainter = RowPainter<CMYK, [](const CMYK8& c, uint8_t p) {
  return CMYKToRGB8({c.c, p, c.y, c.k});
}>;
using CYellowRowPainter = RowPainter<CMYK, [](const CMYK8& c, uint8_t p) {
  return CMYKToRGB8({c.c, c.m, p, c.k});
}>;
using CBlackRowPainter = RowPainter<CMYK, [](const CMYK8& c, uint8_t p) {
  return CMYKToRGB8({c.c, c.m, c.y, p});
}>;
using CWhitenessRowPainter = RowPainter<HWB, [](const HWB8& c, uint8_t p) {
  return HWBToRGB8({c.h, p, c.b});
}>;
using CBlacknessRowPainter = RowPainter<HWB, [](const HWB8& c, uint8_t p) {
  return HWBToRGB8({c.h, c.w, p});
}>;

std::unique_ptr<CRGBSlicePainter> MakeRowPainter(ColorChannel channel) {
  switch (channel) {
    case ColorChannel::alpha:
      return std::make_unique<CGrayRowPainter>();
    case ColorChannel::red:
      return std::make_unique<CRedRowPainter>();
    case ColorChannel::green:
      return std::make_unique<CGreenRowPainter>();
    case ColorChannel::blue:
      return std::make_unique<CBlueRowPainter>();
    case ColorChannel::hue:
      return std::make_unique<CHueRowPainter>();
    case ColorChannel::saturation:
      return std::make_unique<CSaturationRowPainter>();
    case ColorChannel::value:
      return std::make_unique<CValueRowPainter>();
    case ColorChannel::cyan:
      return std::make_unique<CCyanRowPainter>();
    case ColorChannel::magenta:
      return std::make_unique<CMagentaRowPainter>();
    case ColorChannel::yellow:
      return std::make_unique<CYellowRowPainter>();
    case ColorChannel::black:
      return std::make_unique<CBlackRowPainter>();
    case ColorChannel::whiteness:
      return std::make_unique<CWhitenessRowPainter>();
    case ColorChannel::blackness:
      return std::make_unique<CBlacknessRowPainter>();
  }
  return nullptr;
}

// ---- A field ----

uint32_t CHueLightnessGrayPainter::PaintPixel(int32_t x, int32_t y, int32_t maxX, int32_t maxY) const {
  const int32_t lastColored = maxY * 7 / 8;
  const uint8_t across = ToByte(x, maxX);
  if (y > lastColored) return ToPixel(across);
  return ToPixel(HueLightnessToRGB8(across, ToByte(lastColored - y, lastColored)));
}
