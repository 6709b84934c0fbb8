#include "platform/file_error.h"

#include <cerrno>

namespace platform {

FileError LastFileError() {
  switch (errno) {
    case 0:
      return FileError::none;
    case ENOENT:
      return FileError::fileNotFound;
    case ENOTDIR:
      return FileError::folderNotFound;
    case EEXIST:
      return FileError::exists;
    case EWOULDBLOCK:
    case ETXTBSY:
      return FileError::inUse;
    case ENOTEMPTY:
      return FileError::notEmpty;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return FileError::diskFull;
    case EROFS:
      return FileError::readOnly;
    case EIO:
      return FileError::readFailed;
    default:
      return FileError::other;
  }
}

}  // namespace platform
