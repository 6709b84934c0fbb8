#include "zavuv/exceptions.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <cstring>

#include "tests/support/recorded_alerts.h"

using namespace Zavuv;

namespace {

std::string ClassOf(int32_t code) {
  try {
    FS_ThrowError(code);
  } catch (const FS_Exception& exception) {
    return exception.GetClassName();
  }
  return "";
}

TEST(ZavuvExceptions, CodesStandForClasses) {
  const char* const classes[] = {"",
                                 "FS_Exception",
                                 "FS_InvalidPrivilegeX",
                                 "FS_InvalidAccessX",
                                 "FS_BadPathNameX",
                                 "FS_FileNotFoundX",
                                 "FS_FileAlreadyOpenX",
                                 "FS_NotAFileX",
                                 "FS_DuplicateFileX",
                                 "FS_ReadErrorX",
                                 "FS_WriteErrorX",
                                 "FS_EndOfDataX",
                                 "FS_DiskFullX",
                                 "FS_DirectoryNotFoundX",
                                 "FS_DuplicateDirectoryX",
                                 "FS_NotADirectoryX",
                                 "FS_DirectoryNotEmptyX",
                                 "FS_VolumeNotFoundX",
                                 ""};
  for (int32_t code = 0; code <= 18; ++code) EXPECT_EQ(ClassOf(code), classes[code]) << code;
  EXPECT_EQ(ClassOf(-1), "");
}

TEST(ZavuvExceptions, SystemErrorsHaveCodes) {
  const struct {
    int error;
    int32_t code;
  } cases[] = {{ENOENT, 5},  {ENOTDIR, 13}, {EROFS, 10}, {EIO, 9},    {EWOULDBLOCK, 3}, {ENOSPC, 12},
               {EDQUOT, 12}, {EEXIST, 8},   {EACCES, 1}, {EINVAL, 1}, {ENOTEMPTY, 16},  {0, 1}};
  for (const auto& [error, code] : cases) {
    errno = error;
    EXPECT_EQ(FS_ErrorFromLastError(), code) << error;
  }
  errno = ENOSPC;
  EXPECT_THROW(FS_ThrowWriteError(), FS_DiskFullX);
  errno = EROFS;
  EXPECT_THROW(FS_ThrowWriteError(), FS_WriteErrorX);
}

TEST(ZavuvExceptions, DevelopersSeeTheSystemsText) {
  const test_support::RecordedAlerts alerts;
  errno = ENOSPC;
  FS_ShowLastError();
  ASSERT_EQ(alerts.Count(), 1u);
  EXPECT_EQ(alerts.Last(), std::strerror(ENOSPC));
}

}  // namespace
