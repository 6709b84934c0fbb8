#include "framework/application/menus/popup_level.h"

#include <algorithm>
#include <ranges>

#include "framework/application/events/event.h"
#include "framework/application/menus/popup_menu.h"
#include "framework/foundation/pictures/screens.h"

// ---- Items ----

PopupMenuFont::PopupMenuFont() : style(FWTextStyle().OrInternational()) {
  const FWFontMetrics metrics = style.GetFontMetrics();
  ascent = metrics.ascent;
  itemHeight = ascent + metrics.descent + metrics.leading + 2;
}

bool HasKeyEquivalentText(const FWUserOp& item) { return item.GetKey() != 0 && item.GetKey() != char(255); }

void FWGetKeyEquivalentText(const FWUserOp& item, FWString& out) {
  out = "Cmd-";
  if (item.GetKeyModifiers() & FWEvent::kOption) out += "Opt-";
  if (item.GetKeyModifiers() & FWEvent::kShift) out += "Shift-";
  out += item.GetKey();
}

static int32_t GetItemHeight(const FWUserOp& item, const PopupMenuFont& font) {
  if (item.HasFlags(FWUserOp::kSeparator)) return 6;
  return item.GetIcon() ? std::max(item.GetIcon()->GetHeight() + 2, font.itemHeight) : font.itemHeight;
}

static int32_t GetItemWidth(const FWUserOp& item, const PopupMenuFont& font) {
  if (item.HasFlags(FWUserOp::kSeparator)) return 0;
  int32_t width = font.style.MeasureText(item.GetTitle()) + 19;
  if (item.HasFlags(FWUserOp::kMenu)) width += 8;
  if (item.GetIcon()) width += item.GetIcon()->GetWidth() + 4;
  if (!HasKeyEquivalentText(item)) return width;
  FWDynamicString key;
  FWGetKeyEquivalentText(item, key);
  return width + font.style.MeasureText(key) + 8;
}

FWPoint LayOutPopupMenu(const FWUserOp& menu) {
  const PopupMenuFont font;
  int32_t width = 10, height = 0;
  for (FWUserOp* item = menu.GetFirstItem(); item; item = item->GetNext()) {
    width = std::max(width, GetItemWidth(*item, font));
    item->bounds.Set(0, height, 0, height + GetItemHeight(*item, font));
    height = item->bounds.bottom;
  }
  for (FWUserOp* item = menu.GetFirstItem(); item; item = item->GetNext())
    item->bounds.right = int16_t(width);
  FWPoint size;
  size.Set(width, std::max(height, 4));
  return size;
}

// ---- What can be seen ----

FWRect PopupMenuLevel::GetItemRect(const FWUserOp& item) const {
  const int32_t top = 1 + scroll + item.bounds.top;
  return FWRect(1, top, bounds.Width() - 1, top + item.bounds.Height());
}

bool PopupMenuLevel::CanScroll(bool isDown) const {
  if (!isDown) return scroll < 0;
  const FWUserOp* const last = menu->GetLastItem();
  return last && GetItemRect(*last).bottom > GetContent().bottom;
}

bool PopupMenuLevel::IsItemVisible(const FWUserOp& item) const {
  const FWRect rect = GetItemRect(item), content = GetContent();
  return rect.top >= content.top + (CanScroll(false) ? kArrowHeight : 0) &&
         rect.bottom <= content.bottom - (CanScroll(true) ? kArrowHeight : 0);
}

void PopupMenuLevel::Scroll(bool isDown) {
  if (!CanScroll(isDown)) return;
  const FWRect content = GetContent();
  const FWUserOp* next = menu->GetFirstItem();  // the one to show
  if (isDown) {
    while (next->GetNext() && GetItemRect(*next).bottom <= content.bottom - kArrowHeight)
      next = next->GetNext();
    const int32_t hidden = GetItemRect(*menu->GetLastItem()).bottom - content.bottom;
    scroll -= std::min<int32_t>(next->bounds.Height(), hidden);
  } else {
    while (next->GetNext() && GetItemRect(*next->GetNext()).top < content.top + kArrowHeight) {
      next = next->GetNext();
    }
    scroll = std::min(scroll + next->bounds.Height(), 0);
  }
}

// ---- Place ----

FWRect GetPopupMenuRoom(const FWPoint& point) {
  const FWScreenInfo* const screen = FWGetNearestScreen(point);
  FWRect room = screen ? screen->usableBounds : FWRect(0, 0, INT16_MAX, INT16_MAX);
  room.Expand(-6);
  return room;
}

