#include "framework/controls/edit_text.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/input.h"
#include "framework/controls/control_access.h"
#include "framework/foundation/text/string_patterns.h"
#include "framework/foundation/text/text.h"

EditText::~EditText() = default;

void EditText::Init(FWWindow* window, const FWRect& rect, const char* newTitle) {
  SetWindow(window);
  AddToTabList();
  title.SetText(newTitle);
  SetBounds(rect);
}

FWView* EditText::Duplicate(const FWPoint& offset) {
  auto* const copy = new EditText;
  copy->Init(GetWindow(), GetMovedBounds(offset), title.GetText());
  copy->SetPatternFilter(isPatternOn, patternKind, allowsExpression);
  copy->pattern = pattern;
  return copy;
}

// ---- Layout ----

static constexpr int32_t kLabelGap = 2;

void EditText::SetBounds(const FWRect& rect) {
  FWRect newFrame = rect;
  if (title.GetLength() > 0) newFrame.left += int16_t(GetWindowFont().MeasureText(title) + kLabelGap);
  LayOutFromFrame(newFrame);
}

void EditText::LayOutFromFrame(const FWRect& newFrame) {
  constexpr int32_t kLeastWidth = 13, kInset = 3;
  const FWTextStyle label = GetWindowFont();
  const FWFontMetrics metrics = label.GetFontMetrics();

  frame = newFrame;
  frame.bottom = int16_t(frame.top + metrics.ascent + metrics.descent + 2 * kInset);
  frame.right = int16_t(std::max<int32_t>(frame.right, frame.left + kLeastWidth));
  textRect = frame;
  textRect.Expand(-kInset);
  FWRect bounds = frame;
  if (title.GetLength() > 0) bounds.left -= int16_t(label.MeasureText(title) + kLabelGap);
  titleLocation.Set(bounds.left, bounds.top + metrics.ascent + kInset);
  FWView::SetBounds(bounds);
}

void EditText::SetTitle(std::string_view text) {
  title = text;
  LayOutFromFrame(frame);
}

int32_t EditText::ConstrainHandle(int32_t code) const { return FWConstrainToSides(code); }

// ---- Contents ----

void EditText::GetSelection(int32_t* start, int32_t* end) const {
  *start = engine.GetSelection().start;
  *end = engine.GetSelection().end;
}

void EditText::SetSelection(int32_t start, int32_t end) {
  engine.SetSelection(start, end);
  RedrawText();
}

void EditText::SetLong(int32_t value) { SetText(std::to_string(value)); }

static int16_t& Decimals() {
  static int16_t decimals = 6;
  return decimals;
}
void EditText::SetDecimals(int16_t count) { Decimals() = count; }

void EditText::SetFloat(double value) {
  FWStr<255> text;
  text.SetFloat(value, 0, Decimals(), false);
  SetText(text);
}

void EditText::SetPatternFilter(bool isOn, int32_t kind, bool allows) {
  isPatternOn = isOn;
  patternKind = kind;
  allowsExpression = allows;
  mustMatchWhole = false;
  pattern = isOn ? FWStringPattern(kind, allows) : nullptr;
  SetBounds(GetBounds());
}

void EditText::SetPattern(RELexer* lexer) {
  isPatternOn = lexer;
  pattern = lexer;
}

bool EditText::Accepts(const FWDynamicString& text) const {
  if (pattern) return mustMatchWhole ? pattern->Matches(text) : pattern->MatchesPrefix(text);
  return !filter || filter->Accept(text);
}

bool EditText::SetInternational(bool flag) {
  isInternational = flag;
  RedrawText();
  return flag;
}

// ---- Drawing ----

FWTextStyle EditText::GetTextStyle() const {
  return isInternational ? FWTextStyle{.font = -1, .size = 10} : FWTextStyle();
}

void EditText::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  if (title.GetLength() > 0) context.DrawLabelText(titleLocation.h, titleLocation.v, title, IsDisabled());

  context.DrawSunkenBevel(frame);
  FWRect inside = frame;
  inside.Expand(-1);
  context.SetForeColor(IsDisabled() ? FWGetInterfaceColor(kFWDimmed) : kFWBlack);
  context.FrameRect(inside);
  inside.Expand(-1);
  context.FillRectWithColor(inside,
                            FWGetInterfaceColor(kFWFace));  // stays as a shadow at the left and the top
  context.FillRectWithColor(FWRect(inside.left + 1, inside.top + 1, inside.right, inside.bottom), kFWWhite);
  DrawText(context);
}

