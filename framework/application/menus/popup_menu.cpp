#include "framework/application/menus/popup_menu.h"

#include <utility>

#include "framework/application/menus/popup_drawing.h"
#include "framework/application/menus/popup_tracking.h"
#include "framework/desktop/desktop.h"

// ---- The window of a level ----

FWPopupWindow::FWPopupWindow(const PopupMenuLevel& level) : FWWindow(kPopup), level(level) {
  SetSelectOnClick(false);
  SetFrameOffsetH(0);
  SetFrameOffsetV(0);
}

bool FWPopupWindow::Draw(FWDrawContext& context) {
  DrawPopupMenuLevel(context, level);
  return true;
}

// ---- The menu ----

FWPopupMenu::FWPopupMenu(FWOpMenu* menu, bool ownsMenu) : menu(menu), ownsMenu(ownsMenu) {}

FWPopupMenu::~FWPopupMenu() {
  if (ownsMenu) delete menu;
}

int32_t FWPopupMenu::Track(const FWPoint& point, int32_t initialItem, FWUserOp** chosen) {
  static bool isTracking = false;
  if (chosen) *chosen = nullptr;
  if (isTracking || !menu->GetFirstItem() || !desktop::Get().native->HasPerson()) return -1;

  struct Guard {
    Guard() { isTracking = true; }
    ~Guard() { isTracking = false; }
  } const guard;
  const FWRect room = GetPopupMenuRoom(point);
  const PopupMenuPlace place{point, placement, initialItem, room};
  FWUserOp* const item = PopupMenuTracking(room).Run(PlacePopupMenu(*menu, place));
  if (chosen) *chosen = item;
  return item ? item->GetIndex() : -1;
}

void FWPopupMenu::Measure(int32_t* width, int32_t* height) const {
  const FWRect room = GetPopupMenuRoom({});
  const FWRect content = PlacePopupMenu(*menu, {.room = room}).GetContent();
  *width = content.Width();
  *height = content.Height();
}
