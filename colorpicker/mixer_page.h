#pragma once

#include "colorpicker/color_slice.h"
#include "colorpicker/picker_page.h"

// A page on which colours are picked with the mouse from what it shows. Alpha stays as it is.
class PickingPage : public FWColorPicker {
 public:
  using FWColorPicker::FWColorPicker;
  void SetColor(const FWFloatColor& newColor) override { color = newColor; }
  void PickRGB(const FWRGBTriple& picked, int32_t phase);

 protected:
  FWFloatColor color;
};

class MixerPicker : public PickingPage {
 public:
  explicit MixerPicker(FWColorPickerManager& manager) : PickingPage(manager, kMixerPage, 903) {}
  FWPoint GetSize() const override { return {90, 130}; }
  const char* GetName() const override { return "Mixer"; }

 protected:
  void BuildViews(int32_t h, int32_t v) override;
};

// A field of all hues and greys.
class ColorMixer : public FWView {
 public:
  explicit ColorMixer(MixerPicker& page) : page(page) {}
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;

 private:
  FWRect GetField() const;  // what is shown and picked

  MixerPicker& page;
  const CHueLightnessGrayPainter painter;
  std::unique_ptr<ColorSlice> slice;
};
