#include "platform/files.h"

#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <string>
#include <thread>
#include <vector>

#include "platform/file_error.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/temporary_folder.h"

using namespace platform;
using test_support::TemporaryFolder;

// The system's own, unless a test wants it to fail.
static int lockError = 0;
extern "C" int flock(int file, int operation) noexcept {
  if (lockError == 0) return int(syscall(SYS_flock, file, operation));
  errno = lockError;
  return -1;
}

namespace {

TEST(Files, ReadersShareAndWritersExclude) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("scene", "content");
  const auto canOpen = [&](FileAccess access) {
    const int file = OpenFile(path.c_str(), access);
    return file != kNoFile && CloseFile(file);
  };
  for (const FileAccess held : {FileAccess::read, FileAccess::readWrite, FileAccess::write}) {
    const int file = OpenFile(path.c_str(), held);
    ASSERT_NE(file, kNoFile);
    EXPECT_EQ(canOpen(FileAccess::read), held == FileAccess::read);
    EXPECT_FALSE(canOpen(FileAccess::readWrite));
    EXPECT_FALSE(canOpen(FileAccess::createWrite));
    EXPECT_FALSE(DeleteFile(path.c_str()));
    EXPECT_EQ(folder.Read("scene"), "content");
    EXPECT_TRUE(CloseFile(file));
  }
  EXPECT_TRUE(canOpen(FileAccess::keepReadWrite));
  EXPECT_EQ(folder.Read("scene"), "content");
  EXPECT_TRUE(canOpen(FileAccess::createReadWrite));
  EXPECT_EQ(folder.Read("scene"), "");
  EXPECT_TRUE(DeleteFile(path.c_str()));
  EXPECT_FALSE(folder.Has("scene"));
}

TEST(Files, MoveBytesAndPositions) {
  const TemporaryFolder folder;
  const std::string path = folder / "data";
  EXPECT_EQ(OpenFile(path.c_str(), FileAccess::write), kNoFile);
  const int file = OpenFile(path.c_str(), FileAccess::createReadWrite);
  EXPECT_EQ(WriteFile(file, "0123456789", 10), 10u);
  EXPECT_TRUE(SeekFile(file, 8));
  char bytes[8] = {};
  EXPECT_EQ(ReadFileAt(file, bytes, 3, 2), 3u);
  EXPECT_STREQ(bytes, "234");
  EXPECT_EQ(FilePosition(file), 8);
  EXPECT_EQ(ReadFile(file, bytes, 8), 2u);
  EXPECT_STREQ(bytes, "894");
  constexpr int64_t kFar = 5'000'000'000;
  EXPECT_TRUE(SeekFile(file, kFar));
  EXPECT_EQ(WriteFile(file, "!", 1), 1u);
  EXPECT_EQ(FileLength(file), kFar + 1);
  EXPECT_TRUE(CloseFile(file));
  EXPECT_EQ(WriteFile(kNoFile, "!", 1), 0u);
}

TEST(Files, OnlyRegularFilesCount) {
  const TemporaryFolder folder;
  const std::string pipe = folder / "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  for (const std::string& path : {pipe, folder.Path()}) {
    EXPECT_FALSE(FileExists(path.c_str()));
    EXPECT_EQ(OpenFile(path.c_str(), FileAccess::read), kNoFile);
    EXPECT_EQ(OpenFile(path.c_str(), FileAccess::createWrite), kNoFile);
    EXPECT_FALSE(DeleteFile(path.c_str()));
    EXPECT_FALSE(MoveFile(path.c_str(), (folder / "target").c_str()));
  }
}

// Several writers create the same name, and each moves its file away while it still holds it: whoever waits
// for the lock must not empty the file that has been moved.
TEST(Files, CreatingNeverEmptiesAFileThatHasMovedOn) {
  const TemporaryFolder folder;
  const std::string shared = folder / "shared";
  std::vector<std::string> finished[4];
  {
    std::vector<std::jthread> writers;
    for (auto& names : finished) {
      writers.emplace_back([&, writer = &names - finished] {
        for (int i = 0; i < 500; ++i) {
          const int file = OpenFile(shared.c_str(), FileAccess::createWrite);
          if (file == kNoFile) continue;
          const std::string name = std::to_string(writer) + "-" + std::to_string(i);
          if (WriteFile(file, name.data(), name.size()) == name.size() &&
              MoveFile(shared.c_str(), (folder / name).c_str()))
            names.push_back(name);
          CloseFile(file);
        }
      });
    }
  }
  for (const auto& names : finished) {
    for (const std::string& name : names) ASSERT_EQ(folder.Read(name), name);
  }
}

