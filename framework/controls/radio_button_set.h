#pragma once

#include <span>
#include <vector>

#include "framework/application/views/named_view.h"

// A column of buttons, of which one is selected.
class RadioButtonSet : public FWNamedView<RadioButtonSet> {
 public:
  static constexpr const char* kClassName = "RadioButtonSet";
  static constexpr int32_t kClassIcon = 2010;

  void Init(FWWindow* window, const FWPoint& corner, std::span<const std::string_view> titles);
  void SetBounds(const FWRect& rect) override;  // takes its corner; the size follows from the titles
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  void ResetValue() override { SetButton(0); }
  int32_t ConstrainHandle(int32_t /*code*/) const override { return 9; }
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetButton(int32_t index);  // below 0 for none; without drawing
  int32_t GetButton() const { return selected; }
  int32_t CountButtons() const { return int32_t(buttons.size()); }
  // That control cannot be used while the button is selected. 0 for none, which all are at first.
  void SetLinkedView(int32_t index, int32_t id) { buttons[size_t(index)].linkedView = id; }

  static void GSetButton(FWWindow* window, int32_t id, int32_t index, FWDrawContext* context = nullptr);
  static int32_t GGetButton(FWWindow* window, int32_t id, FWView* view = nullptr);

 private:
  struct Button {
    FWDynamicString title;
    FWRect circle, hitRect;
    FWPoint titleLocation;   // the start of its baseline
    int32_t linkedView = 0;  // an id
  };
  const ImageBuffer* GetPicture(int32_t index) const;

  std::vector<Button> buttons;
  int32_t selected = 0;
  int32_t pressed = -1;
  int32_t reserved = 0;  // layouts have it
  int32_t widestTitle = 0;
};
