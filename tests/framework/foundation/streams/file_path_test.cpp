#include "framework/foundation/streams/file_path.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"

TEST(FilePath, TakesNamesApartAndTogether) {
  FWFilePath path("/dir/old.txt");
  FWStr<31> name;
  path.GetFileName(name);
  EXPECT_EQ(name, "old.txt");
  EXPECT_TRUE(path.SetFileName("new.txt"));
  EXPECT_EQ(path, "/dir/new.txt");
  EXPECT_FALSE(path.SetFileName(nullptr));
  path.RemoveFileName();
  EXPECT_EQ(path, "/dir");

  FWFilePath bare("old.txt");
  bare.GetFileName(name);
  EXPECT_EQ(name, "");
  bare.SetFileName(FWStr<31>("new.txt"));
  EXPECT_EQ(bare, "new.txt");
  bare.RemoveFileName();
  EXPECT_EQ(bare, "");
}

TEST(FilePath, JoinsWithOneSeparator) {
  for (const char* folder : {"a", "a/"}) {
    for (const char* name : {"b", "/b"}) {
      FWFilePath path(folder);
      path.AppendName(name);
      EXPECT_EQ(path, "a/b");
    }
  }
  FWFilePath stored("a\\b");
  stored.ConvertSeparators('\\');
  stored.AppendName("c");
  EXPECT_EQ(stored, "a/b/c");
  stored.SetSeparator(':');
  stored.AppendName("d");
  EXPECT_EQ(stored, "a:b:c:d");
}

TEST(FilePath, KnowsWhatIsOnDisk) {
  const test_support::TemporaryFolder folder;
  FWFilePath path(folder.Path().c_str());
  EXPECT_TRUE(path.Exists() && path.IsDirectory() && !path.IsFile());
  path.AppendName("new");
  EXPECT_FALSE(path.Exists());
  EXPECT_TRUE(path.CreateDirectory() && path.IsDirectory());
  EXPECT_TRUE(path.Delete());
  EXPECT_FALSE(path.Delete());
  EXPECT_FALSE(FWFilePath().Exists());
}
