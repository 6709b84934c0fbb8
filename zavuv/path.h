#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/foundation/text/strings.h"

namespace Zavuv {

// A file or folder as the names that lead to it, with a four-character type (0: none). An empty first name
// makes the path absolute.
class FS_Path {
 public:
  size_t CountNames() const { return names.size(); }
  const FWDynamicString& GetName(size_t index) const;  // the last one beyond the end; std::out_of_range
  const FWDynamicString& GetLastName() const { return GetName(names.size()); }
  void AppendName(std::string_view name) { names.emplace_back(name); }
  void RemoveLastName();
  void Clear();
  FS_Path operator/(std::string_view name) const;  // what has this name in the folder, without a type

  uint32_t GetFileType() const { return fileType; }
  void SetFileType(uint32_t type) { fileType = type; }
  uint32_t GetImpliedFileType() const;  // of the last name's extension

  bool Equals(const FS_Path& other) const { return names == other.names; }  // whatever the types
  bool operator==(const FS_Path& other) const { return Equals(other); }

  // Either kind of slash separates names. A registered extension sets the type.
  void SetFromString(const char* text);

  // A folder's text ends with a slash; a file gets the extension of its type when it has none of them.
  void GetString(FWString& out, bool asFolder) const;
  void GetFileString(FWString& out) const { GetString(out, false); }
  void GetFolderString(FWString& out) const { GetString(out, true); }
  std::string FileText() const;
  std::string FolderText() const;

  void GetFileName(FWString& out) const;
  void GetExtension(FWString& out) const;
  void GetBaseName(FWString& out) const;

  // In relative paths an empty name leads one level up. `out` may be the base itself.
  static void SetRelative(const FS_Path& base, const FS_Path& relative, FS_Path& out);
  static void MakeRelative(const FS_Path& base, const FS_Path& target, FS_Path& out);

 private:
  std::vector<FWDynamicString> names;
  uint32_t fileType = 0;
};

}  // namespace Zavuv
