#include "zavuv/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/files.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/folder_walks.h"

using namespace Zavuv;
using test_support::TemporaryFolder;

namespace {

class ZavuvFiles : public testing::Test {
 protected:
  FS_Path At(std::string_view name) const {
    FS_Path path;
    path.SetFromString((folder / name).c_str());
    return path;
  }

  const TemporaryFolder folder;
};

TEST_F(ZavuvFiles, TellWhyTheyFail) {
  folder.Write("file", "1");
  folder.Write("other", "2");
  folder.Write("full/file", "");
  const FS_Path file = At("file"), missing = At("missing"), lost = At("missing/file");
  uint64_t size = 0;
  EXPECT_EQ(FS_GetFileSizeImp(missing, size), kFS_FileNotFound);
  EXPECT_EQ(FS_GetFileSizeImp(lost, size), kFS_DirectoryNotFound);
  EXPECT_EQ(FS_GetFileSizeImp(At("full"), size), kFS_OtherFailure);
  EXPECT_EQ(FS_CreateFileImp(file), kFS_DuplicateFile);
  EXPECT_EQ(FS_CreateFileImp(lost), kFS_DirectoryNotFound);
  EXPECT_EQ(FS_MoveFileImp(file, At("other")), kFS_OtherFailure);
  EXPECT_EQ(FS_MoveFileImp(missing, At("new")), kFS_FileNotFound);
  EXPECT_EQ(FS_MoveFileImp(file, lost), kFS_DirectoryNotFound);
  EXPECT_EQ(FS_CopyFileImp(file, lost), kFS_DirectoryNotFound);
  EXPECT_EQ(FS_CopyFileImp(missing, file), kFS_FileNotFound);
  EXPECT_EQ(FS_DeleteFileImp(missing), kFS_FileNotFound);
  EXPECT_EQ(FS_DeleteFileImp(At("full")), kFS_OtherFailure);
  EXPECT_EQ(FS_DeleteDirectoryImp(At("full")), kFS_DirectoryNotEmpty);
  EXPECT_EQ(FS_DeleteDirectoryImp(file), kFS_OtherFailure);
  EXPECT_EQ(FS_CreateDirectory(At("full")), kFS_OtherFailure);
  EXPECT_EQ(FS_CreateDirectory(lost), kFS_DirectoryNotFound);
  EXPECT_THROW(FS_GetFileSize(lost), FS_DirectoryNotFoundX);

  const int open = platform::OpenFile((folder / "file").c_str(), platform::FileAccess::write);
  EXPECT_EQ(FS_DeleteFileImp(file), kFS_InvalidAccess);
  EXPECT_EQ(FS_GetFileSizeImp(file, size), kFS_InvalidAccess);
  EXPECT_EQ(FS_CopyFileImp(file, At("copy")), kFS_InvalidAccess);
  EXPECT_EQ(FS_CopyFileImp(At("other"), file), kFS_InvalidAccess);
  platform::CloseFile(open);
  EXPECT_EQ(folder.Read("file") + folder.Read("other"), "12");
}

TEST_F(ZavuvFiles, MoveCopyAndGo) {
  folder.Write("from", "content");
  folder.Write("to", "old");
  folder.Write("a/file", "");
  FS_CopyFile(At("from"), At("to"));
  EXPECT_EQ(folder.Read("to"), "content");
  FS_MoveFile(At("from"), At("moved"));
  EXPECT_FALSE(folder.Has("from"));
  EXPECT_EQ(FS_GetFileSize(At("moved")), 7u);
  FS_MoveDirectory(At("a"), At("b"));
  EXPECT_TRUE(folder.Has("b/file"));
  FS_DeleteFile(At("b/file"));
  FS_DeleteDirectory(At("b"));
  EXPECT_FALSE(FS_DirectoryExists(At("b")));
  FS_CreateFile(At("new"));
  EXPECT_EQ(FS_GetFileSize(At("new")), 0u);
}

TEST_F(ZavuvFiles, KeepTheirDateInUniversalTime) {
  const std::string path = folder.Write("file", "");
  const FS_Path file = At("file");
  struct stat before, after;
  ASSERT_EQ(stat(path.c_str(), &before), 0);
  const FS_DateTime leapDay = {.year = 2008, .month = 1, .day = 28, .hour = 23, .minute = 30, .second = 5};
  FS_SetFileDate(file, leapDay);
  ASSERT_EQ(stat(path.c_str(), &after), 0);
  EXPECT_EQ(after.st_mtim.tv_sec, 1204327805);  // date -u -d '2008-02-29 23:30:05' +%s
  EXPECT_EQ(after.st_atim.tv_sec, before.st_atim.tv_sec);
  EXPECT_EQ(after.st_atim.tv_nsec, before.st_atim.tv_nsec);
  FS_DateTime date;
  FS_GetFileDate(file, date);
  EXPECT_EQ(date, leapDay);
  EXPECT_THROW(FS_SetFileDate(file, {.year = 2009, .month = 1, .day = 28}), FS_Exception);
}

TEST(FileNames, AreRefusedWhenTheyLeadElsewhere) {
  using namespace std::string_view_literals;
  for (const std::string_view name : {"CON"sv, "Aux"sv, "a.b"sv, "..."sv, "\xC3\xA4"sv})
    EXPECT_TRUE(FS_IsValidName(name)) << name;
  for (const std::string_view name : {""sv, "."sv, ".."sv, "con"sv, "a:b"sv, "a/b"sv, "a\\b"sv, "a\0b"sv})
    EXPECT_FALSE(FS_IsValidName(name)) << name;
  EXPECT_TRUE(FS_IsValidName(std::string(255, 'x')));
  EXPECT_FALSE(FS_IsValidName(std::string(256, 'x')));
}

TEST_F(ZavuvFiles, TemporaryNamesAreFree) {
  FWDynamicString name;
  FS_MakeTempName(name);
  const int32_t last = std::stoi(std::string(name.View().substr(5)));
  folder.Write("__tmp" + std::to_string(last + 1), "");
  FS_CreateDirectory(At("__tmp" + std::to_string(last + 2)));
  FS_Path path;
  FS_MakeTempPath(At(""), path);
  EXPECT_EQ(path.GetLastName().View(), "__tmp" + std::to_string(last + 3));
  EXPECT_THROW(FS_MakeTempPath(At("missing"), path), FS_DirectoryNotFoundX);
}

// ---- Walks and chains of folders ----

TEST_F(ZavuvFiles, WalksTakeRealNamesAsTheyAre) {
  struct : FS_FileAction, FS_DirectoryAction {
    void Do(const FS_Path& path) override { found += path.FileText() + "\n"; }
    std::string found;
  } files, folders;
  folder.Write("sub/inner", "");
  folder.Write("back\\slash", "");
  folder.Write("plain", "");
  FS_ForEachFile(At(""), files);
  FS_ForEachDirectory(At(""), folders);
  EXPECT_EQ(files.found, folder / "back\\slash" + "\n" + folder / "plain" + "\n");
  EXPECT_EQ(folders.found, folder / "sub" + "\n");
  FS_DeleteSubFolders(At(""));
  EXPECT_TRUE(folder.Has("plain"));
  EXPECT_FALSE(FS_DirectoryExists(At("sub")));
}

TEST_F(ZavuvFiles, ChainsOfFoldersAreMadeWholeOrNotAtAll) {
  FS_CreateDirectory(At("a"));
  const std::string tooLong(300, 'x');
  EXPECT_THROW(FS_CreateDirectoryPath(At("a/b/c/" + tooLong)), FS_Exception);
  EXPECT_TRUE(FS_DirectoryExists(At("a")));
  EXPECT_FALSE(FS_DirectoryExists(At("a/b")));
  FS_CreateDirectoryPath(At("a/b/c"));
  EXPECT_TRUE(FS_DirectoryExists(At("a/b/c")));
  folder.Write("file", "");
  EXPECT_THROW(FS_CreateDirectoryPath(At("file/b")), FS_Exception);
}

TEST_F(ZavuvFiles, TwoMayMakeTheSameChainOfFolders) {
  constexpr int kRounds = 100;
  std::atomic<int> arrived = 0, failures = 0;
  const auto make = [&] {
    for (int round = 0; round < kRounds; ++round) {
      ++arrived;
      while (arrived < 2 * (round + 1)) std::this_thread::yield();
      const FS_Path chain = At(std::to_string(round) + "/job/frames");
      try {
        FS_CreateDirectoryPath(chain);
      } catch (const FS_Exception&) {
        ++failures;
      }
      failures += !FS_DirectoryExists(chain);
    }
  };
  std::thread other(make);
  make();
  other.join();
  EXPECT_EQ(failures, 0);
}

}  // namespace
