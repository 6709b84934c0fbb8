#pragma once

#include <string>
#include <string_view>

#include "plugins/sdk/host_functions.h"

// The value and the text of a control, whatever kind of control it is.
namespace plugins {

// Whether the plug-in draws the control.
bool IsUserControl(ZqControl* control);

// Items of a pop-up count from 1 here.
int32_t PluginGetControlValue(ZqControl* control);
void PluginSetControlValue(ZqControl* control, int32_t value);

// What an edit text holds, or the title of another control. It is drawn again only when it changes.
std::string PluginGetControlText(ZqControl* control);
void PluginSetControlText(ZqControl* control, std::string_view text);

// A text that is too long for its place ends with dots.
std::string PluginShorten(ZqControl* control, std::string_view text, int32_t width);
void PluginSetFittingText(ZqControl* control, std::string_view text);

void PluginSetControlTitleIfChanged(ZqControl* control, std::string_view title);

void PluginSetControlEnableIfChanged(ZqControl* control, bool isEnabled);

}  // namespace plugins
