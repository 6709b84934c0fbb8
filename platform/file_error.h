#pragma once

namespace platform {

// Why a file operation failed, as far as callers tell reasons apart.
enum class FileError {
  none,
  fileNotFound,
  folderNotFound,  // on the way to the file
  exists,
  inUse,
  notEmpty,
  diskFull,
  readOnly,
  readFailed,
  writeFailed,
  other,
};

FileError LastFileError();  // of this thread's last system call that failed

}  // namespace platform
