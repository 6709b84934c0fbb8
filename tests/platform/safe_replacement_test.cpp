#include "platform/safe_replacement.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <map>
#include <memory>
#include <thread>
#include <vector>

#include "platform/files.h"
#include "tests/support/temporary_folder.h"

using namespace platform;
using test_support::TemporaryFolder;

namespace {

using Contents = std::map<std::string, std::string>;

Contents ContentsOf(const TemporaryFolder& folder) {
  Contents contents;
  for (const auto& entry : std::filesystem::directory_iterator(folder.Path())) {
    const std::string name = entry.path().filename();
    contents[name] = entry.is_directory() ? "a folder" : folder.Read(name);
  }
  return contents;
}

// Replaces "0"; its backups are "1", "2" and so on.
class SafeReplacementTest : public testing::Test {
 protected:
  void SetUp() override {
    asRoot = geteuid() == 0;  // nothing is protected from root
    ASSERT_TRUE(!asRoot || seteuid(65534) == 0);
    folder = std::make_unique<TemporaryFolder>();
  }
  void TearDown() override {
    chmod(folder->Path().c_str(), 0700);
    folder.reset();
    ASSERT_TRUE(!asRoot || seteuid(0) == 0);
  }

  std::unique_ptr<SafeReplacement> Make(int32_t backups) {
    return std::make_unique<SafeReplacement>(
        [this](int32_t number) { return *folder / std::to_string(std::max(number, 0)); }, backups,
        [this] { return *folder / ("new" + std::to_string(tried++)); });
  }
  void Start(int32_t backups) {
    replacement = Make(backups);
    const int file = OpenFile(replacement->NewFile().c_str(), FileAccess::createWrite);
    EXPECT_EQ(WriteFile(file, "new", 3), 3u);
    CloseFile(file);
  }

  std::unique_ptr<TemporaryFolder> folder;
  std::unique_ptr<SafeReplacement> replacement;
  int tried = 0;
  bool asRoot = false;
};

TEST_F(SafeReplacementTest, KeepsBackups) {
  const struct {
    int32_t backups;
    Contents before, after;
  } cases[] = {
      {2, {}, {{"0", "new"}}},
      {0, {{"0", "old"}}, {{"0", "new"}}},
      {0, {{"0", "old"}, {"1", "a"}, {"2", "b"}, {"4", "d"}}, {{"0", "new"}, {"4", "d"}}},
      {1, {{"0", "old"}, {"1", "a"}, {"2", "b"}}, {{"0", "new"}, {"1", "old"}}},
      {2, {{"0", "old"}, {"1", "a"}, {"2", "b"}, {"3", "c"}}, {{"0", "new"}, {"1", "old"}, {"2", "a"}}},
      {2, {{"0", "old"}, {"2", "b"}}, {{"0", "new"}, {"1", "old"}}},
      {2, {{"0", "old"}, {"1", "a"}, {"3", "c"}}, {{"0", "new"}, {"1", "old"}, {"2", "a"}, {"3", "c"}}},
  };
  for (const auto& [backups, before, after] : cases) {
    folder = std::make_unique<TemporaryFolder>();
    for (const auto& [name, bytes] : before) folder->Write(name, bytes);
    Start(backups);
    EXPECT_EQ(replacement->Commit(), FileError::none);
    replacement.reset();
    EXPECT_EQ(ContentsOf(*folder), after) << &after - &cases[0].after;
  }
}

// A process that was killed can leave the target and its backup as one file with two names.
TEST_F(SafeReplacementTest, KeepsAFileThatIsItsOwnBackup) {
  folder->Write("0", "old");
  std::filesystem::create_hard_link(*folder / "0", *folder / "1");
  Start(1);
  EXPECT_EQ(replacement->Commit(), FileError::none);
  EXPECT_EQ(ContentsOf(*folder), (Contents{{"0", "new"}, {"1", "old"}}));
}

TEST_F(SafeReplacementTest, AnAbandonedOneLeavesNothing) {
  Start(0);
  replacement.reset();
  EXPECT_EQ(ContentsOf(*folder), Contents());
  folder->Write("0", "old");
  folder->Write("new1", "another's");
  tried = 1;
  Start(0);
  EXPECT_EQ(folder->Read("0"), "old");
  replacement.reset();
  EXPECT_EQ(ContentsOf(*folder), (Contents{{"0", "old"}, {"new1", "another's"}}));
}

// Both begin before there is a file of that name.
TEST_F(SafeReplacementTest, AnAbandonedOneLeavesTheOthersFile) {
  const auto first = Make(0);
  auto second = Make(0);
  folder->Write("0", "first");
  EXPECT_EQ(first->Commit(), FileError::none);
  second.reset();
  EXPECT_EQ(ContentsOf(*folder), (Contents{{"0", "first"}}));
}

TEST_F(SafeReplacementTest, TakesOverPermissions) {
  const std::string target = folder->Write("0", "old");
  for (const mode_t mode : {0640, 0755}) {
    chmod(target.c_str(), mode);
    Start(0);
    struct stat status;
    ASSERT_EQ(stat(replacement->NewFile().c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_EQ(replacement->Commit(), FileError::none);
    ASSERT_EQ(stat(target.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, mode);
  }
}

TEST_F(SafeReplacementTest, FailuresLeaveTheOldFile) {
  const std::string target = folder->Write("0", "old");
  for (const int32_t backups : {0, 1}) {
    Start(backups);
    const int other = OpenFile(target.c_str(), FileAccess::write);
    EXPECT_EQ(replacement->Commit(), FileError::inUse);
    CloseFile(other);

    Start(backups);
    chmod(target.c_str(), 0444);
    EXPECT_EQ(replacement->Commit(), FileError::other);
    chmod(target.c_str(), 0644);
    replacement.reset();
    EXPECT_EQ(ContentsOf(*folder), (Contents{{"0", "old"}}));

    Start(backups);
    chmod(folder->Path().c_str(), 0555);
    EXPECT_EQ(replacement->Commit(), FileError::other);
    EXPECT_EQ(folder->Read("0"), "old");
    chmod(folder->Path().c_str(), 0755);
  }
}

TEST_F(SafeReplacementTest, NeverDeletesTheOnlyCopy) {
  folder->Write("0", "old");
  Start(0);
  std::filesystem::remove(*folder / "0");
  std::filesystem::create_directory(*folder / "0");
  EXPECT_NE(replacement->Commit(), FileError::none);
  replacement.reset();
  EXPECT_EQ(ContentsOf(*folder), (Contents{{"0", "a folder"}, {"new0", "new"}}));
}

// Several jobs may finish the same new file at once. Each one replaces it, or hears that it is in use.
TEST(ReplaceFileTest, LetsSeveralMakeTheSameFile) {
  const TemporaryFolder folder;
  const std::string target = folder / "target";
  std::vector<std::jthread> makers;
  for (int maker = 0; maker < 4; ++maker) {
    makers.emplace_back([&, path = folder / std::to_string(maker)] {
      for (int i = 0; i < 2000; ++i) {
        CloseFile(OpenFile(path.c_str(), FileAccess::createWrite));
        errno = 0;
        const bool isReplaced = ReplaceFile(path.c_str(), target.c_str());
        ASSERT_TRUE(isReplaced || LastFileError() == FileError::inUse);
        DeleteFile(target.c_str());
      }
    });
  }
}

}  // namespace
