#include "zavuv/exceptions.h"

#include <cerrno>
#include <iterator>
#include <string>
#include <system_error>

#include "framework/foundation/text/desktop_hooks.h"

namespace Zavuv {

namespace {

template <class Exception>
[[noreturn]] void Throw() {
  throw Exception();
}

constexpr void (*kThrowForCode[])() = {
    nullptr,
    Throw<FS_Exception>,
    Throw<FS_InvalidPrivilegeX>,
    Throw<FS_InvalidAccessX>,
    Throw<FS_BadPathNameX>,
    Throw<FS_FileNotFoundX>,
    Throw<FS_FileAlreadyOpenX>,
    Throw<FS_NotAFileX>,
    Throw<FS_DuplicateFileX>,
    Throw<FS_ReadErrorX>,
    Throw<FS_WriteErrorX>,
    Throw<FS_EndOfDataX>,
    Throw<FS_DiskFullX>,
    Throw<FS_DirectoryNotFoundX>,
    Throw<FS_DuplicateDirectoryX>,
    Throw<FS_NotADirectoryX>,
    Throw<FS_DirectoryNotEmptyX>,
    Throw<FS_VolumeNotFoundX>,
};

}  // namespace

void FS_ThrowError(int32_t code) {
  if (code > 0 && code < int32_t(std::size(kThrowForCode))) kThrowForCode[code]();
}

int32_t FS_ErrorOf(platform::FileError error) {
  using platform::FileError;
  switch (error) {
    case FileError::none:
      return kFS_Success;
    case FileError::fileNotFound:
      return kFS_FileNotFound;
    case FileError::folderNotFound:
      return kFS_DirectoryNotFound;
    case FileError::exists:
      return kFS_DuplicateFile;
    case FileError::inUse:
      return kFS_InvalidAccess;
    case FileError::notEmpty:
      return kFS_DirectoryNotEmpty;
    case FileError::diskFull:
      return kFS_DiskFull;
    case FileError::readFailed:
      return kFS_ReadError;
    case FileError::readOnly:
    case FileError::writeFailed:
      return kFS_WriteError;
    case FileError::other:
      break;
  }
  return kFS_OtherFailure;
}

int32_t FS_ErrorFromLastError() {
  const int32_t code = FS_ErrorOf(platform::LastFileError());
  return code == kFS_Success ? int32_t(kFS_OtherFailure) : code;  // the system gave no reason
}

void FS_ThrowWriteError() {
  if (platform::LastFileError() == platform::FileError::diskFull) throw FS_DiskFullX();
  throw FS_WriteErrorX();
}

void FS_ShowLastError() {
  const std::string text = std::system_category().message(errno);
  fwDesktop.showAlert({text.c_str()});
}

}  // namespace Zavuv
