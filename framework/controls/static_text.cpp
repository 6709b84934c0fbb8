#include "framework/controls/static_text.h"

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"

void StaticText::Init(FWWindow* window, const FWRect& rect, std::string_view newText, int32_t newStyle) {
  SetWindow(window);
  style = newStyle;
  text = newText;
  SetBounds(rect);
}

void StaticText::SetBounds(const FWRect& rect) {
  FWRect newBounds = rect;
  if (style == kLabel) {
    newBounds.Set(rect.left, rect.top, rect.left + GetWindowFont().MeasureText(text), rect.top + 13);
    textLocation.Set(rect.left, rect.top + 10);
  }
  FWView::SetBounds(newBounds);
}

void StaticText::SetText(std::string_view newText) {
  text = {};
  FWRedraw(*this);
  text = newText;
  SetBounds(GetBounds());
  Invalidate();
}

void StaticText::Draw(FWDrawContext& context) {
  const FWTextStyleSaver font(context);
  if (hasDialogFont) context.SetFont(context.GetFont().OrInternational());
  if (style == kLabel) {
    context.DrawLabelText(textLocation.h, textLocation.v, text, IsDisabled());
  } else if (style == kBoldBlock || style == kBlock) {
    if (style == kBoldBlock) context.SetTextBold(true);
    context.DrawTextInRect(GetBounds(), text, breaksWords);
  }
}

FWView* StaticText::Duplicate(const FWPoint& offset) {
  auto* const copy = new StaticText;
  copy->Init(GetWindow(), GetMovedBounds(offset), text, style);
  return copy;
}

void StaticText::GSetString(FWWindow* window, int32_t id, std::string_view text, FWDrawContext* context) {
  auto* const control = FWFindControl<StaticText>(window, id, "GSetString");
  if (!control) return;
  control->SetText(text);
  FWRedraw(*control, context);
}

void StaticText::GSetLong(FWWindow* window, int32_t id, int32_t number, FWDrawContext* context) {
  auto* const control = FWFindControl<StaticText>(window, id, "GSetLong");
  if (!control) return;
  control->SetText(std::to_string(number));
  FWRedraw(*control, context);
}

void StaticText::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  style = int8_t(stream.ReadByte());
  stream.ReadFormat(&textLocation, "2s", sizeof textLocation);
  stream.ReadCString(text);
}

void StaticText::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  stream.WriteByte(style);
  stream.WriteFormat(&textLocation, "ss");
  stream.WriteString(text);
}
