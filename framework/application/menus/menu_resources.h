#pragma once

#include <deque>
#include <string>
#include <vector>

#include "framework/application/menus/commands.h"

class FWPopupMenu;

// Keeps what the descriptions of an 'FMNU' resource refer to.
struct FWMenuResource {
  std::deque<std::vector<FWMenuDescription>> tables;  // its submenus first
  std::deque<std::string> titles;
};

// The items of a resource, with all submenus. Null when it is missing, empty or damaged.
const std::vector<FWMenuDescription>* ReadMenuResource(int32_t id, FWMenuResource& resource,
                                                       FWOpCallback update, FWOpCallback execute,
                                                       bool isPopup);
void InstallMenuResource(int32_t id, FWOpCallback update, FWOpCallback execute);  // as the menu bar
void GetMenuItemText(int32_t id, int32_t item, FWString& out);                    // items count from 1

// Prepares a popup menu that is about to be shown.
class FWMenuPopupPrep {
 public:
  virtual ~FWMenuPopupPrep() = default;
  virtual void Prepare(FWPopupMenu& menu) = 0;
};

// The number of the command that was chosen, or 0. Items count from 1; the first one lies at the point.
// Without one, the menu lies around the mouse.
int32_t PopupMenuTrack(int32_t id, int32_t initialItem, int32_t checkedItem, const FWPoint* point);
int32_t PopupMenuTrackWithPrep(int32_t id, int32_t initialItem, int32_t checkedItem, const FWPoint* point,
                               FWMenuPopupPrep* prep);
bool PopupMenuMeasure(int32_t id, int32_t* width, int32_t* height);
