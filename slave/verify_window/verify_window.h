#pragma once

#include <string_view>

// A window with the progress of a verification, for programs that have windows. It appears when one takes
// longer than half a second. All this happens on the thread of the windows.

void Jf_UseVerifyWindow();  // from now on Jf_ListFrames calls the four below

void Jf_BeginVerify(std::string_view job);  // nothing while there is one
void Jf_VerifyTick();
void Jf_VerifyStep();
void Jf_EndVerify();
