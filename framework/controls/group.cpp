#include "framework/controls/group.h"

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/pen.h"

void Group::Init(FWWindow* window, const FWRect& rect, const char* newLabel, int32_t newPosition,
                 int32_t newStyle) {
  SetWindow(window);
  style = newStyle;
  position = newPosition;
  label.SetText(newLabel);
  SetBounds(rect);
}

void Group::SetTitle(std::string_view text) {
  label = text;
  SetBounds(GetBounds());
}

FWView* Group::Duplicate(const FWPoint& offset) {
  auto* const copy = new Group;
  copy->Init(GetWindow(), GetMovedBounds(offset), label.GetText(), position, style);
  return copy;
}

// ---- Layout ----

// The frame leaves half a line for the label, which interrupts it.
void Group::PlaceLabel() {
  constexpr int32_t kMargin = 12, kHalfLine = 5;
  const FWRect& bounds = GetBounds();
  const int32_t width = GetWindowFont().MeasureText(label);
  const bool isAtTop = position <= kTopRight;
  (isAtTop ? frame.top : frame.bottom) += int16_t(isAtTop ? kHalfLine : -kHalfLine);

  int32_t left = bounds.left + kMargin;
  if (position == kTopCenter || position == kBottomCenter)
    left = int32_t(bounds.left + bounds.Width() / 2.0 - width / 2.0);
  if (position == kTopRight || position == kBottomRight) left = bounds.right - width - kMargin;
  labelLocation.Set(left, isAtTop ? bounds.top + 10 : bounds.bottom - 2);
  labelRect.Set(left - 3, labelLocation.v - 10, left + width + 3, labelLocation.v);
}

void Group::SetBounds(const FWRect& rect) {
  FWView::SetBounds(FWWithUsualSize(rect, 10, 60, 60));
  frame = GetBounds();
  if (HasEtchedFrame() && label.GetLength() > 0) PlaceLabel();

  content = frame;
  if (style != kDrawnByWindow) content.Expand(style == kRaised || style == kSunken ? -1 : -2);
  --content.right;
  --content.bottom;
  if (!holdsLayout) UpdateBranches();
  holdsLayout = false;
}

// ---- Drawing ----

void Group::DrawEtchedFrame(FWDrawContext& context) const {
  const int32_t outer = style == kGroove ? kFWDark : kFWLight, inner = style == kGroove ? kFWLight : kFWDark;
  const int32_t left = frame.left, top = frame.top, right = frame.right - 1, bottom = frame.bottom - 1;
  context.SetForeColor(FWGetInterfaceColor(outer));
  context.FrameRect(FWRect(left, top, right, bottom));
  FWPen pen(context);
  pen.Color(inner).Line(right - 2, top + 1, left + 1, top + 1).To(left + 1, bottom - 2);
  pen.Line(left, bottom, right, bottom).To(right, top);
  if (label.GetLength() == 0) return;
  context.FillRectWithColor(labelRect, FWGetInterfaceColor(kFWFace));
  context.DrawLabelText(labelLocation.h, labelLocation.v, label, IsDisabled());
}

void Group::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  if (GetBranchCount() > 1) context.FillRectWithColor(GetBounds(), FWGetInterfaceColor(kFWFace));
  if (style == kRaised) context.DrawRaisedBevel(frame);
  if (style == kSunken || style == kSunkenInFrame) context.DrawSunkenBevel(frame);
  if (style == kSunkenInFrame) {
    FWRect inside = frame;
    inside.Expand(-1);
    context.SetForeColor(kFWBlack);
    context.FrameRect(inside);
  }
  if (HasEtchedFrame()) DrawEtchedFrame(context);
  if (style == kDrawnByWindow && GetWindow()) GetWindow()->DrawGroupFrame(context, this);
}

// ---- Window layouts ----

void Group::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWBranchingControl::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  position = int8_t(stream.ReadByte());
  style = int8_t(stream.ReadByte());
  for (FWRect* const rect : {&content, &labelRect, &frame}) stream.ReadFormat(rect, "4s", sizeof *rect);
  stream.ReadFormat(&labelLocation, "2s", sizeof labelLocation);
  stream.ReadCString(label);
  stream.Skip(2 * sizeof(int32_t));
  holdsLayout = stream.ReadByte() != 0;
}

void Group::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWBranchingControl::Write(stream);
  stream.WriteByte(position);
  stream.WriteByte(style);
  for (const FWRect* const rect : {&content, &labelRect, &frame}) stream.WriteFormat(rect, "ssss");
  stream.WriteFormat(&labelLocation, "ss");
  stream.WriteString(label);
  stream.WriteLong(0);
  stream.WriteLong(0);
  stream.WriteByte(holdsLayout);
}
