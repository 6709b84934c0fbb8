#include "platform/folders.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "platform/files.h"
#include "tests/support/temporary_folder.h"

using namespace platform;
using test_support::TemporaryFolder;

namespace {

TEST(Folders, ListInAnOrderThatIgnoresCase) {
  const TemporaryFolder folder;
  for (const char* name : {"b", "A/x", "a", "C", "back\\slash", ".hidden"}) folder.Write(name, "");
  std::filesystem::create_symlink(folder / "A", folder / "link");
  std::string listed;
  for (const FolderEntry& entry : ListFolder(folder.Path().c_str()))
    listed += entry.name + (entry.isFolder ? "/ " : " ");
  EXPECT_EQ(listed, ".hidden A/ a b back\\slash C link/ ");
  EXPECT_TRUE(ListFolder((folder / "none").c_str()).empty());
}

TEST(Folders, RemovedTreesEndAtLinks) {
  const TemporaryFolder folder, outside;
  outside.Write("kept", "1");
  outside.Write("inner/kept", "2");
  folder.Write("file", "");
  folder.Write("tree/a/b/file", "");
  std::filesystem::create_directory_symlink(outside.Path(), folder / "link");
  std::filesystem::create_directory_symlink(outside.Path(), folder / "tree/a/link");
  std::filesystem::create_symlink(outside / "kept", folder / "tree/link");
  std::filesystem::create_symlink("nowhere", folder / "tree/dangling");
  ASSERT_EQ(mkfifo((folder / "tree/pipe").c_str(), 0600), 0);
  EXPECT_EQ(RemoveSubFolders(folder.Path().c_str()), FileError::none);
  EXPECT_EQ(ListFolder(folder.Path().c_str()).size(), 1u);
  EXPECT_TRUE(folder.Has("file"));
  EXPECT_EQ(outside.Read("kept") + outside.Read("inner/kept"), "12");
}

// Somebody keeps exchanging a folder for a link to another one while the tree is being removed.
TEST(Folders, RemovedTreesEndAtLinksThatAppearMeanwhile) {
  const TemporaryFolder folder, outside;
  for (int i = 0; i < 50; ++i) outside.Write("kept" + std::to_string(i), "");
  for (int round = 0; round < 300; ++round) {
    const std::string place = folder / std::to_string(round), link = place + "-link",
                      inner = place + "/tree/inner";
    std::filesystem::create_directories(inner);
    std::filesystem::create_directory_symlink(outside.Path(), link);
    std::atomic<bool> hasBegun = false, isDone = false;
    std::thread exchanger([&] {
      for (; !isDone; hasBegun = true)
        renameat2(AT_FDCWD, link.c_str(), AT_FDCWD, inner.c_str(), RENAME_EXCHANGE);
    });
    while (!hasBegun) std::this_thread::yield();
    RemoveSubFolders(place.c_str());
    isDone = true;
    exchanger.join();
  }
  EXPECT_EQ(ListFolder(outside.Path().c_str()).size(), 50u);
}

TEST(Folders, RemovalStopsAtFilesInUse) {
  const TemporaryFolder folder;
  const int file = OpenFile(folder.Write("tree/used", "").c_str(), FileAccess::read);
  EXPECT_EQ(RemoveSubFolders(folder.Path().c_str()), FileError::inUse);
  EXPECT_TRUE(folder.Has("tree/used"));
  CloseFile(file);
  EXPECT_EQ(RemoveSubFolders(folder.Path().c_str()), FileError::none);
}

// Memory serves as the second device.
TEST(Folders, FilesMoveAcrossDevicesWithoutReplacing) {
  const TemporaryFolder folder;
  if (access("/dev/shm", W_OK) != 0) GTEST_SKIP() << "no second device";
  const TemporaryFolder other("/dev/shm");
  struct stat here, there;
  ASSERT_EQ(stat(folder.Path().c_str(), &here) + stat(other.Path().c_str(), &there), 0);
  if (here.st_dev == there.st_dev) GTEST_SKIP() << "no second device";
  const std::string from = folder.Write("from", "content"), taken = other.Write("taken", "old");
  SetFileTime(from.c_str(), 1'000'000'000);
  EXPECT_EQ(MoveToFreeName(from.c_str(), taken.c_str()), FileError::exists);
  EXPECT_EQ(folder.Read("from") + other.Read("taken"), "contentold");
  EXPECT_EQ(MoveToFreeName(from.c_str(), (other / "to").c_str()), FileError::none);
  EXPECT_FALSE(folder.Has("from"));
  EXPECT_EQ(other.Read("to"), "content");
  int64_t time = 0;
  EXPECT_EQ(GetFileTime((other / "to").c_str(), time), FileError::none);
  EXPECT_EQ(time, 1'000'000'000);
  EXPECT_EQ(ListFolder(other.Path().c_str()).size(), 2u);
}

}  // namespace
