#include <gtest/gtest.h>

#include "common/four_char_code.h"
#include "framework/foundation/resources/disk_image.h"
#include "framework/foundation/resources/resources.h"
#include "tests/pellix/host/files/plugin_folder.h"
#include "tools/resource_builder/packing.h"

namespace {

constexpr uint32_t kText = FourCC("TEXT");

struct ResourceFiles : testing::Test {
  ZqResourceFile* Open(const char* name, int16_t id, const std::string& text) {
    folder.Write(name, resource_builder::PackMacBinary(
                           name, resource_builder::PackResourceFork({{kText, id, "", text}})));
    return Open(name);
  }
  ZqResourceFile* Open(const char* name) {
    ZqFile* const file = folder.File(name);
    ZqResourceFile* const opened = Zq_OpenResourceFile(file);
    Zq_DestroyFileRef(file);
    return opened;
  }

  const PluginFolder folder;
  int32_t size = 7;
};

TEST_F(ResourceFiles, LookOnlyIntoThemselves) {
  ZqResourceFile* const first = Open("first.rsrc", 128, "of the first");
  ZqResourceFile* const second = Open("second.rsrc", 129, "of the second");
  ASSERT_TRUE(first && second);
  const int16_t current = MacCurResFile();
  EXPECT_EQ(MacCount1Resources(kText), 1);
  EXPECT_TRUE(MacGet1Resource(kText, 129));  // the last opened one is the current one

  void* const text = Zq_GetResource(first, kText, 128, &size);
  EXPECT_EQ(std::string(static_cast<char*>(text), size_t(size)), "of the first");
  for (const int32_t id : {129, 128 + 0x10000}) {
    EXPECT_EQ(Zq_GetResource(first, kText, id, &size), nullptr);
    EXPECT_EQ(size, 0);
  }
  EXPECT_EQ(MacCurResFile(), current);

  Zq_CloseResourceFile(first);
  EXPECT_TRUE(Zq_GetResource(second, kText, 129, &size));
  Zq_CloseResourceFile(second);
}

TEST_F(ResourceFiles, KeepBytesForEachWhoHoldsThem) {
  ZqResourceFile* const file = Open("shared.rsrc", 128, "shared");
  auto* const bytes = static_cast<char*>(Zq_GetResource(file, kText, 128, &size));
  bytes[0] = 'S';
  DiskImage::ReleaseImage(DiskImage::GetImage(128, kText));
  EXPECT_EQ(Zq_GetResource(file, kText, 128, nullptr), bytes);
  Zq_ReleaseResource(bytes);
  EXPECT_EQ(std::string(bytes, size_t(size)), "Shared");
  EXPECT_EQ(Zq_GetResource(file, kText, 128, nullptr), bytes);
  Zq_CloseResourceFile(file);
  Zq_ReleaseResource(bytes);  // went with their file
}

TEST_F(ResourceFiles, AreNullWhereThereIsNone) {
  EXPECT_EQ(Open("missing.rsrc"), nullptr);
  folder.Write("damaged.rsrc", std::string(300, 'x'));
  EXPECT_EQ(Open("damaged.rsrc"), nullptr);
  EXPECT_EQ(Zq_OpenResourceFile(nullptr), nullptr);
  EXPECT_EQ(Zq_GetResource(nullptr, kText, 128, &size), nullptr);
  EXPECT_EQ(size, 7);
  Zq_ReleaseResource(nullptr);
  Zq_CloseResourceFile(nullptr);
}

}  // namespace
