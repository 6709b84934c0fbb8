#pragma once

#include "framework/application/windows/drag_and_drop.h"
#include "framework/controls/push_button.h"

// Shows a colour. A click lets the person pick another one, and it can be dragged from one button to the
// next.
class ColorButton : public FWNamedView<ColorButton, PushButton>, public FWDragReceiver {
 public:
  static constexpr const char* kClassName = "ColorButton";
  static constexpr int32_t kClassIcon = 2003;

  void Init(FWWindow* window, const FWRect& rect, const FWColor& newColor);
  void SetBounds(const FWRect& rect) override;
  void VisibilityChanged() override;
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  void ResetValue() override { color = FWGetInterfaceColor(kFWFace); }
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void DragEnter(const FWPoint& point, const FWDragScrapList& scraps) override;
  void DragLeave(const FWPoint& point, const FWDragScrapList& scraps) override;
  void Drop(const FWDragScrapList& scraps) override;

  void SetColor(const FWColor& newColor) { color = newColor; }  // without drawing
  const FWColor& GetColor() const { return color; }
  bool HasAlpha() const { return hasAlpha; }
  void SetHasAlpha(bool flag) { hasAlpha = flag; }  // whether the picker offers it
  void SetPickerTitle(std::string_view text) { pickerTitle = text; }
  void PickColor();  // shows the picker, and each colour that is tried there

  static void GSetColor(FWWindow* window, int32_t id, const FWColor& color, FWDrawContext* context = nullptr);
  static FWColor GGetColor(FWWindow* window, int32_t id, FWView* view = nullptr);

 private:
  void DrawTitle(FWDrawContext& context) const;
  void DrawDropHighlight();
  bool DragColor(const FWEvent& event);  // false when that was given up

  static const ColorButton* dragSource;  // from which a colour is being dragged
  FWColor color;
  bool hasAlpha = true;
  FWDynamicString pickerTitle;
};
