#pragma once

#include <cstdint>
#include <vector>

#include "zavuv/folder_walks.h"

// Folders of jobs. What the file system refuses is thrown.

void EnsureEmptyFolder(const Zavuv::FS_Path& folder);  // makes it, or deletes its files; sub-folders stay

// Where a library of a master lies here: in the folder, such as "Zq Sockets", at the same place below it as
// in the master's folder of that name; in the folder itself when there is no such place. Takes the master's
// path of the file and leaves that of the folder.
void ResolveJobFilePath(const Zavuv::FS_Path& folder, Zavuv::FS_Path& path);

// Whether a name from elsewhere names a file right in a folder, and is fit to be shown.
bool IsPlainFileName(std::string_view name);

namespace TarvUtils_II {

class VectorFilesAction : public Zavuv::FS_FileAction {
 public:
  explicit VectorFilesAction(std::vector<Zavuv::FS_Path>* files) : files(*files) {}
  void Do(const Zavuv::FS_Path& file) override { files.push_back(file); }

 private:
  std::vector<Zavuv::FS_Path>& files;
};

// The n-th file of a folder, counted from 0.
class FileLookupByIndex : public Zavuv::FS_FileAction {
 public:
  FileLookupByIndex(Zavuv::FS_Path* found, uint32_t index) : found(*found), wanted(index) {}
  void Do(const Zavuv::FS_Path& file) override {
    if (count++ == wanted) found = file;
  }
  bool IsFound() const { return count > wanted; }

 private:
  Zavuv::FS_Path& found;
  const uint32_t wanted;
  uint64_t count = 0;
};

void DeleteFiles(const Zavuv::FS_Path& folder);
void RemoveFolder(const Zavuv::FS_Path& folder);  // with its files, where there is one
void CopyIntoFolder(const Zavuv::FS_Path& file, const Zavuv::FS_Path& folder);  // replaces a file

// ---- Extra outputs of a frame, which get its number ----

void AppendFrameSuffix(std::string_view name, std::string& suffix);  // "Frame0000012": "_12"
void InsertSuffix(std::string& name, std::string_view suffix);       // in front of the extension

// Moves what a frame that was rendered here has left in "ExtraLoc", beside its picture, to "ExtraOut".
void CollectExtraOutputs(const Zavuv::FS_Path& picture);

}  // namespace TarvUtils_II
