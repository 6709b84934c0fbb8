#include "framework/application/menus/popup_tracking.h"

#include <algorithm>
#include <cstdlib>

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/menus/popup_drawing.h"
#include "framework/application/menus/popup_menu.h"
#include "framework/desktop/desktop.h"

// Milliseconds.
static constexpr int32_t kClickTime = 500, kRestTime = 10000, kSubmenuDelay = 350, kAimTime = 1500;
static constexpr int32_t kSlowScrolling = 300, kFastScrolling = 30;

// ---- Drawing ----

static void Redraw(const PopupMenuLevel& level, const FWUserOp* item) {
  if (!item || !level.IsItemVisible(*item)) return;
  FWDrawContext context(level.window.get());
  DrawPopupMenuItem(context, level, *item);
  context.Flush();
}

static FWUserOp* ClearHighlight(PopupMenuLevel& level) {  // answers who had it
  if (level.highlighted) level.highlighted->SetFlags(FWUserOp::kHighlighted, false);
  return std::exchange(level.highlighted, nullptr);
}

static void Highlight(PopupMenuLevel& level, FWUserOp* item) {
  Redraw(level, ClearHighlight(level));
  level.highlighted = item;
  if (item) item->SetFlags(FWUserOp::kHighlighted, true);
  Redraw(level, item);
}

static void Flash(PopupMenuLevel& level) {
  constexpr int32_t kTicks = 4;
  FWUserOp* const item = level.highlighted;
  for (int32_t i = 0; i < 3; ++i) {
    Highlight(level, nullptr);
    FWDelay(kTicks);
    Highlight(level, item);
    FWDelay(kTicks);
  }
}

// ---- Levels ----

void PopupMenuTracking::Open(const PopupMenuLevel& newLevel) {
  PopupMenuLevel& level = levels.emplace_back(newLevel);
  for (FWUserOp* item = level.menu->GetFirstItem(); item; item = item->GetNext()) {
    item->SetFlags(FWUserOp::kHighlighted, false);
  }
  level.window = std::shared_ptr<FWWindow>(new FWPopupWindow(level), FWDeleteWindow);
  level.window->CreateInRect(nullptr, level.bounds);
  level.window->Show();
  level.window->Update();
}

void PopupMenuTracking::OpenSubmenu() {
  if (!hit.level || !hit.item || !hit.item->GetFirstItem()) return;
  CloseAbove(*hit.level);
  Open(PlaceSubmenu(*hit.item, *hit.level, room));
  isAiming = true;
  aimTimer.StartOneShot(kAimTime);
}

void PopupMenuTracking::CloseAbove(const PopupMenuLevel& level) {
  while (&levels.back() != &level) {
    ClearHighlight(levels.back());
    levels.pop_back();
    isAiming = false;
  }
}

PopupMenuLevel* PopupMenuTracking::FindOpenSubmenu(const FWUserOp* item) {
  const auto found = std::ranges::find(levels, item, &PopupMenuLevel::menu);
  return found == levels.end() ? nullptr : &*found;
}

// ---- Following the mouse ----

// Across other items, into the menu that has just opened beside one.
void PopupMenuTracking::AimForSubmenu(PopupMenuHit& newHit) {
  if (!isAiming) return;
  const PopupMenuLevel& submenu = levels.back();
  PopupMenuLevel& parent = *std::prev(levels.end(), 2);
  const bool isNearer = submenu.opensLeft ? mouse.h <= mouseBefore.h : mouse.h >= mouseBefore.h;
  isAiming = newHit.level == &parent && (newHit.item == submenu.menu || isNearer) &&
             mouse.v >= submenu.bounds.top && mouse.v < submenu.bounds.bottom;
  if (isAiming) newHit = {.level = &parent, .item = submenu.menu};
}

void PopupMenuTracking::FollowMouse() {
  PopupMenuHit newHit = FindPopupMenuHit(levels, mouse);
  AimForSubmenu(newHit);
  SetScrolling(newHit);
  if (newHit.level) {
    EnterLevel(newHit);
  } else if (hit.level) {
    LeaveLevel(*hit.level);
  }
  hit = newHit;
}

