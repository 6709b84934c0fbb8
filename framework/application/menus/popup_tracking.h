#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "framework/application/events/timers.h"
#include "framework/application/menus/popup_level.h"
#include "framework/desktop/desktop.h"

// Shows a menu and its submenus, follows the mouse over them, and finds what it chooses. Meanwhile no other
// window gets input, or draws itself.
class PopupMenuTracking {
 public:
  explicit PopupMenuTracking(const FWRect& room) : room(room) {}
  ~PopupMenuTracking();
  PopupMenuTracking(const PopupMenuTracking&) = delete;

  FWUserOp* Run(const PopupMenuLevel& menu);  // null when nothing was chosen

 private:
  class Timer final : public FWIdleTimer {
   public:
    explicit Timer(std::function<void()> action) : action(std::move(action)) {}
    void Fire() override { action(); }

   private:
    const std::function<void()> action;
  };

  void Open(const PopupMenuLevel& level);
  void OpenSubmenu();
  void CloseAbove(const PopupMenuLevel& level);
  PopupMenuLevel* FindOpenSubmenu(const FWUserOp* item);

  void TakeMessage(const desktop::Message& message);
  void MoveMouse(const FWPoint& point);
  void Release();
  void HandleMeanwhile(const desktop::Message& message);

  void FollowMouse();
  void AimForSubmenu(PopupMenuHit& newHit);
  void EnterLevel(const PopupMenuHit& newHit);
  void LeaveLevel(PopupMenuLevel& level);
  void SetScrolling(const PopupMenuHit& newHit);
  void Scroll();

  const FWRect room;  // where menus may lie
  std::list<PopupMenuLevel> levels;
  PopupMenuHit hit;  // as of the last move
  FWPoint start, mouse, mouseBefore;
  bool isDone = false;
  bool canBeClick = true;         // which leaves the menu open,
  bool staysOpen = false;         // as one did
  bool isAiming = false;          // the mouse may be on its way into the newest menu
  std::vector<FWWindow*> others;  // that wait to be drawn
  desktop::PostponedMessages postponed{desktop::Get().messages};

  Timer clickTimer{[this] { canBeClick = false; }};
  Timer restTimer{[this] { hit = {}, isDone = true; }};  // nobody wants the open menu
  Timer submenuTimer{[this] { OpenSubmenu(); }};
  Timer aimTimer{[this] { isAiming = false, FollowMouse(); }};
  Timer scrollTimer{[this] { Scroll(); }};
};
