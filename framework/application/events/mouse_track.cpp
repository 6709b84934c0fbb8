#include "framework/application/events/mouse_track.h"

#include "framework/application/events/idle.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/window.h"

// ---- Steps ----

bool MouseTrack::Begin(FWWindow* newWindow, const FWPoint& point) {
  window = newWindow;
  anchor = mouse = tracked = newPoint = point;
  hasBegun = true;
  lastStep = kNotMoved;
  return true;
}

// What a hook did may have closed the window.
bool MouseTrack::HasWindow() const { return window && FWWindow::IsLiveWindow(window); }

FWRect MouseTrack::GetBounds() const {
  FWRect desktop;
  FWGetDesktopBounds(&desktop);
  return desktop;
}

void MouseTrack::Start() {
  hasBegun = false;
  TrackBegin();
  if (!wraps) return;
  bounds = GetBounds();
  --bounds.right;
  --bounds.bottom;
}

// The tracked point jumps along, to the edge from which the mouse comes, so the motion goes on.
void MouseTrack::WrapMouse() {
  FWPoint place = mouse;
  window->LocalToGlobal(&place);
  FWPoint edge = place;
  if (place.h <= bounds.left) {
    place.h = int16_t(bounds.right - 1);
    edge.h = bounds.right;
  } else if (place.h >= bounds.right) {
    place.h = int16_t(bounds.left + 1);
    edge.h = bounds.left;
  } else if (place.v <= bounds.top) {
    place.v = int16_t(bounds.bottom - 1);
    edge.v = bounds.bottom;
  } else if (place.v >= bounds.bottom) {
    place.v = int16_t(bounds.top + 1);
    edge.v = bounds.top;
  } else {
    return;
  }
  FWSetMouse(place);
  window->GlobalToLocal(&place);
  window->GlobalToLocal(&edge);
  mouse = place;
  tracked = edge;
}

bool MouseTrack::ReadMouse() {
  window->GetMouse(&mouse);
  if (wraps) WrapMouse();
  newPoint = mouse;
  if (mode == kVertical) mouse.h = tracked.h = anchor.h;
  if (mode == kHorizontal) mouse.v = tracked.v = anchor.v;
  return !(mouse == tracked);
}

MouseTrack::Step MouseTrack::TrackStep() {
  if (!HasWindow()) return kReleased;
  if (hasBegun) Start();
  if (!HasWindow()) return kReleased;
  if (lastStep == kMoved) mouse = tracked = newPoint;
  if (!FWStillDown()) {
    TrackEnd();
    return kReleased;
  }
  return lastStep = ReadMouse() ? kMoved : kNotMoved;
}

bool MouseTrack::Track() {
  if (!HasWindow()) return false;
  bool hasMoved = false;
  Start();
  while (HasWindow() && FWStillDown()) {
    if (ReadMouse()) {
      TrackMove();
      mouse = tracked = newPoint;
      hasMoved = true;
    } else if (window->WaitMouseStill(newPoint, stillDelay)) {
      TrackStill();
    }
  }
  if (HasWindow()) TrackEnd();
  return hasMoved;
}

// ---- For those who follow the mouse themselves ----

static constexpr FWPoint kNowhere{-16000, -16000};

static FWPoint& LastPlace() {
  static FWPoint place = kNowhere;
  return place;
}

bool TrackMouseStillDown(FWWindow* window, int32_t* h, int32_t* v) {
  bool isDown = FWStillDown();
  FWPoint mouse;
  while (FWWindow::IsLiveWindow(window)) {
    window->GetMouse(&mouse);
    *h = mouse.h;
    *v = mouse.v;
    if (!isDown) return false;
    if (!(mouse == LastPlace())) {
      LastPlace() = mouse;
      return true;
    }
    RunIdleProcesses();
    isDown = FWStillDown();
  }
  return false;
}

void ResetTrackMouse() { LastPlace() = kNowhere; }