void PopupMenuTracking::EnterLevel(const PopupMenuHit& newHit) {
  PopupMenuLevel* const submenu = FindOpenSubmenu(newHit.item);
  const bool isSame = newHit.level == hit.level && newHit.item == newHit.level->highlighted;
  if (isSame && newHit.scrolling == PopupMenuHit::Scrolling::none) return;
  CloseAbove(submenu ? *submenu : *newHit.level);
  if (submenu) Highlight(*submenu, nullptr);
  if (newHit.item != newHit.level->highlighted) Highlight(*newHit.level, newHit.item);
  if (newHit.item && newHit.item->HasFlags(FWUserOp::kMenu) && !submenu) {
    submenuTimer.StartOneShot(kSubmenuDelay);
  } else {
    submenuTimer.Stop();
  }
}

void PopupMenuTracking::LeaveLevel(PopupMenuLevel& level) {
  CloseAbove(level);
  Highlight(level, nullptr);
  submenuTimer.Stop();
}

void PopupMenuTracking::SetScrolling(const PopupMenuHit& newHit) {
  if (newHit.scrolling == PopupMenuHit::Scrolling::none) return scrollTimer.Stop();
  const bool isSame =
      newHit.level == hit.level && newHit.scrolling == hit.scrolling && newHit.scrollsDown == hit.scrollsDown;
  if (isSame) return;
  const bool isSlow = newHit.scrolling == PopupMenuHit::Scrolling::slow;
  scrollTimer.StartPeriodic(isSlow ? kSlowScrolling : kFastScrolling);
}

void PopupMenuTracking::Scroll() {
  hit.level->Scroll(hit.scrollsDown);
  FWDrawContext context(hit.level->window.get());
  DrawPopupMenuLevel(context, *hit.level);
  FollowMouse();
}

// ---- Messages ----

void PopupMenuTracking::MoveMouse(const FWPoint& point) {
  mouseBefore = std::exchange(mouse, point);
  FollowMouse();
}

void PopupMenuTracking::Release() {
  staysOpen = canBeClick && std::abs(mouse.h - start.h) <= 1 && std::abs(mouse.v - start.v) <= 1;
  isDone = !staysOpen;
  canBeClick = false;
  if (staysOpen) restTimer.StartOneShot(kRestTime);
}

// Only menus draw themselves now. What else needs it is erased, and drawn at the end.
void PopupMenuTracking::HandleMeanwhile(const desktop::Message& message) {
  FWEvent event;
  bool goOn = true;
  Win32TranslateEvent(message, event, goOn);
  if (event.type != FWEvent::kUpdate) return;
  if (event.window->GetKind() == FWWindow::kPopup) return FWEventDispatcher::Instance().Dispatch(event);
  FWDrawContext::EndUpdate(event.window, FWDrawContext::BeginUpdate(event.window));
  others.push_back(event.window);
}

void PopupMenuTracking::TakeMessage(const desktop::Message& message) {
  using Kind = desktop::Message::Kind;
  switch (message.kind) {
    case Kind::mouseDown:
      canBeClick = false;
      return MoveMouse(FWPointInFrame(message.inFrame));
    case Kind::mouseUp:
      MoveMouse(FWPointInFrame(message.inFrame));
      return Release();
    case Kind::mouseMoved:
      if (staysOpen) restTimer.StartOneShot(kRestTime);
      return MoveMouse(FWPointInFrame(message.inFrame));
    case Kind::timer:
      return Win32FireTimer(message.number);
    case Kind::repaint:
    case Kind::sentToBack:
    case Kind::broughtToFront:
      return HandleMeanwhile(message);
    case Kind::closeFrame:
    case Kind::filesDropped:
    case Kind::menuCommand:
    case Kind::quit:
      hit = {};
      isDone = true;
      return postponed.Offer(message);
    default:
      return postponed.Offer(message);
  }
}

// ---- The whole ----

FWUserOp* PopupMenuTracking::Run(const PopupMenuLevel& menu) {
  start = mouse = mouseBefore = FWGetMouse();
  Open(menu);
  clickTimer.StartOneShot(kClickTime);
  FollowMouse();
  while (!isDone) {
    desktop::Message message;
    if (desktop::Get().messages.Next(message, true)) TakeMessage(message);
  }
  FWUserOp* const chosen = hit.level ? hit.level->highlighted : nullptr;
  if (chosen && !chosen->HasFlags(FWUserOp::kMenu)) Flash(*hit.level);
  return chosen;
}

PopupMenuTracking::~PopupMenuTracking() {
  for (PopupMenuLevel& level : levels) ClearHighlight(level);
  for (FWWindow* const other : others) {
    if (FWWindow::IsLiveWindow(other)) other->InvalRect(nullptr);
  }
}
