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

void FWEventManager::Run() {
  FWEvent event;
  while (!isQuitting) {
    try {
      Win32WaitEvent(event);
      FWEventDispatcher::Instance().Dispatch(event);
    } catch (FWException& exception) {
      exception.ReportSorry();
    }
  }
}

// Whether the caller may go on to wait.
static bool TakeMessage(FWEvent& event, bool waits) {
  event.type = FWEvent::kNone;
  FlushOpenDocumentQueue();
  desktop::Message message;
  if (!desktop::Get().messages.Next(message, waits)) return false;
  bool goOn = true;
  Win32TranslateEvent(message, event, goOn);
  return goOn;
}

void Win32WaitEvent(FWEvent& event) {
  while (TakeMessage(event, true) && event.type == FWEvent::kNone) continue;
}

void Win32PollEvent(FWEvent& event) { TakeMessage(event, false); }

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
