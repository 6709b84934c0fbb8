#pragma once

#include <memory>

#include "colorpicker/color_slice.h"
#include "framework/application/views/named_view.h"
#include "framework/controls/slider.h"

// Changes one channel of a colour, and shows what becomes of it.
class ColorSlider : public FWNamedView<ColorSlider, Slider> {
 public:
  static constexpr const char* kClassName = "ColorSlider";
  static constexpr int32_t kClassIcon = 2004;

  void Init(FWWindow* window, const FWRect& rect, ColorChannel newType);
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetType(ColorChannel newType);  // takes a usual colour for it too
  void SetBaseColor(const FWColor& color);
  CRGBSlicePainter* GetPainter() { return painter.get(); }  // RedrawRamp() shows what was set there
  void RedrawRamp();

  static void GSetValue(FWWindow* window, int32_t id, float value, FWDrawContext* context = nullptr);
  static float GGetValue(FWWindow* window, int32_t id, FWView* view = nullptr);

 protected:
  bool HitThumb(const FWPoint& point) const override;
  float ValueFromPoint(const FWPoint& point) const override;

 private:
  int32_t GetThumbOffset() const;
  void DrawThumb(FWDrawContext& context) const;

  ColorChannel type = ColorChannel::alpha;
  FWColor baseColor = kFWWhite;
  std::unique_ptr<CRGBSlicePainter> painter;
  std::unique_ptr<HorizontalColorSlice> slice;
};
