#include "framework/foundation/streams/file_dialog.h"

#include <gtest/gtest.h>

namespace {

TEST(FileDialog, OffersTypesOrAllFiles) {
  static int announced;
  announced = 0;
  const FWDesktopHooks before = fwDesktop;
  fwDesktop.beforeSystemDialog = [] { ++announced; };
  const FWStr<31> title = "Open Swatches";
  FWFileDialog dialog(&title);
  fwDesktop = before;
  EXPECT_EQ(announced, 1);
  EXPECT_EQ(dialog.GetTitle(), "Open Swatches");

  EXPECT_TRUE(dialog.OffersAllFiles());  // there is nothing else
  dialog.AllowAllFiles();
  dialog.AddFileType({.extension = "swatch", .name = "Swatches"});
  EXPECT_FALSE(dialog.OffersAllFiles());
  ASSERT_EQ(dialog.GetFileTypes().size(), 1u);
  EXPECT_EQ(dialog.GetFileTypes()[0].extension, "swat");
  dialog.AllowAllFiles();
  EXPECT_TRUE(dialog.GetFileTypes().empty());
}

}  // namespace
