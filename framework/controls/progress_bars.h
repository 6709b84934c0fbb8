#pragma once

#include "framework/application/views/named_view.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/objects/list.h"

class StatusBar : public FWNamedView<StatusBar> {
 public:
  static constexpr const char* kClassName = "StatusBar";
  static constexpr int32_t kClassIcon = 2000;

  explicit StatusBar(FWWindow* window, int32_t minimum = 0, int32_t maximum = 0);
  void SetBounds(const FWRect& rect) override;  // 14 pixels high
  void Draw(FWDrawContext& context) override;
  void ResetValue() override { value = 0; }
  int32_t ConstrainHandle(int32_t code) const override;
  FWView* Duplicate(const FWPoint& offset) override;

  virtual void SetValue(int32_t newValue);  // kept between minimum and maximum
  void SetValue(int32_t newValue, int32_t newMaximum);
  int32_t GetValue() const { return value; }
  void SetMinimum(int32_t newMinimum) { minimum = newMinimum; }
  int32_t GetMaximum() const { return maximum; }
  int32_t GetFill() const { return fill; }

 protected:
  void SetMaximum(int32_t newMaximum) { maximum = newMaximum; }

 private:
  bool DrawFill(FWDrawContext& context) const;  // false when it is too short to show

  int32_t minimum, maximum;
  int32_t value = 0;
  int32_t fill = 0;  // pixels
};

// A progress bar in a frame, with a title above, a label below, and its value and their total beside that.
class Process : public StatusBar {
 public:
  Process(FWWindow* window, std::string_view title, int32_t minimum, int32_t maximum, std::string_view label);
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  FWRect GetDrawnRect() const override { return frame; }

  using StatusBar::SetValue;
  void SetValue(int32_t newValue) override;  // draws it
  void Increment() { SetValue(GetValue() + 1); }
  void SetCount(int32_t count);          // the total, which the bar takes with its next value
  void SetTitle(std::string_view text);  // neither is drawn
  void SetLabel(std::string_view text);

  ListNode<Process> node;  // in the window that stacks them

 private:
  struct Text {
    FWShortText<31> text;
    FWRect rect;  // where it was drawn last
  };
  void Place(Text& item, std::string_view text, int32_t left, int32_t baseline);
  void PlaceCentered(Text& item, std::string_view text, int32_t baseline);
  void DrawItem(FWDrawContext& context, const Text& item) const;
  FWTextStyle GetTextStyle() const;

  FWRect frame;
  Text title, label, valueText, countText;
};
