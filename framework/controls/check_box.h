#pragma once

#include <array>

#include "framework/application/views/named_view.h"

// Is on or off, and lets other controls be used only while it is.
class CheckBox : public FWNamedView<CheckBox> {
 public:
  static constexpr const char* kClassName = "CheckBox";
  static constexpr int32_t kClassIcon = 2000;
  static constexpr int32_t kMostLinks = 6;

  void Init(FWWindow* window, const FWPoint& corner, const char* newTitle);
  void SetBounds(const FWRect& rect) override;  // takes its corner; the size follows from the title
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  void ResetValue() override { SetState(false); }
  int32_t ConstrainHandle(int32_t /*code*/) const override { return 9; }
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  const FWString& GetTitle() const { return title; }
  void SetTitle(std::string_view text);  // this and the next one do not draw it
  void SetState(bool flag);
  bool GetState() const { return state; }
  void SetLinkedView(int32_t index, int32_t id) { linkedViews[size_t(index)] = id; }  // 0 for none
  void SetInvertsLinks(bool flag) { invertsLinks = flag; }  // they are used while it is off
  void SetWhiteTitle(bool flag) { hasWhiteTitle = flag; }

  static void GSetState(FWWindow* window, int32_t id, bool state, FWDrawContext* context = nullptr);
  static bool GGetState(FWWindow* window, int32_t id, FWView* view = nullptr);

 private:
  void DrawBox(FWDrawContext& context) const;

  FWDynamicString title;
  std::array<int32_t, kMostLinks> linkedViews{};  // ids
  bool invertsLinks = false;
  bool state = true;
  bool hasWhiteTitle = false;
};
