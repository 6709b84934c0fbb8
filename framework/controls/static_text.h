#pragma once

#include "framework/application/views/named_view.h"

// A label, or a block of text.
class StaticText : public FWNamedView<StaticText> {
 public:
  static constexpr const char* kClassName = "StaticText";
  static constexpr int32_t kClassIcon = 2012;
  enum Style : int32_t { kLabel, kBoldBlock, kBlock };  // a label is as large as its text; blocks break lines

  void Init(FWWindow* window, const FWRect& rect, std::string_view newText, int32_t newStyle);
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& /*event*/) override { return NotifyControlHit(this); }
  int32_t ConstrainHandle(int32_t /*code*/) const override { return 9; }
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetText(std::string_view newText);  // the old one goes at once
  const FWString& GetText() const { return text; }
  void SetDialogFont(bool flag) { hasDialogFont = flag; }  // an international one, where texts need it
  void SetBreaksWords(bool flag) { breaksWords = flag; }   // of a block, where they are too long for it

  static void GSetString(FWWindow* window, int32_t id, std::string_view text,
                         FWDrawContext* context = nullptr);
  static void GSetLong(FWWindow* window, int32_t id, int32_t number, FWDrawContext* context = nullptr);

 private:
  int32_t style = kLabel;
  FWDynamicString text;
  FWPoint textLocation;  // the start of a label's baseline
  bool hasDialogFont = false, breaksWords = false;
};
