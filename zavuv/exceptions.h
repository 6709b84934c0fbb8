#pragma once

#include <cstdint>

#include "platform/file_error.h"

// Zavuv exceptions say by their class alone what happened. The names also travel to network masters, so they
// stay as they are.
namespace Zavuv {

struct Env_ExceptionX {
  virtual ~Env_ExceptionX() = default;
  virtual const char* GetClassName() const = 0;
};

#define ZAVUV_EXCEPTION(name, base)                             \
  struct name : base {                                          \
    const char* GetClassName() const override { return #name; } \
  }

ZAVUV_EXCEPTION(FS_Exception, Env_ExceptionX);
ZAVUV_EXCEPTION(FS_FileNotFoundX, FS_Exception);
ZAVUV_EXCEPTION(FS_DirectoryNotFoundX, FS_Exception);
ZAVUV_EXCEPTION(FS_VolumeNotFoundX, FS_Exception);
ZAVUV_EXCEPTION(FS_DuplicateFileX, FS_Exception);
ZAVUV_EXCEPTION(FS_DuplicateDirectoryX, FS_Exception);
ZAVUV_EXCEPTION(FS_FileNotOpenX, FS_Exception);
ZAVUV_EXCEPTION(FS_FileAlreadyOpenX, FS_Exception);
ZAVUV_EXCEPTION(FS_NotAFileX, FS_Exception);
ZAVUV_EXCEPTION(FS_NotADirectoryX, FS_Exception);
ZAVUV_EXCEPTION(FS_ReadErrorX, FS_Exception);
ZAVUV_EXCEPTION(FS_WriteErrorX, FS_Exception);
ZAVUV_EXCEPTION(FS_EndOfDataX, FS_Exception);
ZAVUV_EXCEPTION(FS_InvalidPrivilegeX, FS_Exception);
ZAVUV_EXCEPTION(FS_InvalidAccessX, FS_Exception);
ZAVUV_EXCEPTION(FS_BadPathNameX, FS_Exception);
ZAVUV_EXCEPTION(FS_DiskFullX, FS_Exception);
ZAVUV_EXCEPTION(FS_DirectoryNotEmptyX, FS_Exception);

ZAVUV_EXCEPTION(Thds_ExceptionX, Env_ExceptionX);
ZAVUV_EXCEPTION(Thds_MutexX, Thds_ExceptionX);
ZAVUV_EXCEPTION(Thds_SemaphoreX, Thds_ExceptionX);
ZAVUV_EXCEPTION(Thds_TerminateThreadX, Thds_ExceptionX);

// Codes of the file system, 0 for success. Operations come in two forms: one answers a code, the other throws
// the exception that the code stands for.
enum FS_Error : int32_t {
  kFS_Success = 0,
  kFS_OtherFailure = 1,
  kFS_InvalidPrivilege = 2,
  kFS_InvalidAccess = 3,
  kFS_BadPathName = 4,
  kFS_FileNotFound = 5,
  kFS_FileAlreadyOpen = 6,
  kFS_NotAFile = 7,
  kFS_DuplicateFile = 8,
  kFS_ReadError = 9,
  kFS_WriteError = 10,
  kFS_EndOfData = 11,
  kFS_DiskFull = 12,
  kFS_DirectoryNotFound = 13,
  kFS_DuplicateDirectory = 14,
  kFS_NotADirectory = 15,
  kFS_DirectoryNotEmpty = 16,
  kFS_VolumeNotFound = 17,
};

void FS_ThrowError(int32_t code);  // returns for success and for codes that don't exist

int32_t FS_ErrorOf(platform::FileError error);
int32_t FS_ErrorFromLastError();         // of this thread's last system call that failed
[[noreturn]] void FS_ThrowWriteError();  // after a failed write
void FS_ShowLastError();                 // for developers

}  // namespace Zavuv
