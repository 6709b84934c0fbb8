#include "framework/application/events/event_dispatcher.h"

#include <algorithm>
#include <memory>

#include "framework/application/documents/app.h"
#include "framework/application/documents/dialogs.h"
#include "framework/application/drawing/draw_context.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/idle.h"
#include "framework/application/events/input.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/exceptions.h"
#include "framework/foundation/text/text.h"

static std::unique_ptr<FWEventDispatcher> dispatcher;

FWEventDispatcher& FWEventDispatcher::Instance() {
  if (!dispatcher) dispatcher = std::make_unique<FWEventDispatcher>();
  return *dispatcher;
}

void FWEventDispatcher::DeleteInstance() { dispatcher.reset(); }

void FWEventDispatcher::Quit() {
  FWEventManager::Instance().SetQuit();
  EndModalDialogs();
  desktop::Get().messages.PostQuit();
}

// ---- What is deleted ----

void FWEventDispatcher::Forget(const FWEventHandler* handler) {
  if (dispatcher) std::ranges::replace(dispatcher->modalTargets, handler, nullptr);
}

void FWEventDispatcher::Forget(const FWWindow* window) {
  if (!dispatcher) return;
  for (FWWindow** const known : {&dispatcher->focusWindow, &dispatcher->mouseWindow, &dispatcher->hoverWindow,
                                 &dispatcher->helpWindow}) {
    if (*known == window) *known = nullptr;
  }
}

void FWEventDispatcher::Forget(const FWView* view) {
  if (!dispatcher) return;
  for (FWView** const known : {&dispatcher->mouseView, &dispatcher->hoverView}) {
    if (*known == view) *known = nullptr;
  }
}

// ---- Who is first ----

FWEventHandler* FWEventDispatcher::SetModalTarget(FWEventHandler* handler) {
  FWEventHandler* const before = modalTargets.empty() ? nullptr : modalTargets.back();
  modalTargets.push_back(handler);
  return before;
}

void FWEventDispatcher::RestoreModalTarget(FWEventHandler* before) {
  if (!modalTargets.empty()) modalTargets.pop_back();
  const auto place = std::find(modalTargets.rbegin(), modalTargets.rend(), before);
  if (place != modalTargets.rend() || !before) modalTargets.erase(place.base(), modalTargets.end());
}

FWEventHandler* FWEventDispatcher::FirstHandler(FWEvent& event) {
  if (!modalTargets.empty() && modalTargets.back()) return modalTargets.back()->FirstHandler(event);
  if (event.window) return event.window->FirstHandler(event);
  FWApp* const app = FWApp::Instance();
  if (FWDocument* const document = app->GetCurrentDocument()) return document;
  return app;
}

FWWindow* FWEventDispatcher::SetFocusWindow(FWWindow* window) {
  FWWindow* const before = focusWindow;
  if (before == window) return before;
  if (before) before->Activate(false);
  focusWindow = window;
  if (window) window->Activate(true);
  return before;
}

FWWindow* FWEventDispatcher::GetFrontWindow() {
  hoverWindow = nullptr;
  hoverView = nullptr;
  FWSetCursor(kFWArrowCursor);

  FWWindow* window = ::GetFrontWindow();
  while (window && window != focusWindow) window = window->GetNextWindowBelow();
  return focusWindow = window && window->IsVisible() ? window : nullptr;
}

void FWEventDispatcher::MakeWindowDocumentCurrent(const FWEvent& event) {
  FWDocument* const document = event.window ? event.window->GetDocument() : nullptr;
  if (document && document != FWApp::Instance()->GetCurrentDocument()) {
    FWApp::Instance()->SetCurrentDocument(document);
  }
}

void FWEventDispatcher::MakeFocusIfPossible(FWWindow* window) {
  const bool isBesideModal = GetModalCount() > 0 && window != GetFrontModalDialog();
  if (window && !isBesideModal && window->CanBecomeFocus()) SetFocusWindow(window);
}

FWWindow* FWEventDispatcher::GetKeyWindow() {
  if (!focusWindow) MakeFocusIfPossible(::GetFrontWindow());
  return focusWindow ? focusWindow : ::GetFrontWindow();
}

// ---- Mouse and keys ----

void FWEventDispatcher::Dispatch(FWEvent& event) {
  using Edit = bool (FWWindow::*)(FWEvent&);
  static constexpr Edit kEdits[] = {&FWWindow::DoCut,   &FWWindow::DoCopy,      &FWWindow::DoPaste,
                                    &FWWindow::DoClear, &FWWindow::DoSelectAll, &FWWindow::DoSelectNone};
  switch (event.type) {
    case FWEvent::kWindowPart:
      return DoWindowPartClick(event);
    case FWEvent::kResized:
      return DoResize(event);
    case FWEvent::kMoved:
      return DoMove(event);
    case FWEvent::kClose:
      return WindowCloseEvent(event);
    case FWEvent::kZoom:
      return DoZoom(event);
    case FWEvent::kUpdate:
      return DoUpdate(event);
    case FWEvent::kActivate:
      return DoActivate(event);
    case FWEvent::kMouseDown:
      return DoMouseDown(event);
    case FWEvent::kMouseUp:
      return DoMouseUp(event);
    case FWEvent::kKeyDown:
      return DoKeyDown(event);
    case FWEvent::kKeyUp:
      return DoKeyUp(event);
    case FWEvent::kAutoKey:
      return DoAutoKey(event);
    default:
      break;
  }
  if (event.window && event.type >= FWEvent::kCut && event.type <= FWEvent::kSelectNone) {
    (event.window->*kEdits[event.type - FWEvent::kCut])(event);
  }
}

