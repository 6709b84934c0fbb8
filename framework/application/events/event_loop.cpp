#include "framework/application/events/event_loop.h"

#include <memory>

#include "framework/application/documents/open_documents.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/exceptions.h"

// ---- The loop ----

static std::unique_ptr<FWEventManager> manager;

FWEventManager& FWEventManager::Instance() {
  if (!manager) manager = std::make_unique<FWEventManager>();
  return *manager;
}

void DeleteEventManager() { manager.reset(); }

// Whether there was one.
static bool TakeMessage(FWEvent& event, bool waits, bool& goOn) {
  event.type = FWEvent::kNone;
  FlushOpenDocumentQueue();
  desktop::Message message;
  if (!desktop::Get().messages.Next(message, waits)) return false;
  Win32TranslateEvent(message, event, goOn);
  return true;
}

// The same, with its event dispatched.
static bool HandleMessage(bool waits) try {
  FWEvent event;
  bool goOn = true;
  if (!TakeMessage(event, waits, goOn)) return false;
  FWEventDispatcher::Instance().Dispatch(event);
  return true;
} catch (FWException& exception) {
  exception.ReportSorry();
  return true;
}

// The flag counts, not the message that tells of it: a loop inside a timer or a command may have taken that.
void FWEventManager::Run() {
  while (!isQuitting) DispatchNext();
}

void FWEventManager::DispatchNext() { HandleMessage(true); }

void FWEventManager::DispatchPending() {
  constexpr int32_t kMost = 1000;  // a timer that takes longer than its period is always pending
  for (int32_t count = 0; count < kMost && HandleMessage(false); ++count) continue;
}

void Win32WaitEvent(FWEvent& event) {
  bool goOn = true;
  while (TakeMessage(event, true, goOn) && goOn && event.type == FWEvent::kNone) continue;
}

void Win32WaitMessage(FWEvent& event) {
  bool goOn = true;
  TakeMessage(event, true, goOn);
}

void Win32PollEvent(FWEvent& event) {
  bool goOn = true;
  TakeMessage(event, false, goOn);
}

bool Win32EventAvailable(int32_t type) {
  using Kind = desktop::Message::Kind;
  desktop::MessageQueue& messages = desktop::Get().messages;
  switch (type) {
    case FWEvent::kUpdate:
      return messages.IsWaiting(Kind::repaint);
    case FWEvent::kMouseDown:
      return messages.IsWaiting(Kind::mouseDown);
    case FWEvent::kMouseUp:
      return messages.IsWaiting(Kind::mouseUp);
    case FWEvent::kKeyDown:
      return messages.IsWaiting(Kind::keyDown);
    case FWEvent::kKeyUp:
      return messages.IsWaiting(Kind::keyUp);
    default:
      return false;
  }
}

void WakeEventLoop() { desktop::Get().messages.PostWake(); }

// ---- Windows in the frame ----

FWWindow* GetFrontWindow() {
  const desktop::WindowTree& windows = desktop::Get().windows;
  for (desktop::WindowID id = windows.Top(); id != desktop::kFrame; id = windows.NextBelow(id)) {
    FWWindow* const window = FWWindow::FWWindowFromHWND(id);
    if (window && window->IsVisible()) return window;
  }
  return nullptr;
}

FWWindow* FindWindowAtPoint(const FWPoint& point) {
  const desktop::WindowTree& windows = desktop::Get().windows;
  desktop::WindowID id = windows.At(FWScalePoint(point));
  while (windows.Parent(id) != desktop::kFrame) id = windows.Parent(id);
  return id == desktop::kFrame ? nullptr : FWWindow::FWWindowFromHWND(id);
}
