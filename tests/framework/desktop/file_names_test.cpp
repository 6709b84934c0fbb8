#include "framework/desktop/file_names.h"

#include <gtest/gtest.h>

namespace desktop {

TEST(FileNames, TellsHowMuchIsTooLong) {
  const FileNameLimits limits{.name = 8, .path = 20};
  const struct {
    const char* path;
    size_t excess;
  } cases[] = {
      {"12345678", 0},
      {"/a/123456789", 1},
      {"/a/long folder/12345", 0},
      {"/a/longer folder/12345", 2},
      {"/a/longer folder here/123456789", 11},
      {"", 0},
  };
  for (const auto& each : cases) EXPECT_EQ(FileNameExcess(each.path, limits), each.excess) << each.path;
  EXPECT_EQ(FileNameExcess("/home/" + std::string(256, 'a')), 1);
}

TEST(FileNames, CutsWholeCharacters) {
  EXPECT_EQ(ShortenName("Größe", 0), "Größe");
  EXPECT_EQ(ShortenName("Größe", 1), "Größ");
  EXPECT_EQ(ShortenName("Größe", 2), "Grö");
  EXPECT_EQ(ShortenName("Größe", 3), "Grö");
  EXPECT_EQ(ShortenName("ß", 1), "");
  EXPECT_EQ(ShortenName("abc", 4), "");
}

TEST(FileNames, GivesNewFilesTheirExtension) {
  const FileQuestion free{.defaultExtension = "jpg"};
  const FileQuestion strict{.defaultExtension = "jpg", .onlyExtensions = {"jpg", "jpeg"}};
  const struct {
    const char *typed, *freely, *strictly;
  } cases[] = {
      {"shot", "shot.jpg", "shot.jpg"},
      {"shot.JPEG", "shot.JPEG", "shot.JPEG"},
      {"shot.2", "shot.2", "shot.2.jpg"},
      {"v1.0/shot", "v1.0/shot.jpg", "v1.0/shot.jpg"},
      {"", "", ""},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(CompleteFileName(each.typed, free), each.freely);
    EXPECT_EQ(CompleteFileName(each.typed, strict), each.strictly);
    EXPECT_EQ(CompleteFileName(each.typed, {}), each.typed);
  }
}

}  // namespace desktop
