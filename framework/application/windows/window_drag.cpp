#include <cstdlib>

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/screen_outline.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/pictures/screens.h"
#include "framework/foundation/text/text.h"

static bool IsFartherThan(int32_t distance, const FWPoint& a, const FWPoint& b) {
  return std::abs(a.h - b.h) > distance || std::abs(a.v - b.v) > distance;
}

// ---- Where windows may lie ----

void FWWindow::ConstrainMovedRect(FWRect* rect, const FWPoint& point) {
  ConstrainToScreens(rect, point, true);
}
void FWWindow::ConstrainResizedRect(FWRect* rect, const FWPoint& point) {
  ConstrainToScreens(rect, point, false);
}

// Enough of the title must stay in reach; else the rectangle becomes empty.
void FWWindow::ConstrainToScreens(FWRect* rect, const FWPoint& point, bool isMove) {
  constexpr int32_t kTitleHeight = 25, kLeast = 10;
  if (const FWScreenInfo* const main = FWFindMainScreen(); main && main->bounds.Contains(point)) {
    const int32_t highest = main->usableBounds.top - 1;
    if (rect->top < highest && isMove) rect->Offset(0, highest - rect->top);
    if (rect->top < highest) rect->Set(rect->left, highest, rect->right, rect->bottom);
  }
  const FWRect title(rect->left, rect->top, rect->right, rect->top + kTitleHeight);
  for (const FWScreenInfo* screen = FWGetMainScreen(); screen; screen = screen->next) {
    FWRect visible;
    screen->bounds.Intersect(title, &visible);
    if (visible.Width() >= kLeast && visible.Height() >= kLeast) return;
  }
  *rect = {};
}

// Shows an outline until the button is up. For each place the mouse comes to, `follow` changes the rectangle,
// or leaves it as it is.
template <class Follow>
static FWRect TrackOutline(FWRect rect, FWPoint mouse, int32_t slop, Follow follow) {
  FWScreenOutline outline;
  while (FWStillDown()) {
    const FWPoint place = FWGetMouse();
    if (!IsFartherThan(slop, place, mouse)) continue;
    mouse = place;
    follow(mouse, rect);
    outline.SetRect(rect);
    outline.Show();
  }
  return rect;
}

// ---- Moving ----

void FWWindow::DragWindow(FWEvent& event) {
  FWRect start = GetBoundsInFrame();
  start.Expand(1);
  const auto follow = [&](const FWPoint& mouse, FWRect& accepted) {
    FWRect moved = start;
    moved.Offset(mouse.h - event.globalPoint.h, mouse.v - event.globalPoint.v);
    ConstrainMovedRect(&moved, mouse);
    if (!moved.IsEmpty()) accepted = moved;
  };
  const FWRect accepted = TrackOutline(start, event.globalPoint, 1, follow);
  if (accepted == start) return;
  MoveTo(accepted.left + 1, accepted.top + 1);
  RecordUserState();
}

// ---- Resizing ----

namespace {

// What a press on the frame has hold of: -1 is the left or top edge, 1 the right or bottom one.
struct FrameGrip {
  int32_t h = 0, v = 0;

  static FrameGrip Find(const FWRect& frame, const FWPoint& point) {
    constexpr int32_t kEdge = 4, kCorner = 12;
    FrameGrip grip{Near(point.h, frame.left, frame.right, kEdge),
                   Near(point.v, frame.top, frame.bottom, kEdge)};
    if (grip.h != 0 && grip.v == 0) grip.v = Near(point.v, frame.top, frame.bottom, kCorner);
    if (grip.v != 0 && grip.h == 0) grip.h = Near(point.h, frame.left, frame.right, kCorner);
    return grip;
  }

  // A corner that may not be moved gives one of its edges.
  FrameGrip Allowed(uint32_t edges) const {
    const bool canH = edges & (h < 0 ? 0x01 : 0x04), canV = edges & (v < 0 ? 0x02 : 0x08);
    const uint32_t corner = 0x10u << ((h > 0 ? 1 : 0) + (v > 0 ? 2 : 0));
    if (h != 0 && v != 0 && edges & corner) return *this;
    if (h != 0 && canH) return {h, 0};
    if (v != 0 && canV) return {0, v};
    return {};
  }

  bool IsNone() const { return h == 0 && v == 0; }

 private:
  static int32_t Near(int32_t place, int32_t first, int32_t second, int32_t distance) {
    if (std::abs(place - first) <= distance) return -1;
    return std::abs(place - second) <= distance ? 1 : 0;
  }
};

// Moves the one edge that is held so that the other one stays.
void SetExtent(int16_t& first, int16_t& second, int32_t held, int32_t extent) {
  if (held < 0) first = int16_t(second - extent);
  if (held > 0) second = int16_t(first + extent);
}

}  // namespace

// The window as it would be with the mouse so far from where it was pressed.
static FWRect ResizedBounds(FWWindow& window, const FWRect& start, const FrameGrip& grip,
                            const FWRect& limits, int32_t dh, int32_t dv) {
  FWPoint size;
  size.Set(start.Width() + grip.h * dh, start.Height() + grip.v * dv);
  if (grip.h != 0) size.h = std::max(limits.left, std::min(size.h, limits.right));
  if (grip.v != 0) size.v = std::max(limits.top, std::min(size.v, limits.bottom));
  window.ConstrainSize(&size, grip.h == 0, grip.v == 0);
  FWRect bounds = start;
  SetExtent(bounds.left, bounds.right, grip.h, size.h);
  SetExtent(bounds.top, bounds.bottom, grip.v, size.v);
  return bounds;
}

bool FWWindow::FrameMouseDown(FWEvent& event) {
  const FWWindow* const focus = FWEventDispatcher::Instance().GetFocusWindow();
  if (focus && focus != this && focus->GetKind() == kModal) return false;
  const FWRect inside = GetBoundsInFrame();
  FWRect start = inside;
  start.Expand(1);
  Select();
  const FrameGrip grip = FrameGrip::Find(start, event.globalPoint).Allowed(growEdges);
  if (grip.IsNone()) return false;

  const auto follow = [&](const FWPoint& mouse, FWRect& resized) {
    resized = ResizedBounds(*this, inside, grip, sizeLimits, mouse.h - event.globalPoint.h,
                            mouse.v - event.globalPoint.v);
    resized.Expand(1);
    ConstrainResizedRect(&resized, mouse);
    if (resized.IsEmpty()) resized = start;
  };
  FWRect rect = TrackOutline(start, event.globalPoint, 0, follow);
  if (rect == start) return false;
  rect.Expand(-1);
  MoveTo(rect.left, rect.top);
  SetSize(rect.Width(), rect.Height());
  RecordUserState();
  Resized();
  return true;
}

// ---- Waiting for the mouse ----

bool FWWindow::WaitMouseStill(const FWPoint& point, int32_t ticks) {
  const int64_t start = FWTickCount();
  while (FWTickCount() - start < ticks) {
    FWPoint mouse;
    GetMouse(&mouse);
    if (!(mouse == point)) return false;
    desktop::Get().messages.WaitForInput(5);
  }
  return true;
}

bool FWWindow::TrackDragThreshold(const FWPoint& start, FWPoint* out, bool stopsWhenStill, int32_t slop) {
  while (FWStillDown()) {
    FWPoint mouse;
    GetMouse(&mouse);
    const bool isAway = IsFartherThan(slop, mouse, start);
    if (isAway && out) *out = mouse;
    if (isAway || stopsWhenStill) return true;
  }
  return false;
}
