#pragma once

#include <string_view>

class FWWindow;

// One line of help beside the mouse. There is at most one, and it gets the events first while it is shown.
bool FWShowInfoPopup(std::string_view text);
void FWHideInfoPopup();
bool FWIsInfoPopupShown();
FWWindow* FWGetInfoPopupWindow();  // null when there is none
void FWSetInfoPopupsEnabled(bool areEnabled);
