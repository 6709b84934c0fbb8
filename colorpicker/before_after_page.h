#pragma once

#include "colorpicker/picker_page.h"

// Two squares: the colour as it is now, and the one of the beginning, which a click brings back.
class BeforeAfterPicker : public FWColorPicker {
 public:
  class ColorSquare;

  explicit BeforeAfterPicker(FWColorPickerManager& manager) : FWColorPicker(manager, kBeforeAfterPage, 0) {}
  void SetColor(const FWFloatColor& color) override;
  void ColorChanged(const FWFloatColor& color) override;
  FWPoint GetSize() const override { return {24, 48}; }
  void Detach() override;

 protected:
  void BuildViews(int32_t h, int32_t v) override;

 private:
  void BringBack(const FWColor& color);

  ColorSquare* after = nullptr;
  ColorSquare* before = nullptr;
};
