#pragma once

#include <string>
#include <string_view>

#include "zavuv/path.h"

// What lies in the program folder.

std::string GetProgramPath();
Zavuv::FS_Path GetSocketsFolder();  // of plug-ins

// The control file that is rendered without being named. The network slave leaves its jobs there.
constexpr std::string_view GetControlFileName() { return "Pellix.pxq"; }
Zavuv::FS_Path GetControlFilePath();
bool ControlFileExists();

Zavuv::FS_Path GetPrefsFilePath();
