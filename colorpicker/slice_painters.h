#pragma once

#include <memory>

#include "colorpicker/color_conversions.h"

// Gives a picture of colours its pixels, 0xRRGGBB. Places run from 0 to the given last ones.
class CSlicePainter {
 public:
  virtual ~CSlicePainter() = default;
  virtual uint32_t PaintPixel(int32_t x, int32_t y, int32_t maxX, int32_t maxY) const = 0;
};

// Shows what becomes of a colour when one of its channels changes.
class CRGBSlicePainter : public CSlicePainter {
 public:
  virtual void SetColor(const FWColor& newColor) { color = newColor; }
  const FWColor& GetChannels() const { return color; }

 private:
  FWColor color;
};

// The same with the channels of another model, which can be set as they are.
template <class Channels, Channels (*kFromRGB)(const FWRGBTriple&), FWRGBTriple (*kToRGB)(const Channels&)>
class CModelSlicePainter : public CRGBSlicePainter {
 public:
  void SetColor(const FWColor& newColor) override {
    CRGBSlicePainter::SetColor(newColor);
    channels = kFromRGB({newColor.red, newColor.green, newColor.blue});
  }
  const Channels& GetChannels() const { return channels; }

 protected:
  void SetChannels(const Channels& newChannels) {
    const FWRGBTriple rgb = kToRGB(newChannels);
    CRGBSlicePainter::SetColor(FWColor(0, rgb.red, rgb.green, rgb.blue));
    channels = newChannels;
  }

 private:
  Channels channels;
};

class CHSVSlicePainter : public CModelSlicePainter<HSV8, RGBToHSV8, HSVToRGB8> {
 public:
  void SetHSV(const HSV8& newChannels) { SetChannels(newChannels); }
};

class CCMYKSlicePainter : public CModelSlicePainter<CMYK8, RGBToCMYK8, CMYKToRGB8> {
 public:
  void SetCMYK(const CMYK8& newChannels) { SetChannels(newChannels); }
};

class CHWBSlicePainter : public CModelSlicePainter<HWB8, RGBToHWB8, HWBToRGB8> {
 public:
  void SetHWB(const HWB8& newChannels) { SetChannels(newChannels); }
};

// The hue runs across, the lightness down; greys are at the bottom.
class CHueLightnessGrayPainter : public CSlicePainter {
 public:
  uint32_t PaintPixel(int32_t x, int32_t y, int32_t maxX, int32_t maxY) const override;
};

// The channel that a row of colours runs through.
enum class ColorChannel : int32_t {
  alpha,
  red,
  green,
  blue,
  hue,
  saturation,
  value,
  cyan,
  magenta,
  yellow,
  black,
  whiteness,
  blackness,
};
std::unique_ptr<CRGBSlicePainter> MakeRowPainter(ColorChannel channel);  // null for an unknown one