// Into the room: cut, where it is too large, to whole items, then moved.
static FWRect FitIntoRoom(FWRect rect, const FWRect& room) {
  const int32_t itemHeight = std::max(PopupMenuFont().itemHeight, 1);
  if (rect.Width() > room.Width()) rect.right = int16_t(rect.left + room.Width());
  if (rect.Height() > room.Height()) {
    rect.bottom = int16_t(rect.top + room.Height() / itemHeight * itemHeight);
  }
  rect.Offset(std::max(room.left - rect.left, 0), std::max(room.top - rect.top, 0));
  rect.Offset(std::min(room.right - rect.right, 0), std::min(room.bottom - rect.bottom, 0));
  return rect;
}

static FWUserOp* FindInitialItem(const FWUserOp& menu, int32_t index) {
  if (index < 0) return nullptr;
  FWUserOp* const item = menu.GetItem(index);
  return item ? item : menu.GetFirstItem();
}

PopupMenuLevel PlacePopupMenu(FWUserOp& menu, const PopupMenuPlace& place) {
  const FWPoint size = LayOutPopupMenu(menu);
  const FWUserOp* const initial = FindInitialItem(menu, place.initialItem);
  const bool isCentered = place.placement == FWPopupMenu::kCentered;
  int32_t left = place.point.h, top = place.point.v - (initial ? initial->bounds.top : 0);
  if (isCentered) {
    left -= size.h / 2;
    top = place.point.v - size.v / 2;
  } else if (place.placement == FWPopupMenu::kItemLeftOfPoint) {
    left -= size.h;
  }
  PopupMenuLevel level;
  level.menu = &menu;
  level.bounds = FitIntoRoom(FWRect(left, top, left + size.h, top + size.v), place.room);
  if (initial && !isCentered) level.scroll = top - level.bounds.top;  // it stays at the point
  level.bounds.Expand(1);
  if (!initial) return level;

  const bool isBelow = level.GetItemRect(*initial).bottom > level.bounds.Height() / 2;
  while (!level.IsItemVisible(*initial) && level.CanScroll(isBelow)) level.Scroll(isBelow);
  return level;
}

// To the side to which the others have opened, as long as there is room.
PopupMenuLevel PlaceSubmenu(FWUserOp& submenu, const PopupMenuLevel& parent, const FWRect& room) {
  const FWRect item = parent.GetItemRect(submenu);
  const int32_t width = LayOutPopupMenu(submenu).h;
  const int32_t toRight = parent.bounds.left + item.right - 2, toLeft = parent.bounds.left + item.left + 2;
  const bool fitsRight = toRight + width <= room.right, fitsLeft = toLeft - width >= room.left;
  const bool opensLeft = parent.opensLeft ? fitsLeft || !fitsRight : !fitsRight && fitsLeft;

  PopupMenuPlace place{.placement = opensLeft ? FWPopupMenu::kItemLeftOfPoint : FWPopupMenu::kItemAtPoint,
                       .room = room};
  place.point.Set(opensLeft ? toLeft : toRight, parent.bounds.top + item.top);
  PopupMenuLevel level = PlacePopupMenu(submenu, place);
  level.opensLeft = opensLeft;
  return level;
}

// ---- The mouse ----

static PopupMenuHit FindHitInside(PopupMenuLevel& level, int32_t v) {
  const FWRect content = level.GetContent();
  PopupMenuHit hit{.level = &level};
  const bool isBelow = v >= content.bottom - PopupMenuLevel::kArrowHeight;
  const bool isAbove = v < content.top + PopupMenuLevel::kArrowHeight;
  if ((isBelow && level.CanScroll(true)) || (isAbove && level.CanScroll(false))) {
    hit.scrolling = PopupMenuHit::Scrolling::slow;
    hit.scrollsDown = isBelow && level.CanScroll(true);
    return hit;
  }
  for (FWUserOp* item = level.menu->GetFirstItem(); item; item = item->GetNext()) {
    const FWRect rect = level.GetItemRect(*item);
    if (v < rect.top || v >= rect.bottom || !level.IsItemVisible(*item)) continue;
    if (!(item->GetFlags() & (FWUserOp::kSeparator | FWUserOp::kDisabled))) hit.item = item;
  }
  return hit;
}

PopupMenuHit FindPopupMenuHit(std::list<PopupMenuLevel>& levels, const FWPoint& point) {
  for (PopupMenuLevel& level : levels | std::views::reverse) {
    if (level.bounds.Contains(point)) return FindHitInside(level, point.v - level.bounds.top);
  }
  for (PopupMenuLevel& level : levels | std::views::reverse) {
    if (point.h < level.bounds.left || point.h >= level.bounds.right) continue;
    const bool isBelow = point.v >= level.bounds.bottom - 1;
    if (!level.CanScroll(isBelow)) return {};
    return {.level = &level, .scrolling = PopupMenuHit::Scrolling::fast, .scrollsDown = isBelow};
  }
  return {};
}
