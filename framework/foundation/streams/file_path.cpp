#include "framework/foundation/streams/file_path.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

void FWFilePath::ConvertSeparators(char character) {
  std::replace(text, text + length, character, separator);
}

void FWFilePath::SetSeparator(char character) {
  std::replace(text, text + length, separator, character);
  separator = character;
}

int32_t FWFilePath::FindLastSeparator() const {
  const size_t found = View().rfind(separator);
  return found == std::string_view::npos ? -1 : int32_t(found);
}

void FWFilePath::GetFileName(FWString& out) const {
  const int32_t last = FindLastSeparator();
  out = last < 0 ? std::string_view() : View().substr(size_t(last) + 1);
}

void FWFilePath::RemoveFileName() { SetLength(std::max(FindLastSeparator(), 0)); }

void FWFilePath::AppendName(const char* name) {
  if (length > 0) {
    const bool ends = View().ends_with(separator), begins = *name == separator;
    if (ends && begins) ++name;
    if (!ends && !begins) *this += separator;
  }
  *this += name;
}

bool FWFilePath::SetFileName(const char* name) {
  if (!name) return false;
  RemoveFileName();
  AppendName(name);
  return true;
}

void FWFilePath::SetFileName(const FWString& name) {
  if (FindLastSeparator() < 0) {
    FWString::operator=(name);
  } else {
    SetFileName(name.GetText());
  }
}

// ---- On disk ----

bool FWFilePath::Exists() const {
  std::error_code error;
  return length > 0 && fs::exists(GetText(), error);
}

bool FWFilePath::IsFile() const {
  std::error_code error;
  return length > 0 && fs::is_regular_file(GetText(), error);
}

bool FWFilePath::IsDirectory() const {
  std::error_code error;
  return length > 0 && fs::is_directory(GetText(), error);
}

bool FWFilePath::Delete() const {
  std::error_code error;
  return length > 0 && fs::remove(GetText(), error);
}

bool FWFilePath::CreateDirectory() const {
  std::error_code error;
  return length > 0 && fs::create_directory(GetText(), error);
}
