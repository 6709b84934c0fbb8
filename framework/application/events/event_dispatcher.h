#pragma once

#include <vector>

#include "framework/application/events/event_handler.h"

// Takes each event to those it concerns. Knows which window has the focus, what the mouse is over, and who
// gets everything while something modal runs.
class FWEventDispatcher {
 public:
  static FWEventDispatcher& Instance();  // made on first use
  static void DeleteInstance();
  virtual ~FWEventDispatcher() = default;

  virtual void Dispatch(FWEvent& event);
  virtual void Quit();  // ends the event loop

  virtual void DoMouseDown(FWEvent& event);
  virtual void DoMouseUp(FWEvent& event);
  virtual void DoKeyDown(FWEvent& event);
  virtual void DoKeyUp(FWEvent& event);
  virtual void DoAutoKey(FWEvent& event);
  virtual void DoIdle(FWEvent& event);  // follows the mouse, then runs idle processes
  virtual void DoResize(FWEvent& event);
  virtual void DoMove(FWEvent& event);
  virtual void DoUpdate(FWEvent& event);
  virtual void DoActivate(FWEvent& event);
  virtual void WindowCloseEvent(FWEvent& event);
  virtual void DoZoom(FWEvent& event);
  virtual void DoWindowPartClick(FWEvent& event);

  // The focus window, if it is still shown. Forgets what the mouse is over.
  virtual FWWindow* GetFrontWindow();

  // The focus window is active, and the one that is typed into.
  FWWindow* GetFocusWindow() const { return focusWindow; }
  FWWindow* SetFocusWindow(FWWindow* window);  // answers the one before
  FWWindow* GetKeyWindow();                    // without a focus window, the one in front becomes it
  void MakeFocusIfPossible(FWWindow* window);  // not beside a modal dialog

  // Gets every mouse and key event first. Who sets it puts the one before back, which may be gone by then.
  FWEventHandler* SetModalTarget(FWEventHandler* handler);
  void RestoreModalTarget(FWEventHandler* before);

  FWEventHandler* FirstHandler(FWEvent& event);
  void MakeWindowDocumentCurrent(const FWEvent& event);
  void PostUpdateEvent(FWWindow* window);  // draws it at once
  void UpdateOtherWindows(const FWWindow* window);
  void TrackHover();

  // For what is being deleted. Also after the dispatcher itself.
  static void Forget(const FWEventHandler* handler);
  static void Forget(const FWWindow* window);
  static void Forget(const FWView* view);

 private:
  // The handler's operation for the event, along the chain.
  void WalkHandlers(FWEvent& event, bool (FWEventHandler::*operation)(FWEvent&));
  void RestartHelp();
  void UpdateHelp(bool hasMoved);
  void FollowMouse();

  std::vector<FWEventHandler*> modalTargets;  // the last one rules; null where one was forgotten
  FWWindow* focusWindow = nullptr;

  // Where the mouse is, and where it was last. Both can go while they are told.
  FWWindow* mouseWindow = nullptr;
  FWView* mouseView = nullptr;
  FWWindow* hoverWindow = nullptr;
  FWView* hoverView = nullptr;

  FWPoint lastMouse{-1, -1};
  bool isMoving = false;   // at the last step
  bool helpState = false;  // isMoving, when help was last shown or hidden
  bool isHelpPending = false;
  FWWindow* helpWindow = nullptr;  // whose view showed help last
  int64_t helpStamp = 0;           // ticks
};