void FWEventDispatcher::WalkHandlers(FWEvent& event, bool (FWEventHandler::*operation)(FWEvent&)) {
  FWEventHandler* handler = FirstHandler(event);
  while (handler && !(handler->*operation)(event)) handler = handler->NextHandler(event);
}

void FWEventDispatcher::RestartHelp() {
  helpWindow = nullptr;
  helpStamp = FWTickCount();
}

void FWEventDispatcher::DoMouseDown(FWEvent& event) {
  if (GetModalCount() > 0 && event.window != GetFrontModalDialog()) return FWBeep();
  MakeWindowDocumentCurrent(event);
  MakeFocusIfPossible(event.window);
  WalkHandlers(event, event.IsControl() ? &FWEventHandler::DoContextClick : &FWEventHandler::DoMouseDown);
  RestartHelp();
}

void FWEventDispatcher::DoMouseUp(FWEvent& event) {
  WalkHandlers(event, &FWEventHandler::DoMouseUp);
  RestartHelp();
}

void FWEventDispatcher::DoKeyDown(FWEvent& event) {
  TrackHover();
  WalkHandlers(event, &FWEventHandler::DoKeyDown);
  RestartHelp();
}

void FWEventDispatcher::DoKeyUp(FWEvent& event) {
  TrackHover();
  WalkHandlers(event, &FWEventHandler::DoKeyUp);
  RestartHelp();
}

void FWEventDispatcher::DoAutoKey(FWEvent& event) { WalkHandlers(event, &FWEventHandler::DoAutoKey); }

void FWEventDispatcher::DoIdle(FWEvent& /*event*/) {
  TrackHover();
  RunIdleProcesses();
}

// ---- Windows ----

void FWEventDispatcher::UpdateOtherWindows(const FWWindow* window) {
  TrackHover();
  std::vector<FWWindow*> others;  // some may go on the way
  ListTraversal<FWWindow> list(FWApp::Instance()->GetWindows());
  while (FWWindow* const other = list.Next()) {
    if (other != window) others.push_back(other);
  }
  for (FWWindow* const other : others) {
    if (FWWindow::IsLiveWindow(other)) other->OtherWindowChanged();
  }
}

void FWEventDispatcher::DoResize(FWEvent& event) {
  if (!event.window) return;
  MakeWindowDocumentCurrent(event);
  event.window->Resized();
  UpdateOtherWindows(event.window);
}

void FWEventDispatcher::DoMove(FWEvent& event) {
  if (!event.window) return;
  event.window->Moved();
  UpdateOtherWindows(event.window);
}

void FWEventDispatcher::DoZoom(FWEvent& event) {
  if (!event.window) return;
  event.window->Zoom();
  UpdateOtherWindows(event.window);
}

void FWEventDispatcher::DoActivate(FWEvent& event) {
  if (!event.window) return;
  event.window->Activate(event.message != 0);
  if (event.message != 0) UpdateOtherWindows(nullptr);
}

void FWEventDispatcher::DoUpdate(FWEvent& event) {
  if (!event.window) return;
  std::unique_ptr<FWDrawContext> context = FWDrawContext::BeginUpdate(event.window);
  if (!context) return;
  event.window->Draw(*context);
  FWDrawContext::EndUpdate(event.window, std::move(context));
}

void FWEventDispatcher::PostUpdateEvent(FWWindow* window) {
  FWEvent event(FWEvent::kUpdate, window, 0);
  DoUpdate(event);
}

void FWEventDispatcher::DoWindowPartClick(FWEvent& event) {
  if (!event.window) return;
  FWWindow& window = *event.window;
  MakeWindowDocumentCurrent(event);
  window.ViewMngr().FinishTyping();
  event.message = window.FindPart(event.globalPoint);
  switch (event.message) {
    case FWWindow::kThirdBox:
      if (window.GetPartHandler()) window.GetPartHandler()->PartClicked(event);
      return;
    case FWWindow::kZoomBox:
      if (!window.TrackPart(FWWindow::kZoomBox, event.localPoint)) return;
      window.Select();
      DoZoom(event);
      return MakeFocusIfPossible(&window);
    case FWWindow::kCloseBox:
      if (window.TrackPart(FWWindow::kCloseBox, event.localPoint)) WindowCloseEvent(event);
      return;
  }
  if (window.ContentClick(event) || !window.ActivatesOnClick()) return;
  window.Select();
  window.DragWindow(event);
  MakeFocusIfPossible(&window);
  DoMove(event);
}

void FWEventDispatcher::WindowCloseEvent(FWEvent& event) {
  FWWindow* const window = event.window;
  if (!window) {
    FWReportAssertion("Called WindowCloseEvent on a NULL window", "FWEventDispatcher", 278);
    return;
  }
  const bool hadFocus = window == focusWindow;
  FWWindow* const next = hadFocus ? window->GetNextWindowBelow() : nullptr;

  FWPartHandler* const owner = window->GetPartHandler();
  if (owner ? owner->CanClose() : window->CanClose()) {
    FWApp::Instance()->WindowClosing(window);
    FWDeleteWindow(window);
    event.window = nullptr;
  }
  if (hadFocus) SetFocusWindow(FWWindow::IsLiveWindow(next) ? next : ::GetFrontWindow());
}
