#include "pellix/program_files.h"

#include "pellix/link/job_file.h"
#include "zavuv/files.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;

static FS_Path PathIn(FS_SpecialFolder folder, std::string_view name) {
  FS_Path path;
  FS_GetSpecialFolder(folder, path);
  path.AppendName(name);
  return path;
}

std::string GetProgramPath() {
  FS_Path path;
  FS_GetSpecialFolder(kFS_ProgramFile, path);
  return path.FileText();
}

FS_Path GetSocketsFolder() { return PathIn(kFS_ProgramFolder, "Zq Sockets"); }
bool ControlFileExists() { return FS_FileExists(GetControlFilePath()); }
FS_Path GetPrefsFilePath() { return PathIn(kFS_Preferences, "Pellix Preferences"); }
