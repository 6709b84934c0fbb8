#include "zavuv/path.h"

#include <strings.h>

#include <algorithm>
#include <stdexcept>

#include "zavuv/exceptions.h"
#include "zavuv/file_types.h"

namespace Zavuv {

const FWDynamicString& FS_Path::GetName(size_t index) const {
  if (names.empty()) throw std::out_of_range("path without names");
  return names[std::min(index, names.size() - 1)];
}

void FS_Path::RemoveLastName() {
  if (!names.empty()) names.pop_back();
}

void FS_Path::Clear() { *this = FS_Path(); }

FS_Path FS_Path::operator/(std::string_view name) const {
  FS_Path path = *this;
  path.AppendName(name);
  path.fileType = 0;
  return path;
}

// ---- Text ----

void FS_Path::SetFromString(const char* text) {
  Clear();
  std::string_view rest = text;
  if (rest.empty()) return;  // an empty name would be the root of the system
  while (true) {
    const size_t slash = rest.find_first_of("/\\");
    AppendName(rest.substr(0, slash));
    if (slash == rest.npos) break;
    rest.remove_prefix(slash + 1);
    if (rest.empty()) return;
  }
  fileType = GetImpliedFileType();
}

void FS_Path::GetString(FWString& out, bool asFolder) const { out = asFolder ? FolderText() : FileText(); }

std::string FS_Path::FolderText() const {
  std::string text;
  for (const FWDynamicString& name : names) text.append(name.View()) += '/';
  return text;
}

std::string FS_Path::FileText() const {
  if (names.empty()) return {};
  std::string text;
  for (size_t i = 0; i + 1 < names.size(); ++i) text.append(names[i].View()) += '/';
  FWDynamicString fileName;
  GetFileName(fileName);
  return text.append(fileName.View());
}

// ---- The last name ----

void FS_Path::GetFileName(FWString& out) const {
  out = GetLastName();
  FWDynamicString primary, extension;
  FS_GetPrimaryExtension(fileType, primary);
  if (primary.GetLength() == 0) return;
  GetExtension(extension);
  std::vector<FWStr<31>> extensions;
  FS_GetExtensionsForType(fileType, extensions);
  const auto isOwn = [&](const FWString& own) { return strcasecmp(own.GetText(), extension.GetText()) == 0; };
  if (extension.GetLength() == 0 || std::ranges::none_of(extensions, isOwn)) (out += '.') += primary.View();
}

void FS_Path::GetExtension(FWString& out) const {
  const std::string_view name = GetLastName();
  const size_t dot = name.rfind('.');
  out = dot == name.npos ? std::string_view() : name.substr(dot + 1);
}

void FS_Path::GetBaseName(FWString& out) const {
  const std::string_view name = GetLastName();
  std::string base(name.substr(0, name.rfind('.')));
  std::ranges::replace(base, '.', '_');
  out = base;
}

uint32_t FS_Path::GetImpliedFileType() const {
  if (names.empty() || GetLastName().View().find('.') == std::string_view::npos) return 0;
  FWDynamicString extension;
  GetExtension(extension);
  return FS_GetTypeForExtension(extension);
}

// ---- Relative paths ----

void FS_Path::SetRelative(const FS_Path& base, const FS_Path& relative, FS_Path& out) {
  FS_Path path = base;
  for (const FWDynamicString& name : relative.names) {
    if (name.GetLength() > 0) {
      path.AppendName(name);
    } else if (path.names.empty()) {
      throw FS_BadPathNameX();
    } else {
      path.RemoveLastName();
    }
  }
  out = path;
}

void FS_Path::MakeRelative(const FS_Path& base, const FS_Path& target, FS_Path& out) {
  const auto [baseRest, targetRest] = std::ranges::mismatch(base.names, target.names);
  FS_Path path;
  path.names.resize(size_t(base.names.end() - baseRest));
  path.names.insert(path.names.end(), targetRest, target.names.end());
  out = path;
}

}  // namespace Zavuv
