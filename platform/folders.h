#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/file_error.h"

// Folders, and what is done to files as a whole. Each operation answers why it failed.
namespace platform {

bool FolderExists(const char* path);
FileError MakeFolder(const char* path);
FileError RemoveFolder(const char* path);  // an empty one

struct FolderEntry {
  std::string name;
  bool isFolder = false;  // or a link to one
};

// In the order of their names, which ignores case: others fetch them by index, one at a time. Nothing when
// the folder can't be read.
std::vector<FolderEntry> ListFolder(const char* path);

// Removes the folders in a folder with all that is in them. Links are removed and never followed.
FileError RemoveSubFolders(const char* path);

FileError CreateNewFile(const char* path);
FileError RemoveFile(const char* path);                      // unless it is open elsewhere in this system
FileError MoveToFreeName(const char* from, const char* to);  // folders on one device only
FileError CopyFile(const char* from, const char* to);        // replaces a file, unless that is open elsewhere

FileError GetFileSize(const char* path, int64_t& size);
FileError GetFileTime(const char* path, int64_t& time);  // of the last writing, in seconds since 1970
FileError SetFileTime(const char* path, int64_t time);

}  // namespace platform
