#include "framework/foundation/resources/minimum_font_size.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/temporary_folder.h"
#include "zavuv/special_folders.h"

namespace {

TEST(MinimumFontSize, IsTheDefaultUnlessTheFileIsWhole) {
  const test_support::TemporaryFolder folder;
  Zavuv::FS_Path preferences;
  preferences.SetFromString(folder.Path().c_str());
  Zavuv::FS_RemoveSpecialFolder(Zavuv::kFS_Preferences);
  Zavuv::FS_SetSpecialFolder(Zavuv::kFS_Preferences, preferences);

  const struct {
    std::string content;
    bool useDefault;
    int32_t size;
  } cases[] = {{"", true, 9}, {std::string(1, 0), true, 9}, {{0, 12}, false, 12}, {"\1\xC8", true, 200}};
  bool useDefault = false;
  int32_t size = 0;
  FWReadMinimumFontSize(&useDefault, &size);  // no file
  EXPECT_TRUE(useDefault && size == 9);
  for (const auto& [content, expectedDefault, expectedSize] : cases) {
    folder.Write("MinimumFontSize.prf", content);
    FWReadMinimumFontSize(&useDefault, &size);
    EXPECT_EQ(useDefault, expectedDefault) << content.size();
    EXPECT_EQ(size, expectedSize) << content.size();
  }

  FWWriteMinimumFontSize(false, 14);
  FWReadMinimumFontSize(&useDefault, &size);
  EXPECT_TRUE(!useDefault && size == 14);
  FWResetMinimumFontSize();
  FWReadMinimumFontSize(&useDefault, &size);
  EXPECT_TRUE(useDefault && size == 9);
  Zavuv::FS_RemoveSpecialFolder(Zavuv::kFS_Preferences);
}

}  // namespace
