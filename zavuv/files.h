#pragma once

#include <cstdint>
#include <vector>

#include "zavuv/exceptions.h"
#include "zavuv/path.h"

namespace Zavuv {

// A moment in UTC. Months and days count from 0.
struct FS_DateTime {
  int32_t year = 0;
  uint8_t month = 0, day = 0, hour = 0, minute = 0, second = 0;
  auto operator<=>(const FS_DateTime&) const = default;
};

bool FS_FileExists(const FS_Path& path);
bool FS_IsFile(const FS_Path& path);
bool FS_DirectoryExists(const FS_Path& path);

// Each throws what went wrong, or answers it as a code when its name ends in "Imp".
void FS_MoveFile(const FS_Path& from, const FS_Path& to);  // fails when the target exists
void FS_MoveDirectory(const FS_Path& from, const FS_Path& to);
void FS_DeleteFile(const FS_Path& path);
void FS_DeleteDirectory(const FS_Path& path);  // an empty one
void FS_CreateFile(const FS_Path& path);       // fails when it exists
void FS_CopyFile(const FS_Path& from, const FS_Path& to);
uint64_t FS_GetFileSize(const FS_Path& path);
void FS_GetFileDate(const FS_Path& path, FS_DateTime& out);
void FS_SetFileDate(const FS_Path& path, const FS_DateTime& date);
int32_t FS_MoveFileImp(const FS_Path& from, const FS_Path& to);
int32_t FS_MoveDirectoryImp(const FS_Path& from, const FS_Path& to);
int32_t FS_DeleteFileImp(const FS_Path& path);
int32_t FS_DeleteDirectoryImp(const FS_Path& path);
int32_t FS_CreateFileImp(const FS_Path& path);
int32_t FS_CopyFileImp(const FS_Path& from, const FS_Path& to);
int32_t FS_GetFileSizeImp(const FS_Path& path, uint64_t& size);
int32_t FS_GetFileDateImp(const FS_Path& path, FS_DateTime& out);
int32_t FS_SetFileDateImp(const FS_Path& path, const FS_DateTime& date);
int32_t FS_CreateDirectory(const FS_Path& path);  // a code

// A name that comes from elsewhere must pass this before it joins a path.
bool FS_IsValidName(std::string_view name);
void FS_MakeTempName(FWString& out);
void FS_MakeTempPath(const FS_Path& folder, FS_Path& out);  // of no file yet

}  // namespace Zavuv
