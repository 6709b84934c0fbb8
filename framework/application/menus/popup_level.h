#pragma once

#include <list>
#include <memory>

#include "framework/application/menus/commands.h"
#include "framework/foundation/text/text_style.h"

// The text of popup menus, which gives their items their size.
struct PopupMenuFont {
  PopupMenuFont();

  const FWTextStyle style;
  int32_t ascent = 0;
  int32_t itemHeight = 0;  // of an item without an icon
};

class FWWindow;

// One menu of those that are open at once, each beside an item of the one before: where it lies and which of
// its items can be seen.
//
// Its window has a border of 1 around the content. `bounds` of an item count from the corner of the content,
// as if it were not scrolled. Where items are hidden, an arrow takes their place.
struct PopupMenuLevel {
  FWUserOp* menu = nullptr;
  FWRect bounds;       // of the window, in the frame
  int32_t scroll = 0;  // how far the items are moved down
  bool opensLeft = false;
  FWUserOp* highlighted = nullptr;
  std::shared_ptr<FWWindow> window;  // while it is shown

  static constexpr int32_t kArrowHeight = 10;

  FWRect GetContent() const {
    return FWRect(1, 1, bounds.Width() - 1, bounds.Height() - 1);
  }                                                // in the window
  FWRect GetItemRect(const FWUserOp& item) const;  // too
  bool IsItemVisible(const FWUserOp& item) const;
  bool CanScroll(bool isDown) const;
  void Scroll(bool isDown);  // shows one item more
};

// Where to open a menu. The rules are those of FWPopupMenu::Placement.
struct PopupMenuPlace {
  FWPoint point = {};  // in the frame
  int32_t placement = 0;
  int32_t initialItem = -1;
  FWRect room = {};  // of the screen
};
FWRect GetPopupMenuRoom(const FWPoint& point);

// Gives the items their bounds, and answers the size of all.
FWPoint LayOutPopupMenu(const FWUserOp& menu);
PopupMenuLevel PlacePopupMenu(FWUserOp& menu, const PopupMenuPlace& place);
PopupMenuLevel PlaceSubmenu(FWUserOp& submenu, const PopupMenuLevel& parent, const FWRect& room);

bool HasKeyEquivalentText(const FWUserOp& item);

// What lies at a point of the frame: an item that can be chosen, a place that scrolls, or neither.
struct PopupMenuHit {
  enum class Scrolling : uint8_t { none, slow, fast };  // fast beyond the edge of the menu

  PopupMenuLevel* level = nullptr;
  FWUserOp* item = nullptr;
  Scrolling scrolling = Scrolling::none;
  bool scrollsDown = false;

  bool operator==(const PopupMenuHit&) const = default;
};
PopupMenuHit FindPopupMenuHit(std::list<PopupMenuLevel>& levels, const FWPoint& point);
