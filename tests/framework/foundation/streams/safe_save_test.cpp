#include "framework/foundation/streams/safe_save.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/file_size_limit.h"
#include "tests/support/temporary_folder.h"

using test_support::TemporaryFolder;

namespace {

void Save(const std::string& path, const std::string& content, int32_t backups) {
  FWSafeSave save(FWByteOrder::big, path.c_str(), backups);
  save.GetStream()->Write(content.data(), int64_t(content.size()));
  save.Commit();
}

int CountFiles(const TemporaryFolder& folder) {
  return int(std::distance(std::filesystem::directory_iterator(folder.Path()), {}));
}

TEST(SafeSave, KeepsTheOldContentAsBackup) {
  const TemporaryFolder folder;
  for (const char* const content : {"first", "second", "third"}) Save(folder / "Palette", content, 2);
  EXPECT_EQ(folder.Read("Palette"), "third");
  EXPECT_EQ(folder.Read("Palette.bak"), "second");
  EXPECT_EQ(folder.Read("Palette.bak 2"), "first");
  Save(folder / "Palette", "fourth", 0);
  EXPECT_EQ(folder.Read("Palette"), "fourth");
  EXPECT_EQ(CountFiles(folder), 1);
}

// All of it still lies in the stream's buffer when the file is closed.
TEST(SafeSave, AFullDiskLeavesTheOldFile) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("Palette", "old");
  {
    const test_support::FileSizeLimit limit(1000);
    EXPECT_THROW(Save(path, std::string(5000, 'n'), 1), FWDiskFullException);
    EXPECT_THROW(Save(folder / "New", std::string(5000, 'n'), 1), FWDiskFullException);
  }
  EXPECT_EQ(folder.Read("Palette"), "old");
  EXPECT_EQ(CountFiles(folder), 1);
}

TEST(SafeSave, BackupNamesFitInto31Bytes) {
  const TemporaryFolder folder;
  const std::string digits = "123456789012345678901234567890";
  const struct {
    std::string name;
    int32_t number;
    std::string backup;
  } cases[] = {
      {"Palette", 0, "Palette"},
      {"Palette", 2, "Palette.bak 2"},
      {digits, 1, digits.substr(0, 27) + ".bak"},
      {digits, 12, digits.substr(0, 24) + ".bak 12"},
      {digits.substr(0, 26) + "\xC3\xA4", 1, digits.substr(0, 26) + ".bak"},
  };
  for (const auto& [name, number, backup] : cases) {
    const FWSafeSave save(FWByteOrder::big, (folder / name).c_str(), 0);
    FWFilePath path;
    save.GetBackupPath(number, &path);
    EXPECT_EQ(path.View(), folder / backup);
  }
}

TEST(SafeSave, ALongNameCanBeItsOwnBackupsName) {
  const TemporaryFolder folder;
  const std::string path = folder.Write(std::string(27, 'n') + ".bak", "old");
  for (const int32_t backups : {0, 1, 2}) {
    Save(path, "new" + std::to_string(backups), backups);
    EXPECT_EQ(folder.Read(std::string(27, 'n') + ".bak"), "new" + std::to_string(backups));
    EXPECT_EQ(CountFiles(folder), 1);
  }
}

}  // namespace
