#include "zavuv/folder_walks.h"

#include "platform/folders.h"
#include "zavuv/files.h"

namespace Zavuv {

// The names are real ones and are never parsed: they may hold a backslash.
template <class Action>
static void ForEachEntry(const FS_Path& folder, bool isFolder, Action& action) {
  FS_Path path = folder;
  for (const platform::FolderEntry& entry : platform::ListFolder(folder.FolderText().c_str())) {
    if (entry.isFolder != isFolder) continue;
    path.AppendName(entry.name);
    path.SetFileType(path.GetImpliedFileType());
    action.Do(path);
    path.RemoveLastName();
  }
}

void FS_ForEachFile(const FS_Path& folder, FS_FileAction& action) { ForEachEntry(folder, false, action); }
void FS_ForEachDirectory(const FS_Path& folder, FS_DirectoryAction& action) {
  ForEachEntry(folder, true, action);
}

void FS_DeleteSubFolders(const FS_Path& folder) {
  FS_ThrowError(FS_ErrorOf(platform::RemoveSubFolders(folder.FolderText().c_str())));
}

// Others may make the same folders meanwhile. Theirs are as good, and are not ours to remove.
void FS_CreateDirectoryPath(const FS_Path& path) {
  std::vector<FS_Path> created;
  FS_Path level;
  for (size_t i = 0; i < path.CountNames(); ++i) {
    level.AppendName(path.GetName(i));
    if (FS_DirectoryExists(level)) continue;
    const int32_t code = FS_CreateDirectory(level);
    if (code == kFS_Success) {
      created.push_back(level);
    } else if (!FS_DirectoryExists(level)) {
      for (; !created.empty(); created.pop_back()) FS_DeleteDirectory(created.back());
      FS_ThrowError(code);
    }
  }
}

}  // namespace Zavuv
