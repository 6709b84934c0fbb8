#include <cstdlib>

#include "framework/application/documents/app.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/app_state.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/pictures/screens.h"

static desktop::WindowTree& Windows() { return desktop::Get().windows; }

// ---- Pixels and units ----

static desktop::Point ToPixels(int32_t h, int32_t v) {
  FWPoint point;
  point.Set(h, v);
  return FWScalePoint(point);
}

// What was cut to whole pixels becomes the unit again that it came from, at any scale.
static int32_t ToUnits(int32_t pixels) {
  const int32_t distance = std::abs(pixels);
  auto units = int32_t(float(distance) / FWGetDisplayScale());
  while (ToPixels(units, 0).x < distance) ++units;
  return pixels < 0 ? -units : units;
}

// ---- The window on the desktop ----

static void TellResized(desktop::WindowID id) {
  FWWindow* const window = FWWindow::FWWindowFromHWND(id);
  if (!window) return;
  FWEvent event(FWEvent::kResized, window, 0);
  FWEventDispatcher::Instance().Dispatch(event);
}

void FWWindow::CreatePlatformWindow(const FWRect& rect) {
  if (kind == kKind2 || kind == kKind5) return;
  Windows().onResized = TellResized;
  platformWindow->window =
      Windows().Add(desktop::kFrame, FWScaleRect(rect), {.background = platformWindow->background});
  if (FWView* const root = viewManager.GetViewTree()) root->SetBounds(GetContentRect());
}

void FWWindow::DestroyPlatformWindow() {
  FWWindow::Hide();
  Windows().Remove(GetHWND());
  platformWindow.reset();
}

void FWWindow::SetBackColor(const FWColor& color) {
  platformWindow->background = color;
  Windows().SetBackground(GetHWND(), color);
  InvalRect(nullptr);
}

void FWWindow::SetTitle(std::string_view text, bool lock) {
  if (titleLocked && !lock) return;
  titleLocked = lock;
  title = text;
  if (GetHWND() == desktop::kFrame) return;
  FWDrawContext context(this);
  DrawFrame(context);
}

// ---- Place ----

void FWWindow::MoveTo(int32_t h, int32_t v) {
  const desktop::Rect& inside = Windows().Inside(GetHWND());
  Windows().Place(GetHWND(), inside.MovedBy(ToPixels(h, v) - inside.TopLeft()));
}

void FWWindow::SetSize(int32_t width, int32_t height) {
  FWPoint size;
  size.Set(width, height);
  ConstrainSize(&size, false, false);
  const desktop::Point corner = Windows().Inside(GetHWND()).TopLeft();
  const desktop::Point end = corner + ToPixels(size.h, size.v);
  Windows().Place(GetHWND(), {corner.x, corner.y, end.x, end.y});
  if (FWView* const root = viewManager.GetViewTree()) root->SetBounds(GetContentRect());
  InvalRect(nullptr);
}

void FWWindow::GetPosition(int32_t* h, int32_t* v) const {
  const desktop::Point corner = Windows().Inside(GetHWND()).TopLeft();
  *h = ToUnits(corner.x);
  *v = ToUnits(corner.y);
}

FWRect FWWindow::GetClientBounds() const {
  const desktop::Rect& inside = Windows().Inside(GetHWND());
  return FWRect(0, 0, ToUnits(inside.Width()), ToUnits(inside.Height()));
}

FWRect FWWindow::GetContentRect() const {
  const FWRect bounds = GetClientBounds();
  return FWRect(0, 0, bounds.right - 2 * GetFrameOffsetH(),
                bounds.bottom - GetFrameOffsetV() - GetFrameOffsetH());
}

FWRect FWWindow::GetBoundsInFrame() const {
  FWRect bounds = GetClientBounds();
  int32_t h = 0, v = 0;
  GetPosition(&h, &v);
  bounds.Offset(h, v);
  return bounds;
}

// ---- Zooming ----

static bool AreClose(const FWRect& a, const FWRect& b) {
  constexpr int32_t kMost = 4;
  return std::abs(a.left - b.left) <= kMost && std::abs(a.top - b.top) <= kMost &&
         std::abs(a.right - b.right) <= kMost && std::abs(a.bottom - b.bottom) <= kMost;
}

FWRect FWWindow::GetStandardState() const {
  FWRect bounds = GetBoundsInFrame();
  FWApp::Instance()->GetBestScreenBounds(&bounds);
  return bounds;
}

void FWWindow::RecordUserState() {
  const FWRect bounds = GetBoundsInFrame();
  if (!AreClose(bounds, GetStandardState())) userState = bounds;
}

bool FWWindow::Zoom() {
  if (!growable) return false;
  const FWRect standard = GetStandardState();
  const FWRect target = AreClose(GetBoundsInFrame(), standard) ? userState : standard;
  MoveTo(target.left, target.top);
  SetSize(target.Width(), target.Height());
  FWDrawContext(this).EraseRect(GetContentRect());
  Resized();
  return true;
}

// ---- Showing ----

void FWWindow::Show() {
  if (shown) return;
  shown = true;
  BringWindowToFront(GetHWND());
  InvalRect(nullptr);
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  if (!dispatcher.GetFocusWindow()) dispatcher.MakeFocusIfPossible(this);
  viewManager.ShowViews();
}

void FWWindow::Hide() {
  if (!shown) return;
  viewManager.HideViews();
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  const bool hadFocus = dispatcher.GetFocusWindow() == this;
  active = shown = false;
  dispatcher.GetFrontWindow();
  Windows().Hide(GetHWND());
  if (hadFocus) dispatcher.GetKeyWindow();
}

void FWWindow::Select() {
  BringWindowToFront(GetHWND());
  Show();
  FWEventDispatcher::Instance().MakeFocusIfPossible(this);
}

FWWindow* FWWindow::GetNextWindowBelow() const {
  desktop::WindowID below = GetHWND();
  while ((below = Windows().NextBelow(below)) != desktop::kFrame) {
    FWWindow* const window = FWWindowFromHWND(below);
    if (window && Windows().IsShown(below)) return window;
  }
  return nullptr;
}

// ---- Drawing ----

void FWWindow::InvalRect(const FWRect* rect) {
  FWRect area = rect ? *rect : GetClientBounds();
  if (rect) area.Offset(GetFrameOffsetH(), GetFrameOffsetV());
  Windows().Invalidate(GetHWND(), FWScaleRect(area));
}

void FWWindow::Update() { FWEventDispatcher::Instance().PostUpdateEvent(this); }

// ---- Coordinates ----

void FWWindow::GetMouse(FWPoint* out) const {
  const desktop::Point origin = Windows().OriginInFrame(GetHWND());
  *out = FWDeviceToLocal(desktop::Get().messages.Mouse() - origin, GetFrameOffsetH(), GetFrameOffsetV());
}

void FWWindow::GlobalToLocal(FWPoint* point) const {
  const desktop::Point origin = Windows().OriginInFrame(GetHWND());
  *point = FWDeviceToLocal(FWScalePoint(*point) - origin, GetFrameOffsetH(), GetFrameOffsetV());
}

void FWWindow::LocalToGlobal(FWPoint* point) const {
  const desktop::Point origin = Windows().OriginInFrame(GetHWND());
  const desktop::Point inWindow = ToPixels(point->h + GetFrameOffsetH(), point->v + GetFrameOffsetV());
  *point = FWDeviceToLocal(inWindow + origin, 0, 0);
}