class MovingFiles : public testing::TestWithParam<const char*> {
 protected:
  void SetUp() override {
    if (!std::filesystem::is_directory(GetParam())) GTEST_SKIP() << "no " << GetParam();
  }
};

TEST_P(MovingFiles, Replaces) {
  const TemporaryFolder source, target(GetParam());
  const std::string bytes(3'000'001, 'b');
  const std::string from = source.Write("from", bytes), to = target.Write("to", "old");
  EXPECT_TRUE(MoveFile(from.c_str(), to.c_str()));
  EXPECT_EQ(target.Read("to"), bytes);
  EXPECT_FALSE(source.Has("from"));
}

INSTANTIATE_TEST_SUITE_P(SameAndOtherDevice, MovingFiles, testing::Values("/tmp", "/dev/shm"));

TEST(Files, AFailedCopyAcrossDevicesChangesNothing) {
  struct stat here, there;
  const TemporaryFolder source;
  if (stat(source.Path().c_str(), &here) != 0 || stat("/dev/shm", &there) != 0 ||
      here.st_dev == there.st_dev) {
    GTEST_SKIP() << "no second device";
  }
  const TemporaryFolder target("/dev/shm");
  const std::string bytes(3'000'000, 'b');
  const std::string from = source.Write("from", bytes);
  target.Write("to", "old");

  {
    const test_support::FileSizeLimit limit(2'000'000);
    EXPECT_FALSE(MoveFile(from.c_str(), (target / "to").c_str()));
  }
  EXPECT_EQ(source.Read("from"), bytes);
  EXPECT_EQ(target.Read("to"), "old");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(target.Path()), {}), 1);
}

TEST(Files, FindsNamesInAnotherCase) {
  const TemporaryFolder folder;
  folder.Write("Maps/Wood.TIF", "");
  folder.Write("Maps/wood.png", "");
  folder.Write("maps/stone.tif", "");
  folder.Write("maps/\xC3\x84rger", "");
  const struct {
    const char* asked;
    const char* found;
  } cases[] = {
      {"Maps/Wood.TIF", "Maps/Wood.TIF"},
      {"Maps/wood.tif", "Maps/Wood.TIF"},
      {"MAPS/WOOD.PNG", "Maps/wood.png"},
      {"Maps/Stone.tif", "maps/stone.tif"},  // the folder of that very name has no such file
      {"maps/\xC3\xA4rger", nullptr},
      {"Maps", nullptr},
      {"Maps/wood.tif/", nullptr},
      {"Maps/wood", nullptr},
      {"nowhere/wood.tif", nullptr},
  };
  for (const auto& [asked, found] : cases) {
    EXPECT_EQ(FindFileIgnoringCase((folder / asked).c_str()), found ? folder / found : "") << asked;
  }
}

TEST(Files, ANewFileHasItsNameForItself) {
  const TemporaryFolder folder;
  folder.Write("taken", "content");
  std::filesystem::create_symlink(folder / "nowhere", folder / "link");
  for (const char* name : {"taken", "link"}) {
    EXPECT_EQ(OpenNewFile((folder / name).c_str()), kNoFile);
    EXPECT_EQ(LastFileError(), FileError::exists);
  }
  EXPECT_EQ(folder.Read("taken"), "content");
  EXPECT_FALSE(folder.Has("nowhere"));

  const std::string path = folder / "new";
  const int file = OpenNewFile(path.c_str(), 0600);
  ASSERT_NE(file, kNoFile);
  EXPECT_EQ(OpenFile(path.c_str(), FileAccess::read), kNoFile);
  EXPECT_TRUE(CloseFile(file));
}

// A network mount that knows no locks.
TEST(Files, OpenWhereThereAreNoLocks) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("old", "content"), fresh = folder / "new";
  for (const int reason : {ENOLCK, EOPNOTSUPP, EWOULDBLOCK}) {
    lockError = reason;
    const int files[] = {OpenFile(path.c_str(), FileAccess::read), OpenFile(path.c_str(), FileAccess::write),
                         OpenNewFile(fresh.c_str())};
    lockError = 0;
    for (const int file : files) {
      EXPECT_EQ(file != kNoFile, reason != EWOULDBLOCK) << reason;
      if (file != kNoFile) CloseFile(file);
    }
    std::filesystem::remove(fresh);
  }
}

TEST(Files, FreeDiskSpaceIsInBytes) {
  const TemporaryFolder folder;
  const auto expected = double(std::filesystem::space(folder.Path()).available);
  EXPECT_NEAR(double(FreeDiskSpace(folder.Path().c_str())), expected, 0.1 * expected);
  EXPECT_EQ(FreeDiskSpace((folder / "missing").c_str()), -1);
}

}  // namespace
