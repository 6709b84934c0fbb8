#include "colorpicker/before_after_page.h"

#include "colorpicker/color_conversions.h"
#include "framework/controls/control_access.h"

class BeforeAfterPicker::ColorSquare : public FWView {
 public:
  ColorSquare(BeforeAfterPicker& page, bool isPicked) : page(page), isPicked(isPicked) {}

  void SetColor(const FWColor& newColor) {
    color = newColor;
    FWRedraw(*this);
  }

  void Draw(FWDrawContext& context) override {
    context.DrawSunkenBevel(GetBounds());
    FWRect inside = GetBounds();
    inside.Expand(-2);
    context.FillRectWithColor(inside, color);
  }

  bool DoMouseDown(FWEvent& /*event*/) override {
    if (isPicked) page.BringBack(color);
    return true;
  }

 private:
  BeforeAfterPicker& page;
  const bool isPicked;
  FWColor color;
};

void BeforeAfterPicker::BuildViews(int32_t h, int32_t v) {
  constexpr int32_t kSide = 24;
  const auto add = [&](int32_t left, bool isPicked) {
    auto* const square = new ColorSquare(*this, isPicked);
    square->SetWindow(GetWindow());
    square->SetBounds(FWRect(left, v, left + kSide, v + kSide));
    AddView(square);
    return square;
  };
  after = add(h, false);
  before = add(h + kSide, true);
}

void BeforeAfterPicker::Detach() {
  FWColorPicker::Detach();
  after = before = nullptr;
}

void BeforeAfterPicker::SetColor(const FWFloatColor& color) {
  if (before) before->SetColor(FWColor(color));
  ColorChanged(color);
}

void BeforeAfterPicker::ColorChanged(const FWFloatColor& color) {
  if (after) after->SetColor(FWColor(color));
}

void BeforeAfterPicker::BringBack(const FWColor& color) {
  const FWFloatColor floats = FWFloatsFromColor(color);
  ColorChanged(floats);
  NotifyChange(floats, 2);
}
