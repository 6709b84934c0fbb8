#include "framework/controls/progress_bars.h"

#include <algorithm>
#include <string>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/shared_picture.h"

// ---- The bar ----

StatusBar::StatusBar(FWWindow* window, int32_t minimum, int32_t maximum)
    : minimum(minimum), maximum(maximum) {
  SetWindow(window);
}

void StatusBar::SetBounds(const FWRect& rect) {
  FWView::SetBounds(FWRect(rect.left, rect.top, rect.right, rect.top + 14));
  StatusBar::SetValue(value);
}

void StatusBar::SetValue(int32_t newValue) {
  value = newValue < minimum ? minimum : std::min(newValue, maximum);
  if (maximum == 0) return;
  const FWRect& bounds = GetBounds();
  const int32_t before = fill;
  fill = int32_t(double(bounds.Width() - 4) * value / maximum);
  if (fill == before || !GetWindow() || !IsVisible()) return;
  constexpr int32_t kEnd = 10;  // the end of the fill, which moves along, and no less than appears at once
  FWRect changed(bounds.left + std::max(0, std::min(before, fill) - kEnd), bounds.top + 2,
                 bounds.left + std::max(before, fill) + 5, bounds.bottom - 2);
  LocalToGlobalRect(&changed);
  GetWindow()->InvalRect(&changed);
}

void StatusBar::SetValue(int32_t newValue, int32_t newMaximum) {
  maximum = newMaximum;
  SetValue(newValue);
}

int32_t StatusBar::ConstrainHandle(int32_t code) const { return FWConstrainToSides(code); }

FWView* StatusBar::Duplicate(const FWPoint& offset) {
  auto* const copy = new StatusBar(GetWindow(), minimum, maximum);
  copy->SetBounds(GetMovedBounds(offset));
  return copy;
}

// The picture gives the ends of the fill, 3 columns each, and the colour of every row in between.
bool StatusBar::DrawFill(FWDrawContext& context) const {
  constexpr int32_t kEnd = 3, kRows = 10;
  FWSharedPicture picture;
  picture.Load(14, FourCC("PICT"));
  const ImageBuffer* const image = picture.Get();
  if (!image || image->GetWidth() < 2 * kEnd || image->GetHeight() < kRows || fill <= image->GetWidth())
    return false;

  const FWRect& bounds = GetBounds();
  const FWRect size = image->GetBounds();
  FWRect end(size.left, size.top, size.left + kEnd, size.bottom);
  const int32_t left = bounds.left + 2, top = bounds.top + 2;
  context.DrawImage(image, end, FWRect(left, top, left + kEnd, top + size.Height()));
  end.Offset(size.Width() - kEnd, 0);
  const int32_t lastEnd = bounds.left + fill - 1;
  context.DrawImage(image, end, FWRect(lastEnd, top, lastEnd + kEnd, top + size.Height()));
  for (int32_t row = 0; row < kRows; ++row) {
    context.SetForeColor(image->Row<FWColor>(row)[2]);
    context.MoveTo(bounds.left + 5, top + row);
    context.LineTo(lastEnd - 1, top + row);
  }
  return true;
}

static FWColor Grey(uint8_t level) { return FWColor(255, level, level, level); }

void StatusBar::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  const FWRect& bounds = GetBounds();
  context.DrawSunkenBevel(bounds);
  FWRect inside = bounds;
  inside.Expand(-1);
  context.SetForeColor(kFWBlack);
  context.FrameRect(inside);

  const int32_t x = bounds.left + 2 + (DrawFill(context) ? fill : 0);
  const int32_t room = bounds.Width() - 4 - fill;
  const auto column = [&](int32_t h, uint8_t level, int32_t bottom) {
    context.SetForeColor(Grey(level));
    context.MoveTo(h, bounds.top + 2);
    context.LineTo(h, bottom);
  };
  if (room > 0) column(x, 0, bounds.top + 11);
  if (room > 2) {
    column(x + 1, 0x55, bounds.top + 11);
    column(x + 2, 0x88, bounds.top + 11);
  }
  if (room > 3) {
    context.FillRectWithColor(FWRect(x + 3, bounds.top + 2, bounds.right - 3, bounds.bottom - 3), Grey(0xBB));
    context.SetForeColor(Grey(0xDD));
    context.MoveTo(x + 3, bounds.bottom - 3);
    context.LineTo(bounds.right - 3, bounds.bottom - 3);
    context.LineTo(bounds.right - 3, bounds.top + 2);
  }
}

// ---- With its texts ----

Process::Process(FWWindow* window, std::string_view newTitle, int32_t minimum, int32_t maximum,
                 std::string_view newLabel)
    : StatusBar(window, minimum, maximum) {
  title.text = newTitle;
  label.text = newLabel;
}

static constexpr int32_t kTitleBaseline = 13, kLabelBaseline = 39;  // below the frame's top, and 1 more

FWTextStyle Process::GetTextStyle() const { return GetWindowFont().OrInternational(); }

void Process::Place(Text& item, std::string_view text, int32_t left, int32_t baseline) {
  item.text = text;
  const FWTextStyle style = GetTextStyle();
  item.rect.Set(left, baseline - style.size, left + style.MeasureText(text), baseline);
}

void Process::PlaceCentered(Text& item, std::string_view text, int32_t baseline) {
  const int32_t width = GetTextStyle().MeasureText(text);
  Place(item, text, frame.left + frame.Width() / 2 - width / 2, baseline);
}

void Process::SetTitle(std::string_view text) { PlaceCentered(title, text, frame.top + kTitleBaseline); }
void Process::SetLabel(std::string_view text) { PlaceCentered(label, text, frame.top + kLabelBaseline); }

void Process::SetBounds(const FWRect& rect) {
  frame = rect;
  StatusBar::SetBounds(FWRect(rect.left + 8, rect.top + 15, rect.left + 173, rect.top + 29));
  SetTitle(title.text);
  SetLabel(label.text);
  SetValue(GetValue());
  SetCount(GetMaximum());
}

void Process::SetValue(int32_t newValue) {
  StatusBar::SetValue(newValue);
  Place(valueText, std::to_string(GetValue()), GetBounds().left, frame.top + kLabelBaseline);
  FWRedraw(*this);
}

void Process::SetCount(int32_t count) {
  SetMaximum(count);
  const std::string text = std::to_string(count);
  Place(countText, text, GetBounds().right - GetTextStyle().MeasureText(text), frame.top + kLabelBaseline);
  FWRedraw(*this);
}

void Process::DrawItem(FWDrawContext& context, const Text& item) const {
  context.DrawLabelText(item.rect.left, item.rect.bottom - 1, item.text, false);
}

void Process::Draw(FWDrawContext& context) {
  const FWTextStyleSaver font(context);
  context.SetFont(GetTextStyle());
  context.DrawRaisedBevel(frame);
  for (const Text* const item : {&title, &label, &valueText, &countText}) DrawItem(context, *item);
  StatusBar::Draw(context);
}
