#pragma once

#include "zavuv/path.h"

namespace Zavuv {

// What a walk does with each entry. The path lives only during the call.
struct FS_FileAction {
  virtual ~FS_FileAction() = default;
  virtual void Do(const FS_Path& file) = 0;
};
struct FS_DirectoryAction {
  virtual ~FS_DirectoryAction() = default;
  virtual void Do(const FS_Path& folder) = 0;
};

// In the order of the names, ignoring case. A missing folder has no entries.
void FS_ForEachFile(const FS_Path& folder, FS_FileAction& action);
void FS_ForEachDirectory(const FS_Path& folder, FS_DirectoryAction& action);

void FS_DeleteSubFolders(const FS_Path& folder);   // its own files stay
void FS_CreateDirectoryPath(const FS_Path& path);  // all that is missing of it, or nothing

}  // namespace Zavuv
