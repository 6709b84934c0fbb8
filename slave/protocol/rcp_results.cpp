#include "slave/protocol/rcp_results.h"

#include <map>
#include <string_view>

using namespace Zavuv;

uint16_t Rs_ExceptionCode(const Env_ExceptionX& exception) {
  static const std::map<std::string_view, uint16_t> kCodes = {
      {"FS_FileNotFoundX", kRCP_NotFound},
      {"FS_DirectoryNotFoundX", kRCP_NotFound},
      {"FS_DuplicateFileX", kRCP_WriteError},
      {"FS_DuplicateDirectoryX", kRCP_WriteError},
      {"FS_ReadErrorX", kRCP_ReadError},
      {"FS_WriteErrorX", kRCP_WriteError},
      {"FS_EndOfDataX", kRCP_EndOfData},
      {"FS_InvalidPrivilegeX", kRCP_NoAccess},
      {"FS_InvalidAccessX", kRCP_NoAccess},
      {"FS_DiskFullX", kRCP_DiskFull},
      {"RCP_SlaveIsBusyX", kRCP_SlaveIsBusy},
      {"RCP_PellixNotFoundX", kRCP_PellixNotFound},
      {"RCP_CantLaunchPellixX", kRCP_CantLaunchPellix},
      {"RCP_PellixErrorX", kRCP_PellixError},
      {"RCP_PellixWasAbortedX", kRCP_PellixWasAborted},
  };
  const auto found = kCodes.find(exception.GetClassName());
  return found == kCodes.end() ? uint16_t(kRCP_OtherFailure) : found->second;
}

void RCP_ThrowResultCode(uint16_t code, uint32_t holder, const std::string& jobName) {
  switch (code) {
    case kRCP_Success:
      return;
    case kRCP_BadRequest:
      throw RCP_BadRequestX();
    case kRCP_SlaveIsBusy:
      throw RCP_SlaveIsBusyX(holder, jobName);
    case kRCP_NotFound:
      throw FS_FileNotFoundX();
    case kRCP_DiskFull:
      throw FS_DiskFullX();
    case kRCP_EndOfData:
      throw FS_EndOfDataX();
    case kRCP_ReadError:
      throw FS_ReadErrorX();
    case kRCP_WriteError:
      throw FS_WriteErrorX();
    case kRCP_NoAccess:
      throw FS_InvalidPrivilegeX();
    case kRCP_PellixNotFound:
      throw RCP_PellixNotFoundX();
    case kRCP_CantLaunchPellix:
      throw RCP_CantLaunchPellixX();
    case kRCP_PellixError:
      throw RCP_PellixErrorX();
    case kRCP_PellixWasAborted:
      throw RCP_PellixWasAbortedX();
    default:
      throw RCP_ExceptionX();
  }
}
