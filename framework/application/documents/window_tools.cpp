#include "framework/application/documents/window_tools.h"

#include "framework/application/documents/app.h"
#include "framework/application/drawing/draw_context.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/screen_outline.h"
#include "framework/application/windows/window.h"

bool IsFrameworkWindow(desktop::WindowID window) { return FWWindow::FWWindowFromHWND(window) != nullptr; }

FWWindow* FindWindowOfKind(int32_t kind) {
  FWWindow* window = GetFrontWindow();
  while (window && window->GetKind() != kind) window = window->GetNextWindowBelow();
  return window;
}

FWWindow* FindLastWindowOfKind(int32_t kind) {
  FWWindow* last = FindWindowOfKind(kind);
  FWWindow* next = last;
  while (next && next->GetKind() == kind) {
    last = next;
    next = next->GetNextWindowBelow();
  }
  return last;
}

FWWindow* PickWindow(FWEventHandler* handler) {
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  FWEventHandler* const before = dispatcher.SetModalTarget(handler);
  FWEvent event;
  do {
    Win32WaitEvent(event);
    dispatcher.Dispatch(event);
  } while (event.type != FWEvent::kKeyDown && event.type != FWEvent::kMouseDown &&
           !FWEventManager::Instance().QuitRequested());
  dispatcher.RestoreModalTarget(before);
  return event.type == FWEvent::kMouseDown ? FindWindowAtPoint(event.globalPoint) : nullptr;
}

void DragOutline(FWRect* rect, const FWPoint& start) {
  const FWRect first = *rect;
  FWScreenOutline outline(first);
  outline.Show();
  while (FWStillDown()) {
    const FWPoint mouse = FWGetMouse();
    *rect = first;
    rect->Offset(mouse.h - start.h, mouse.v - start.v);
    outline.SetRect(*rect);
  }
}

void DrawWindowMap(FWDrawContext& context) {
  constexpr int32_t kMapWidth = 160, kMapPlace = 200;
  const FWScreenInfo* const main = FWFindMainScreen();
  if (!main || main->bounds.IsEmpty()) return;
  const float scale = float(kMapWidth) / float(main->bounds.Width());
  const auto place = [&](FWRect rect) {
    rect.Scale(scale);
    rect.Offset(kMapPlace, kMapPlace);
    return rect;
  };

  context.FrameRect(place(main->bounds));
  ListTraversal<FWWindow> windows(FWApp::Instance()->GetWindows());
  while (const FWWindow* const window = windows.Next()) {
    FWRect title = place(window->GetBoundsInFrame());
    context.FrameRect(title);
    title.bottom = int16_t(title.top + 5);
    context.FillRectWithColor(title, FWColor(255, 82, 82, 82));
  }
}