void EditText::DrawText(FWDrawContext& context) {
  FWRect visibleText = GetVisibleRect();
  GlobalToLocalRect(&visibleText);
  textRect.Intersect(visibleText, &visibleText);
  const FWDrawingSaver saver(context);
  const FWClipSaver clip(context, &visibleText);
  context.ResetPenMode();
  context.FillRectWithColor(textRect, kFWWhite);
  context.SetForeColor(IsDisabled() ? FWGetInterfaceColor(kFWDimmed) : kFWBlack);
  const FWTextStyle style = GetTextStyle();
  const FWFontMetrics metrics = style.GetFontMetrics();
  context.SetFont(style);
  context.MoveTo(textRect.left + 1, textRect.top + metrics.ascent);
  context.DrawString(engine.GetText());
  if (!isActive) return;

  const FWTextRange& selected = engine.GetSelection();
  if (selected.IsEmpty()) {
    if (isCaretShown) DrawCaret(context);
    return;
  }
  const int32_t left = textRect.left + (selected.start ? PrefixWidth(selected.start) : 0);
  const int32_t right =
      selected.end == GetTextLength() ? textRect.right : textRect.left + PrefixWidth(selected.end);
  const int32_t bottom = textRect.top + metrics.ascent + metrics.descent;
  context.HiliteRect(FWRect(left, textRect.top, right, bottom), FWGetTextColor(), kFWWhite);
}

void EditText::DrawCaret(FWDrawContext& context) const {
  const FWFontMetrics metrics = GetTextStyle().GetFontMetrics();
  const int32_t h = textRect.left + PrefixWidth(engine.GetSelection().start);
  context.SetForeColor(kFWBlack);
  context.MoveTo(h, textRect.top);
  context.LineTo(h, textRect.top + metrics.ascent + metrics.descent - 1);
}

// A change shows the caret, which blinks on from there.
void EditText::RedrawText(bool showsCaret) {
  isCaretShown = showsCaret;
  lastBlink = FWTickCount();
  if (!CanBeSeen()) return;
  FWDrawContext context(this);
  DrawText(context);
}

int32_t EditText::PrefixWidth(int32_t place) const {
  return GetTextStyle().MeasureText(engine.GetText().View().substr(0, size_t(place)));
}

// Ends behind the place that is meant, however long the text goes on.
int32_t EditText::OffsetAtX(int32_t distance) const {
  int32_t nearest = 0, least = INT32_MAX;
  for (int32_t place = 0;; place = FWNextCharacter(engine.GetText(), place)) {
    const int32_t offset = std::abs(distance - PrefixWidth(place));
    if (offset < least) {
      least = offset;
      nearest = place;
    }
    if (offset > least || place == GetTextLength()) return nearest;
  }
}

// ---- Focus ----

bool EditText::SetKeyFocus(bool hasFocus) {
  if (hasFocus && AncestorsShown()) engine.SetSelection(0, GetTextLength());
  isActive = hasFocus && !IsDisabled();
  if (isActive) {
    StartIdling();
  } else {
    StopIdling();
  }
  RedrawText();
  return true;
}

void EditText::DoIdle() {
  if (!isActive || !CanBeSeen() || !engine.GetSelection().IsEmpty()) return;
  if (FWTickCount() > lastBlink + FWGetCaretBlinkTicks()) RedrawText(!isCaretShown);
}

void EditText::LeaveKeyView() {
  if (GetWindow() && GetWindow()->ViewMngr().GetKeyView() == this)
    GetWindow()->ViewMngr().SetKeyView(nullptr);
}

void EditText::VisibilityChanged() {
  FWView::VisibilityChanged();
  if (!CanBeSeen()) LeaveKeyView();
}

void EditText::SetDisabled(bool flag) {
  FWView::SetDisabled(flag);
  if (flag) LeaveKeyView();
}
