#pragma once

#include <memory>

#include "framework/application/events/idle.h"
#include "framework/application/views/named_view.h"
#include "framework/controls/edit_text_engine.h"
#include "framework/controls/edit_text_filter.h"

class RELexer;

// A field for one line of text, with a label to its left.
class EditText : public FWNamedView<EditText>, public FWIdleProcess {
 public:
  static constexpr const char* kClassName = "EditText";
  static constexpr int32_t kClassIcon = 2006;

  ~EditText() override;
  void Init(FWWindow* window, const FWRect& rect, const char* newTitle = nullptr);
  void SetBounds(const FWRect& rect) override;  // as high as its line
  void Draw(FWDrawContext& context) override;
  void DrawText(FWDrawContext& context);  // the text alone, in its field
  void DoIdle() override;                 // blinks
  FWView* Duplicate(const FWPoint& offset) override;
  int32_t ConstrainHandle(int32_t code) const override;

  void SetTitle(std::string_view text);
  const FWString& GetTitle() const { return title; }
  void SetText(std::string_view text) { engine.SetText(text); }  // without drawing
  void GetText(FWString* out) const { *out = engine.GetText().View(); }
  int32_t GetTextLength() const { return engine.GetLength(); }
  void GetSelection(int32_t* start, int32_t* end) const;
  void SetSelection(int32_t start, int32_t end);
  void SelectAll() { SetSelection(0, GetTextLength()); }
  void SetLong(int32_t value);
  int32_t GetLong() const { return engine.GetText().GetLong(); }
  void SetFloat(double value);
  float GetFloat() const { return engine.GetText().GetFloat(); }
  static void SetDecimals(int16_t count);  // for SetFloat() everywhere

  // A pattern is asked in place of a filter; see string_patterns.h.
  void SetFilter(std::unique_ptr<EditTextFilter> newFilter) { filter = std::move(newFilter); }
  void SetPatternFilter(bool isOn, int32_t kind, bool allowsExpression);
  void SetPattern(RELexer* lexer);  // one of the caller's, which outlives the field; null for none

  bool SetInternational(bool flag);
  bool IsInternational() const { return isInternational; }
  void SetEditable(bool flag) { isEditable = flag; }
  bool IsEditable() const { return isEditable; }
  void SetUndoKey(bool flag) { hasUndoKey = flag; }
  void SetMarksTyping(bool flag) { marksTyping = flag; }  // the window tells when typing pauses

  bool DoMouseDown(FWEvent& event) override;
  bool DoKeyDown(FWEvent& event) override;
  bool DoAutoKey(FWEvent& event) override;
  bool MouseWithin() override;
  bool SetKeyFocus(bool hasFocus) override;
  void VisibilityChanged() override;
  void SetDisabled(bool flag) override;
  void ResetValue() override { SetText(""); }

  bool DoCut(FWEvent& event) override;
  bool DoCopy(FWEvent& event) override;
  bool DoPaste(FWEvent& event) override;
  bool DoClear(FWEvent& event) override;
  bool DoSelectAll(FWEvent& event) override;
  bool DoSelectNone(FWEvent& event) override;
  bool CanCut() override { return isEditable && CanCopy(); }
  bool CanCopy() override { return !engine.GetSelection().IsEmpty(); }
  bool CanPaste() override;
  bool CanClear() override { return CanCut(); }
  bool CanSelectAll() override { return GetTextLength() > 0; }
  bool CanSelectNone() override { return GetTextLength() > 0; }

  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  static void GSetString(FWWindow* window, int32_t id, std::string_view text,
                         FWDrawContext* context = nullptr);
  static void GSetLong(FWWindow* window, int32_t id, int32_t value, FWDrawContext* context = nullptr);
  static void GSetFloat(FWWindow* window, int32_t id, double value, FWDrawContext* context = nullptr);
  static void GGetString(FWWindow* window, int32_t id, FWString* out, FWView* view = nullptr);
  static int32_t GGetLong(FWWindow* window, int32_t id, FWView* view = nullptr);
  static float GGetFloat(FWWindow* window, int32_t id, FWView* view = nullptr);

 private:
  FWTextStyle GetTextStyle() const;
  void LayOutFromFrame(const FWRect& newFrame);
  bool Accepts(const FWDynamicString& text) const;
  EditTextEngine::Accepts GetAccepts() const {
    return [this](const FWDynamicString& text) { return Accepts(text); };
  }
  bool HandleKey(FWEvent& event);
  void MarkTyping();

  // Across the field, in pixels from its left.
  int32_t PrefixWidth(int32_t place) const;
  int32_t OffsetAtX(int32_t distance) const;
  int32_t PlaceUnderMouse() const;
  void TrackSelection();
  void TrackWords(const FWTextRange& first);

  void RedrawText(bool showsCaret = true);
  void DrawCaret(FWDrawContext& context) const;
  void LeaveKeyView();

  EditTextEngine engine;
  FWRect frame;     // the sunken box,
  FWRect textRect;  // and its inside
  FWDynamicString title;
  FWPoint titleLocation;

  std::unique_ptr<EditTextFilter> filter;
  RELexer* pattern = nullptr;  // shared by all fields
  bool isPatternOn = false, allowsExpression = false, mustMatchWhole = false;
  int32_t patternKind = 0;
  int32_t storedValue = 4;  // layouts have it

  bool marksTyping = true, hasUndoKey = false, isEditable = true, isInternational = false;
  bool isActive = false;  // has the keyboard
  bool isCaretShown = false;
  int64_t lastBlink = 0;  // ticks, as are those below
  int64_t lastClick = 0;
  FWTextRange lastWord;  // that was clicked
};

// The Edit commands of a window's field, with what other programs have on the clipboard. False without a
// field.
bool FWFieldCanCut(FWWindow* window);
bool FWFieldCanCopy(FWWindow* window);
bool FWFieldCanPaste(FWWindow* window);
bool FWFieldCanClear(FWWindow* window);
void FWFieldCut(FWWindow* window);
void FWFieldCopy(FWWindow* window);
void FWFieldPaste(FWWindow* window);
void FWFieldClear(FWWindow* window);
