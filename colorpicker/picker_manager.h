#pragma once

#include <memory>
#include <vector>

#include "colorpicker/picker_page.h"
#include "framework/foundation/objects/weak_reference.h"

class ColorButton;

// The colour of a picker, and the pages that show it. They are made when they are first asked for.
class FWColorPickerManager {
 public:
  const std::vector<std::unique_ptr<FWColorPicker>>& GetPages();
  FWColorPicker* FindPage(int32_t id);

  const FWFloatColor& GetColor() const { return color; }
  void SetColor(const FWFloatColor& newColor);  // on all open pages
  void ColorChanged(const FWColorPicker* sender, const FWFloatColor& newColor, int32_t phase);

  void SetButton(ColorButton& newButton);  // takes its colour, and shows it each change
  bool HasAlpha() const { return hasAlpha; }
  void SetHasAlpha(bool flag) { hasAlpha = flag; }  // before the pages are made

 private:
  WeakReference<ColorButton> button;
  FWFloatColor color;
  std::vector<std::unique_ptr<FWColorPicker>> pages;
  bool hasAlpha = false;
};
