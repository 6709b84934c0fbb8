#pragma once

#include "framework/application/menus/commands.h"
#include "framework/application/windows/window.h"

struct PopupMenuLevel;

// Shows a menu at any place, and waits until something is chosen or not.
class FWPopupMenu {
 public:
  enum Placement : int32_t {
    kItemAtPoint,     // the initial item's top left corner
    kCentered,        // the whole menu, around the point
    kItemLeftOfPoint  // the initial item's top right corner
  };

  FWPopupMenu(FWOpMenu* menu, bool ownsMenu);
  virtual ~FWPopupMenu();
  FWPopupMenu(const FWPopupMenu&) = delete;

  void SetPlacement(int32_t newPlacement) { placement = newPlacement; }
  FWOpMenu* GetMenu() const { return menu; }

  // The point is in the frame; the index of the initial item is -1 for none. Answers the index that the
  // chosen item has in its own menu, or -1; also while another menu is open.
  int32_t Track(const FWPoint& point, int32_t initialItem, FWUserOp** chosen = nullptr);
  void Measure(int32_t* width, int32_t* height) const;

 private:
  FWOpMenu* const menu;
  const bool ownsMenu;
  int32_t placement = kItemAtPoint;
};

void FWGetKeyEquivalentText(const FWUserOp& item, FWString& out);  // "Cmd-Shift-S"

// One level of an open menu.
class FWPopupWindow : public FWWindow {
 public:
  explicit FWPopupWindow(const PopupMenuLevel& level);
  bool CanBecomeFocus() override { return false; }
  bool Draw(FWDrawContext& context) override;

 private:
  const PopupMenuLevel& level;
};
