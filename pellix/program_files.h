#pragma once

#include <string>

#include "zavuv/path.h"

// What lies in the program folder.

std::string GetProgramPath();
Zavuv::FS_Path GetSocketsFolder();  // of plug-ins

Zavuv::FS_Path GetPrefsFilePath();
