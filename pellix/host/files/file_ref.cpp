#include "pellix/host/files/file_ref.h"

#include <strings.h>

#include <algorithm>

#include "zavuv/file_types.h"

static bool EndsIn(std::string_view name, std::string_view extension) {
  if (name.size() <= extension.size()) return false;
  const std::string_view end = name.substr(name.size() - extension.size() - 1);
  return end[0] == '.' && strncasecmp(end.data() + 1, extension.data(), extension.size()) == 0;
}

Zq_FileRef Zq_FileRef::Of(const Zavuv::FS_Path& chosen) {
  Zq_FileRef file{chosen, std::string(chosen.GetLastName().View()), chosen.GetFileType(), ""};
  file.directory.RemoveLastName();
  if (file.type != 0) {
    FWDynamicString own;
    Zavuv::FS_GetDefaultExtension(file.type, own);
    file.extension = own.View();
  } else if (const size_t dot = file.name.rfind('.'); dot != std::string::npos) {
    const std::string base = file.name.substr(0, dot);
    file.extension = file.name.substr(dot + 1);
    // "a." and "a.b.b" stay whole: their parts would make "a" and "a.b".
    if (!file.extension.empty() && !EndsIn(base, file.extension)) file.name = base;
  }
  return file;
}

Zavuv::FS_Path Zq_FileRef::GetPath() const {
  std::vector<FWStr<31>> known;
  Zavuv::FS_GetExtensionsForType(type, known);
  const bool isComplete =
      extension.empty() || EndsIn(name, extension) ||
      std::ranges::any_of(known, [this](const FWString& each) { return EndsIn(name, each); });
  Zavuv::FS_Path path = directory;
  path.AppendName(isComplete ? name : name + '.' + extension);
  path.SetFileType(0);  // else the path would add an extension by itself
  return path;
}
