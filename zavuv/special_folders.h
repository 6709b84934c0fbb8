#pragma once

#include "zavuv/path.h"

namespace Zavuv {

enum FS_SpecialFolder : int32_t {
  kFS_ProgramFile = -1,
  kFS_ProgramFolder = -2,
  kFS_Preferences = -3,
  kFS_Temp = -4,
  kFS_SlaveLinkPreferences = -5,  // the same folder as the preferences
};

void FS_GetSpecialFolder(int32_t id, FS_Path& out);  // empty when there is none
FS_Path FS_GetSpecialFolder(int32_t id);

// The first definition of a folder stays.
void FS_SetSpecialFolder(int32_t id, const FS_Path& path);
void FS_SetRelativeSpecialFolder(int32_t id, const FS_Path& relative, int32_t base);
void FS_RemoveSpecialFolder(int32_t id);
void FS_ResetSpecialFolders();

int32_t FS_InitSpecialFolders();  // defines those above and makes the missing ones

}  // namespace Zavuv
