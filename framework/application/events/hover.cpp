#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/info_popup.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/text/text.h"

// How long the mouse rests before there is help, in ticks. Next to a view that has just shown some, the
// person is reading.
static constexpr int64_t kHelpDelay = 60, kNextHelpDelay = 10;

static FWView* FindViewAt(FWWindow& window, FWPoint point) {
  window.GlobalToLocal(&point);
  return window.ViewMngr().HitTest(point, true);
}

void FWEventDispatcher::TrackHover() {
  const FWPoint mouse = FWGetMouse();
  mouseWindow = FindWindowAtPoint(mouse);
  mouseView = mouseWindow ? FindViewAt(*mouseWindow, mouse) : nullptr;

  const bool hasMoved = mouse != lastMouse;
  UpdateHelp(hasMoved);
  if (hasMoved) lastMouse = mouse;
  FollowMouse();
}

void FWEventDispatcher::UpdateHelp(bool hasMoved) {
  if (hasMoved != isMoving && !FWButtonDown()) {
    helpStamp = FWTickCount();
    isHelpPending = true;
    isMoving = hasMoved;
  }
  if (!isHelpPending || hasMoved == helpState) return;
  const int64_t restDelay = mouseWindow && mouseWindow == helpWindow ? kNextHelpDelay : kHelpDelay;
  if (FWTickCount() - helpStamp < (hasMoved ? 0 : restDelay) || FWButtonDown()) return;

  isHelpPending = false;
  helpState = hasMoved;
  bool isAnswered = false;
  if (mouseView) {
    isAnswered = hasMoved ? mouseView->HideHelp() : mouseView->ShowHelp();
  } else if (mouseWindow) {
    isAnswered = hasMoved ? mouseWindow->HideHelp() : mouseWindow->ShowHelp();
  }
  if (isAnswered) {
    helpWindow = mouseWindow;
  } else if (hasMoved) {
    FWHideInfoPopup();  // the mouse is over no window where this was it
  }
}

void FWEventDispatcher::FollowMouse() {
  if (!mouseWindow) return;
  if (mouseView != hoverView) {
    if (hoverView) hoverView->MouseLeave();
    hoverView = mouseView;
    if (hoverView) {
      hoverView->MouseEnter();
      return;
    }
  } else if (hoverView) {
    hoverView->MouseWithin();
    return;
  }

  if (mouseWindow && mouseWindow == hoverWindow) {
    hoverWindow->MouseInWindow();
    return;
  }
  if (hoverWindow) hoverWindow->MouseLeaveWindow();
  hoverWindow = mouseWindow;
  if (hoverWindow) hoverWindow->MouseEnterWindow();
}
