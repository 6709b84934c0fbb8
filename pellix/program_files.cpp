#include "pellix/program_files.h"

#include "zavuv/special_folders.h"

using namespace Zavuv;

std::string GetProgramPath() { return FS_GetSpecialFolder(kFS_ProgramFile).FileText(); }
FS_Path GetSocketsFolder() { return FS_GetSpecialFolder(kFS_ProgramFolder) / "Zq Sockets"; }
FS_Path GetPrefsFilePath() { return FS_GetSpecialFolder(kFS_Preferences) / "Pellix Preferences"; }
