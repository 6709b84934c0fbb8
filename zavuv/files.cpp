#include "zavuv/files.h"

#include <atomic>
#include <chrono>

#include "framework/foundation/text/text.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace Zavuv {

bool FS_FileExists(const FS_Path& path) { return platform::FileExists(path.FileText().c_str()); }
bool FS_IsFile(const FS_Path& path) { return FS_FileExists(path); }
bool FS_DirectoryExists(const FS_Path& path) { return platform::FolderExists(path.FolderText().c_str()); }

// ---- Operations that answer a code ----

// Callers know a name that is taken as a duplicate only where a file is created.
static int32_t CodeOfMove(platform::FileError error) {
  return error == platform::FileError::exists ? kFS_OtherFailure : FS_ErrorOf(error);
}

int32_t FS_MoveFileImp(const FS_Path& from, const FS_Path& to) {
  return CodeOfMove(platform::MoveToFreeName(from.FileText().c_str(), to.FileText().c_str()));
}

int32_t FS_MoveDirectoryImp(const FS_Path& from, const FS_Path& to) {
  return CodeOfMove(platform::MoveToFreeName(from.FolderText().c_str(), to.FolderText().c_str()));
}

int32_t FS_CreateDirectory(const FS_Path& path) {
  return CodeOfMove(platform::MakeFolder(path.FolderText().c_str()));
}

int32_t FS_DeleteFileImp(const FS_Path& path) {
  return FS_ErrorOf(platform::RemoveFile(path.FileText().c_str()));
}

int32_t FS_DeleteDirectoryImp(const FS_Path& path) {
  return FS_ErrorOf(platform::RemoveFolder(path.FolderText().c_str()));
}

int32_t FS_CreateFileImp(const FS_Path& path) {
  return FS_ErrorOf(platform::CreateNewFile(path.FileText().c_str()));
}

int32_t FS_CopyFileImp(const FS_Path& from, const FS_Path& to) {
  return FS_ErrorOf(platform::CopyFile(from.FileText().c_str(), to.FileText().c_str()));
}

int32_t FS_GetFileSizeImp(const FS_Path& path, uint64_t& size) {
  int64_t length = 0;
  const int32_t code = FS_ErrorOf(platform::GetFileSize(path.FileText().c_str(), length));
  if (code == kFS_Success) size = uint64_t(length);
  return code;
}

int32_t FS_GetFileDateImp(const FS_Path& path, FS_DateTime& out) {
  using namespace std::chrono;
  int64_t time = 0;
  const int32_t code = FS_ErrorOf(platform::GetFileTime(path.FileText().c_str(), time));
  if (code != kFS_Success) return code;
  const sys_seconds moment{seconds(time)};
  const sys_days midnight = floor<days>(moment);
  const year_month_day date = midnight;
  const hh_mm_ss clock(moment - midnight);
  out = {.year = int(date.year()),
         .month = uint8_t(unsigned(date.month()) - 1),
         .day = uint8_t(unsigned(date.day()) - 1),
         .hour = uint8_t(clock.hours().count()),
         .minute = uint8_t(clock.minutes().count()),
         .second = uint8_t(clock.seconds().count())};
  return kFS_Success;
}

int32_t FS_SetFileDateImp(const FS_Path& path, const FS_DateTime& date) {
  using namespace std::chrono;
  const year_month_day day(year(date.year), month(date.month + 1u), std::chrono::day(date.day + 1u));
  const bool exists =
      day.ok() && int(day.year()) == date.year && date.hour < 24 && date.minute < 60 && date.second < 60;
  if (!exists) return kFS_OtherFailure;
  const sys_seconds moment = sys_days(day) + hours(date.hour) + minutes(date.minute) + seconds(date.second);
  return FS_ErrorOf(platform::SetFileTime(path.FileText().c_str(), moment.time_since_epoch().count()));
}

// ---- Operations that throw ----

void FS_MoveFile(const FS_Path& from, const FS_Path& to) { FS_ThrowError(FS_MoveFileImp(from, to)); }
void FS_MoveDirectory(const FS_Path& from, const FS_Path& to) {
  FS_ThrowError(FS_MoveDirectoryImp(from, to));
}
void FS_DeleteFile(const FS_Path& path) { FS_ThrowError(FS_DeleteFileImp(path)); }
void FS_DeleteDirectory(const FS_Path& path) { FS_ThrowError(FS_DeleteDirectoryImp(path)); }
void FS_CreateFile(const FS_Path& path) { FS_ThrowError(FS_CreateFileImp(path)); }
void FS_CopyFile(const FS_Path& from, const FS_Path& to) { FS_ThrowError(FS_CopyFileImp(from, to)); }
void FS_GetFileDate(const FS_Path& path, FS_DateTime& out) { FS_ThrowError(FS_GetFileDateImp(path, out)); }

void FS_SetFileDate(const FS_Path& path, const FS_DateTime& date) {
  FS_ThrowError(FS_SetFileDateImp(path, date));
}

uint64_t FS_GetFileSize(const FS_Path& path) {
  uint64_t size = 0;
  FS_ThrowError(FS_GetFileSizeImp(path, size));
  return size;
}

// ---- Names ----

bool FS_IsValidName(std::string_view name) {
  using namespace std::string_view_literals;
  for (const std::string_view refused : {""sv, "."sv, ".."sv, "aux"sv, "con"sv, "prn"sv})
    if (name == refused) return false;
  return name.size() <= 255 && name.find_first_of("\\/:*?\"<>|\0"sv) == name.npos;
}

void FS_MakeTempName(FWString& out) {
  static std::atomic<int64_t> number = FWTickCount();
  out = "__tmp" + std::to_string(number++);
}

void FS_MakeTempPath(const FS_Path& folder, FS_Path& out) {
  if (!FS_DirectoryExists(folder)) throw FS_DirectoryNotFoundX();
  out = folder;
  FWStr<31> name;
  FS_MakeTempName(name);
  out.AppendName(name);
  while (FS_FileExists(out) || FS_DirectoryExists(out)) {
    out.RemoveLastName();
    FS_MakeTempName(name);
    out.AppendName(name);
  }
}

}  // namespace Zavuv
