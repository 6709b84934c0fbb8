#include "zavuv/special_folders.h"

#include <map>
#include <sstream>

#include "platform/system.h"
#include "zavuv/files.h"

namespace Zavuv {

struct SpecialFolder {
  int32_t base;  // 0 for an absolute path
  FS_Path path;
};

static struct { std::map<int32_t, SpecialFolder> folders; } specialFolders;

void FS_SetSpecialFolder(int32_t id, const FS_Path& path) { FS_SetRelativeSpecialFolder(id, path, 0); }

void FS_SetRelativeSpecialFolder(int32_t id, const FS_Path& relative, int32_t base) {
  specialFolders.folders.try_emplace(id, SpecialFolder{base, relative});
}

void FS_RemoveSpecialFolder(int32_t id) { specialFolders.folders.erase(id); }
void FS_ResetSpecialFolders() { specialFolders.folders.clear(); }

void FS_GetSpecialFolder(int32_t id, FS_Path& out) {
  const auto found = specialFolders.folders.find(id);
  if (found == specialFolders.folders.end()) return out.Clear();
  const SpecialFolder& folder = found->second;
  if (folder.base == 0) {
    out = folder.path;
    return;
  }
  FS_GetSpecialFolder(folder.base, out);
  if (out.CountNames() > 0) FS_Path::SetRelative(out, folder.path, out);
}

FS_Path FS_GetSpecialFolder(int32_t id) {
  FS_Path path;
  FS_GetSpecialFolder(id, path);
  return path;
}

// The system's own path, in which only a slash separates.
static FS_Path ProgramFile() {
  FS_Path path;
  std::istringstream text(platform::ProgramPath());
  for (std::string name; std::getline(text, name, '/');) path.AppendName(name);
  path.SetFileType(path.GetImpliedFileType());
  return path;
}

int32_t FS_InitSpecialFolders() {
  FS_Path path = ProgramFile();
  FS_SetSpecialFolder(kFS_ProgramFile, path);
  path.RemoveLastName();
  FS_SetSpecialFolder(kFS_ProgramFolder, path);
  path.AppendName("Preferences");
  FS_SetSpecialFolder(kFS_Preferences, path);
  FS_SetSpecialFolder(kFS_SlaveLinkPreferences, path);
  FS_CreateDirectory(path);
  path.RemoveLastName();
  path.AppendName("Temp");
  FS_SetSpecialFolder(kFS_Temp, path);
  FS_CreateDirectory(path);
  return kFS_Success;
}

}  // namespace Zavuv
