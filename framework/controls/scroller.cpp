#include "framework/controls/scroller.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/pen.h"

void Scroller::Init(FWWindow* window, const FWRect& rect) {
  SetWindow(window);
  SetBounds(rect);
  SetRange(20, 50);
}

void Scroller::SetBounds(const FWRect& rect) {
  FWView::SetBounds(rect);
  CalcThumb();
}

void Scroller::SetRange(int32_t newVisible, int32_t newTotal) {
  if (newVisible == visible && newTotal == total) return;
  visible = newVisible;
  total = newTotal;
  const int64_t hidden = int64_t(total) - visible;
  const int32_t newMax = int32_t(std::clamp<int64_t>(hidden, 0, INT32_MAX));
  if (newMax != max) value = std::min(value, newMax);
  max = newMax;
  CalcThumb();
}

void Scroller::SetTotal(int32_t newTotal) { SetRange(std::max(newTotal / 10, 1), newTotal); }

// ---- The thumb ----

void Scroller::CalcThumb() {
  constexpr int32_t kShortest = 10;
  const int32_t track = std::max(GetBounds().Height(), GetBounds().Width());
  thumbLength =
      total > 0 ? int32_t(std::clamp<int64_t>(int64_t(track) * visible / total, kShortest, INT16_MAX)) : 0;
  freeLength = track - thumbLength;
}

FWRect Scroller::GetThumbRect() const {
  const int32_t start = max > 0 ? int32_t(int64_t(freeLength) * std::clamp(value, 0, max) / max) : 0;
  FWRect thumb = GetBounds();
  if (IsVertical()) {
    thumb.Set(thumb.left, thumb.top + start, thumb.right, thumb.top + start + thumbLength);
  } else {
    thumb.Set(thumb.left + start, thumb.top, thumb.left + start + thumbLength, thumb.bottom);
  }
  return thumb;
}

// What a way of the mouse along the track means.
int64_t Scroller::ValueOf(int32_t distance) const {
  return freeLength > 0 ? int64_t(max) * distance / freeLength : 0;
}

bool Scroller::MoveTo(int64_t newValue) {
  const int32_t before = value;
  value = int32_t(std::clamp<int64_t>(newValue, 0, max));
  if (value == before) return false;
  lastDelta = value - before;
  FWRedraw(*this);
  return true;
}

// A click beside the thumb brings its middle there.
bool Scroller::JumpTo(int32_t place) {
  const FWRect thumb = GetThumbRect();
  const int32_t thumbStart = IsVertical() ? thumb.top : thumb.left, thumbEnd = thumbStart + thumbLength;
  if (place >= thumbStart && place < thumbEnd) return false;
  return MoveTo(value + ValueOf(place - (thumbStart + thumbEnd) / 2));
}

void Scroller::TrackThumb(const FWPoint& start, const Moved& moved) {
  if (max < 1) return;
  const auto tell = [&](int32_t phase) {
    if (moved) {
      moved(*this, lastDelta);
    } else {
      NotifyControlChanged(this, phase);
    }
  };
  const auto along = [this](const FWPoint& point) { return IsVertical() ? point.v : point.h; };

  FWPoint point = start;
  GlobalToLocal(&point);
  const bool isInTrack = GetBounds().Contains(point);
  const bool hasJumped = isInTrack && JumpTo(along(point));
  const WeakReference self(this);
  if (hasJumped || !moved) tell(0);
  if (!self) return;

  const int32_t base = value;
  FWPoint mouse = start;
  while (GetWindow()->TrackDragThreshold(mouse, &mouse, false, 0)) {
    const int32_t distance = along(mouse) - along(start);
    // From outside it is the content that is pushed, a unit for each pixel.
    if (MoveTo(base + (isInTrack ? ValueOf(distance) : -distance))) tell(1);
    if (!self) return;
  }
  if (!moved) FWNotifyDragEnd(*this);
}

// ---- Drawing ----

// Three ridges across the middle of the thumb.
void Scroller::DrawGrip(FWDrawContext& context, const FWRect& thumb) const {
  const int32_t middle =
      IsVertical() ? (thumb.top + thumb.bottom - 1) / 2 : (thumb.left + thumb.right - 1) / 2;
  FWPen pen(context);
  for (const int32_t ridge : {-3, 0, 3}) {
    for (const int32_t line : {0, 1}) {
      const int32_t place = middle + ridge + line;
      pen.Color(line == 0 ? kFWDark : kFWLight);
      if (IsVertical()) {
        pen.Line(thumb.left, place, thumb.right - 1, place);
      } else {
        pen.Line(place, thumb.top, place, thumb.bottom - 1);
      }
    }
  }
}

void Scroller::Draw(FWDrawContext& context) {
  const FWDrawingSaver settings(context);
  context.ResetPenMode();
  context.SetForeColor(kFWBlack);
  context.FrameRect(GetBounds());
  FWRect inside = GetBounds();
  inside.Expand(-1);
  context.FillRectWithColor(inside, FWGetInterfaceColor(5));
  context.DrawSunkenBevel(inside);
  if (max < 1) return;

  FWRect thumb = GetThumbRect();
  FWPen pen(context);
  pen.Color(kFWBlack);
  if (IsVertical()) {
    for (const int32_t v : {int32_t(thumb.top), thumb.bottom - 1})
      pen.Line(thumb.left, v, thumb.right - 1, v);
  } else {
    for (const int32_t h : {int32_t(thumb.left), thumb.right - 1})
      pen.Line(h, thumb.top, h, thumb.bottom - 1);
  }
  thumb.Expand(-1);
  context.FillRectWithColor(thumb, FWGetInterfaceColor(kFWFace));
  context.DrawRaisedBevel(thumb);
  if (thumbLength > 20) DrawGrip(context, thumb);
}

// ---- Window layouts ----

void Scroller::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  const int32_t storedVisible = stream.ReadLong(), storedTotal = stream.ReadLong();
  value = stream.ReadLong();
  stream.Skip(4 * sizeof(int32_t));  // the rest follows from these
  SetRange(storedVisible, storedTotal);
}

void Scroller::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  for (const int32_t field : {visible, total, value, max, lastDelta, thumbLength, freeLength})
    stream.WriteLong(field);
}
