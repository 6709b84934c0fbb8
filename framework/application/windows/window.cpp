#include "framework/application/windows/window.h"

#include <set>
#include <utility>

#include "framework/application/documents/app.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/drag_and_drop.h"
#include "framework/foundation/objects/weak_reference.h"
#include "framework/foundation/text/text.h"

// ---- Which windows there are ----

static std::set<const FWWindow*>& LiveWindows() {
  static std::set<const FWWindow*> windows;
  return windows;
}

bool FWWindow::IsLiveWindow(const FWWindow* window) { return LiveWindows().contains(window); }

FWWindow* FWWindow::FWWindowFromHWND(desktop::WindowID window) {
  if (window == desktop::kFrame) return nullptr;
  for (const FWWindow* const live : LiveWindows()) {
    if (live->GetHWND() == window) return const_cast<FWWindow*>(live);
  }
  return nullptr;
}

// ---- Life ----

FWWindow::FWWindow(int32_t newKind) : kind(newKind == kSmallTitleOnly ? int32_t(kSmallTitle) : newKind) {
  name = "FWWindow";
  sizeLimits.Set(80, 3 * frameOffsetV, 10000, 10000);
  titleFont = FWTextStyle{.style = FWTextStyle::kBold}.OrInternational();
  FWWindow::SetTitleColor(FWColor(255, 178, 163, 224));
  titleTextColor = FWColor(255, 51, 51, 51);
  if (newKind != kModal && newKind != kPopup && newKind != kSmallTitleOnly) AddStandardParts();
  platformWindow = std::make_unique<CWin32WDStuff>();
  StartIdling();
  LiveWindows().insert(this);
}

// It is hidden while it still counts as one, so that the next window becomes active.
FWWindow::~FWWindow() {
  StopIdling();
  viewManager.DeleteTree();
  DestroyPlatformWindow();
  LiveWindows().erase(this);
  if (FWDocument* const last = formerDocument ? formerDocument : document.Get()) {
    last->RemoveWindow(this);
  } else if (FWApp::Exists()) {
    FWApp::Instance()->RemoveWindow(this);
  }
  document.Set(nullptr);
  ownerWindow.Set(nullptr);
  partHandler.Set(nullptr);
  ForgetDragReceivers(this);
  FWEventDispatcher::Forget(this);
}

bool FWWindow::Create(FWDocument* newDocument, int32_t layoutID) {
  return CreateWithLayout(newDocument, FWRect(50, 50, 100, 100), layoutID);
}

bool FWWindow::CreateInRect(FWDocument* newDocument, const FWRect& rect) {
  return CreateWithLayout(newDocument, rect, 0);
}

bool FWWindow::CreateWithLayout(FWDocument* newDocument, const FWRect& rect, int32_t layoutID) {
  CreatePlatformWindow(rect);
  SetDocument(newDocument);
  userState = GetBoundsInFrame();
  return layoutID > 0 ? viewManager.LoadFromResource(layoutID) : viewManager.MakeEmptyTree();
}

// References have told the part handler by then, and emptied themselves of what is going.
bool FWWindow::HandleMessage(Dependable* sender, int32_t message) {
  FWDocument* const oldDocument = document.Get();
  Dependable::HandleMessage(sender, message);
  if (message != IsBeingDeleted || (sender != this && sender != oldDocument)) return true;
  if (!formerDocument) formerDocument = oldDocument;
  document.Set(nullptr);
  if (sender != this) return true;
  SendMessage(&viewManager, IsBeingDeleted);
  ownerWindow.Set(nullptr);
  return true;
}

void FWWindow::SetDocument(FWDocument* newDocument) {
  if (document.Get()) document->RemoveWindow(this);
  document.Set(newDocument);
  if (newDocument) {
    newDocument->AddWindow(this);
  } else {
    FWApp::Instance()->AddWindow(this);
  }
}

// ---- Events ----

FWEventHandler* FWWindow::FirstHandler(FWEvent& event) {
  const WeakReference self(this);  // whoever is told that typing is over may close the window
  FWView* const view = viewManager.GetHandlesKeys() ? viewManager.HandleEvent(event) : nullptr;
  if (!self) return nullptr;
  return view ? static_cast<FWEventHandler*>(view) : this;
}

FWEventHandler* FWWindow::NextHandler(FWEvent& /*event*/) {
  if (ownerWindow.Get()) return ownerWindow.Get();
  if (document.Get()) return document.Get();
  FWApp* const app = FWApp::Instance();
  return app->GetCurrentDocument() ? static_cast<FWEventHandler*>(app->GetCurrentDocument()) : app;
}

bool FWWindow::Activate(bool flag) {
  SetActive(flag);
  if (FWView* const view = viewManager.GetKeyView()) view->SetKeyFocus(flag);
  return true;
}

void FWWindow::SetActive(bool flag) {
  if (std::exchange(active, flag) == flag || !shown) return;
  FWDrawContext context(this);
  DrawFrame(context);
}

bool FWWindow::MouseInWindow() {
  FWSetCursor(kFWArrowCursor);
  return false;
}

bool FWWindow::MouseLeaveWindow() {
  FWSetCursor(kFWArrowCursor);
  return true;
}

// ---- Typing ----

void FWWindow::SetKeyTarget(FWView* target) {
  FWView* const before = std::exchange(keyTarget, target);
  keyStamp = FWTickCount();
  if (before && before != target) NotifyTypingDone(before);  // which may close the window
}

void FWWindow::ClearKeyTarget() {
  if (FWView* const target = std::exchange(keyTarget, nullptr)) NotifyTypingDone(target);
}

void FWWindow::NotifyTypingDone(FWView* target) { ControlHit(target); }

void FWWindow::DoIdle() {
  constexpr int64_t kPause = 30;  // ticks
  if (keyTarget && FWTickCount() - keyStamp > kPause) ClearKeyTarget();
}

void FWWindow::Forget(const FWView* view) {
  if (keyTarget == view) keyTarget = nullptr;
}

// ---- Settings ----

void FWWindow::SetPartHandler(FWPartHandler* handler) {
  partHandler.Set(handler);
  SetPartEnabled(kThirdBox, handler != nullptr);
}

void FWWindow::SetHasZoomBox(bool flag) {
  hasZoomBox = flag;
  SetPartEnabled(kZoomBox, flag);
}

void FWWindow::SetHasCloseBox(bool flag) {
  hasCloseBox = flag;
  SetPartEnabled(kCloseBox, flag);
}

void FWWindow::SetGrowable(bool flag, const FWRect* limits, uint32_t edges) {
  growable = flag;
  SetSizeLimits(limits);
  growEdges = edges;
}

void FWWindow::SetSizeLimits(const FWRect* limits) {
  if (limits) sizeLimits = *limits;
}

void FWWindow::SetTitleColors(const FWColor& color, const FWColor& activeColor) {
  frameColor = color;
  activeFrameColor = activeColor;
}

void FWWindow::SetTitleColor(const FWColor& color) {
  SetTitleColors(color, FWBlendColor(color, kFWBlack, 30));
}

void FWWindow::SetBackColorRGB(uint32_t color) {
  SetBackColor(FWColor(uint8_t(color >> 24), uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)));
}
