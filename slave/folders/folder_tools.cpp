#include "slave/folders/folder_tools.h"

#include <algorithm>
#include <string>

#include "zavuv/files.h"

using namespace Zavuv;

// ---- Files of a folder ----

void TarvUtils_II::DeleteFiles(const FS_Path& folder) {
  std::vector<FS_Path> files;
  VectorFilesAction collect(&files);
  FS_ForEachFile(folder, collect);
  for (const FS_Path& file : files) FS_DeleteFile(file);
}

void EnsureEmptyFolder(const FS_Path& folder) {
  if (FS_DirectoryExists(folder)) {
    TarvUtils_II::DeleteFiles(folder);
  } else {
    FS_CreateDirectoryPath(folder);
  }
}

void TarvUtils_II::RemoveFolder(const FS_Path& folder) {
  if (!FS_DirectoryExists(folder)) return;
  DeleteFiles(folder);
  FS_DeleteDirectory(folder);
}

void TarvUtils_II::CopyIntoFolder(const FS_Path& file, const FS_Path& folder) {
  FS_Path target = folder;
  target.AppendName(file.GetLastName());
  target.SetFileType(file.GetFileType());
  if (target != file) FS_CopyFile(file, target);  // it may lie there already
}

// ---- Files of a master ----

bool IsPlainFileName(std::string_view name) {
  const auto isControl = [](char character) { return uint8_t(character) < 32 || character == 127; };
  return FS_IsValidName(name) && std::ranges::none_of(name, isControl);
}

void ResolveJobFilePath(const FS_Path& folder, FS_Path& path) {
  const std::string_view key = folder.GetLastName();
  FS_Path place = folder;
  bool isBelow = false;
  for (size_t i = 0; i + 1 < path.CountNames(); ++i) {
    const std::string_view name = path.GetName(i);
    if (name == key) {
      place = folder;
      isBelow = true;
    } else if (isBelow) {
      isBelow = IsPlainFileName(name);
      place.AppendName(name);
    }
  }
  path = isBelow && FS_DirectoryExists(place) ? place : folder;
}

// ---- Extra outputs ----

void TarvUtils_II::AppendFrameSuffix(std::string_view name, std::string& suffix) {
  const size_t lastOther = name.find_last_not_of("0123456789");
  std::string_view digits = name.substr(lastOther == name.npos ? 0 : lastOther + 1);
  if (digits.empty()) return;
  digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size() - 1));
  suffix += '_';
  suffix += digits;
}

void TarvUtils_II::InsertSuffix(std::string& name, std::string_view suffix) {
  name.insert(std::min(name.rfind('.'), name.size()), suffix);
}

void TarvUtils_II::CollectExtraOutputs(const FS_Path& picture) {
  FS_Path folder = picture;
  folder.RemoveLastName();
  FS_Path from = folder, to = folder;
  from.AppendName("ExtraLoc");
  to.AppendName("ExtraOut");

  std::vector<FS_Path> files;
  VectorFilesAction collect(&files);
  FS_ForEachFile(from, collect);
  if (files.empty()) return;
  std::string suffix;
  AppendFrameSuffix(picture.GetLastName(), suffix);
  FS_CreateDirectoryPath(to);
  for (const FS_Path& file : files) {
    std::string name(file.GetLastName().View());
    InsertSuffix(name, suffix);
    FS_Path target = to;
    target.AppendName(name);
    target.SetFileType(picture.GetFileType());
    FS_CopyFile(file, target);
    FS_DeleteFile(file);
  }
}
