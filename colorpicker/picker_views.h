#pragma once

#include "colorpicker/picker_dialog.h"

// The icons of all pages. One that is dragged into the dialog opens its page.
class PickerBin : public FWView {
 public:
  static constexpr int32_t kCell = 24;

  PickerBin(FWColorPickerDialog& dialog, int32_t h, int32_t v);
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;

 private:
  FWRect GetCellRect(size_t cell) const;

  FWColorPickerDialog& dialog;
  std::vector<FWColorPicker*> pages;  // that have an icon
  const FWColorPicker* pressedPage = nullptr;
};

// The icon and the name above an open page, by which it is moved.
class ColorPickerHandle : public FWView {
 public:
  static constexpr int32_t kHeight = 24;

  ColorPickerHandle(FWColorPickerDialog& dialog, FWColorPicker& page);
  FWColorPicker& GetPage() const { return page; }
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;

 private:
  FWRect GetIconBox() const;

  FWColorPickerDialog& dialog;
  FWColorPicker& page;
  bool isPressed = false;
};
