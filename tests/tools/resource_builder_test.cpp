#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <tuple>

#include "common/four_char_code.h"
#include "framework/application/views/window_layout.h"
#include "framework/controls/static_text.h"
#include "framework/foundation/resources/disk_image.h"
#include "framework/foundation/resources/resources.h"
#include "tests/support/opened_resources.h"
#include "tests/support/stored_bytes.h"
#include "tests/support/temporary_folder.h"
#include "tools/resource_builder/listing.h"

using namespace resource_builder;
using test_support::StoredBytes;
using test_support::TemporaryFolder;

static std::string BytesOf(const std::string& listing) {
  TemporaryFolder folder;
  folder.Write("sound.bin", "raw");
  return MakeResources({folder.Write("a.txt", listing)}).at(0).bytes;
}

TEST(ResourceBuilder, MakesTextsAndRawData) {
  EXPECT_EQ(BytesOf("STR# 128 Errors\n  \"Say \\\"no\\\".\"\n  \"\"\n"),
            StoredBytes().Put(uint16_t(2)).Raw("\x09Say \"no\".").Put(uint8_t(0)).bytes);
  EXPECT_EQ(BytesOf("snd 1\n  file = sound.bin\n"), "raw");
}

TEST(ResourceBuilder, MakesMenus) {
  const std::string menu = BytesOf(
      "FMNU 128 File\n"
      "  \"Open\" icon 300 key O\n"
      "  \"Save\" shift key S command 12\n"
      "  -\n"
      "  \"More\" menu 129\n"
      "  \"Quit\"\n"
      "  \"Icon\" icon 7\n");
  StoredBytes expected;
  expected.Put(0, 6);
  expected.Put(0, 0).Raw("scon\x04OpenO").Put(uint8_t(0), uint16_t(0), 300, 0);
  expected.Put(12, 0).Raw("scut\x04SaveS").Put(uint8_t(1), uint16_t(0));
  expected.Put(0, 0).Raw("sept");
  expected.Put(0, 0).Raw("subm\x04More").Put(129);
  expected.Put(0, 0).Raw("stnd\x04Quit");
  expected.Put(0, 0).Raw("icon\x04Icon").Put(7, 0);
  EXPECT_EQ(menu, expected.bytes);
}

TEST(ResourceBuilder, PacksPicturesInRuns) {
  EXPECT_EQ(BytesOf("argb 1\n  a = 010203\n  b = 80040506\n  . = clear\n  aaa\n  ab.\n"),
            StoredBytes().Put(3, 2).Raw("\x03\xFF\x01\x02\x03\x81\x80\x04\x05\x06").Put(0).bytes);
  // A control byte stands for at most 128 pixels.
  const std::string row(300, 'a');
  EXPECT_EQ(BytesOf("argb 1\n  a = 01010101\n  " + row + "\n").substr(8),
            "\x7F\x01\x01\x01\x01\x7F\x01\x01\x01\x01\x2B\x01\x01\x01\x01");
}

TEST(ResourceBuilder, OtherToolsReadDrawings) {
  TemporaryFolder folder;
  for (const char* size : {"3x2", "37x20", "300x9"}) {
    const auto run = [&](const std::string& command) {
      return std::system(("cd " + folder.Path() + " && " + command).c_str());
    };
    ASSERT_EQ(run("convert -size " + std::string(size) + " plasma:fractal -depth 8 a.png"), 0);
    const auto resource = MakeResources({folder.Write("a.txt", "PICT 14 Bar\n  file = a.png\n")}).at(0);
    folder.Write("a.pict", std::string(512, '\0') + resource.bytes);
    EXPECT_EQ(run("compare -metric AE a.pict a.png null: 2> /dev/null"), 0) << size;
  }
}

TEST(ResourceBuilder, LayoutsHaveTheViewsOfTheirLines) {
  const std::string bytes = BytesOf(
      "WINT 1000 Memory\n"
      "  size = 260 90\n"
      "  FWView 7 at 10 12 140 26 name \"box\" disabled tab\n"
      "    StaticText at 11 13 0 0 \"Memory\"\n"
      "  OKButton 1 at 170 50 250 74 default\n");
  GlobalSerialStream stream(bytes.data(), int32_t(bytes.size()), 1);
  const FWWindowLayout layout = FWWindowLayout::Read(stream);
  ASSERT_EQ(layout.views.size(), 4u);
  const auto& [root, box, text, button] =
      std::tie(*layout.views[0], *layout.views[1], *layout.views[2], *layout.views[3]);
  EXPECT_EQ(root.GetBounds(), FWRect(0, 0, 260, 90));
  EXPECT_EQ(box.GetBounds(), FWRect(10, 12, 140, 26));
  EXPECT_EQ(box.GetViewName(), "box");
  EXPECT_TRUE(box.IsDisabled() && box.IsInTabList());
  EXPECT_EQ(text.Parent(), &box);
  EXPECT_EQ(dynamic_cast<StaticText&>(text).GetText(), "Memory");
  EXPECT_EQ(button.Parent(), &root);
  EXPECT_TRUE(button.IsDefaultButton());
  EXPECT_EQ(layout.lastID, 9);  // the root and the text had none
}

TEST(ResourceBuilder, ErrorsNameTheLine) {
  const struct {
    const char *listing, *error;
  } cases[] = {
      {"  \"text\"\n", ":1: no resource begins before this line"},
      {"argb\n", ":1: a resource begins with a type of four characters and a number"},
      {"argb 40000\n", ":1: 40000 is not from -32768 to 32767"},
      {"argb 1\n  file = none.png\n", ":2: "},
      {"argb 1\n  . = clear\n  ..\n  .\n", ":4: the row is not as long as the first one"},
      {"argb 1\n  . = clear\n  .x\n", ":3: the character x has no colour"},
      {"crsr 1\n  . = clear\n  ..\n", ":1: the cursor has no hot spot"},
      {"snd 1\n  file = none\n", ":2: the file cannot be read"},
      {"STR# 1\n  \"a\n", ":2: the text has no closing \""},
      {"STR# 1\n\n# again\nSTR# 1\n", ":4: the same resource is at "},
      {"FMNU 1\n  \"a\" kex b\n", ":2: \"kex\" is not known here"},
      {"PICT 1\n  . = clear\n  ...\n", ":1: a drawing has no clear pixels"},
      {"WINT 1\n", ":1: a layout has a \"size = WIDTH HEIGHT\""},
      {"WINT 1\n  Vew 1\n", ":2: \"Vew\" is no class of views"},
      {"WINT 1\n  FWView at 1 2 3\n", ":2: \"at\" needs 4 more"},
      {"WINT 1\n  FWView 1 blue\n", ":2: \"blue\" is not known here"},
  };
  for (const auto& [listing, error] : cases) {
    try {
      BytesOf(listing);
      ADD_FAILURE() << listing;
    } catch (const SourceError& caught) {
      EXPECT_NE(std::string(caught.what()).find(std::string("/a.txt") + error), std::string::npos)
          << caught.what();
    }
  }
}

TEST(ResourceBuilder, OtherToolsUnpackTheFile) {
  TemporaryFolder folder;
  const std::string fork = PackResourceFork({{FourCC("TEXT"), 128, "Greeting", "Hello"}});
  folder.Write("packed", PackMacBinary("name", fork, "data"));
  ASSERT_EQ(std::system(("cd " + folder.Path() + " && macsave -3 < packed").c_str()), 0);
  EXPECT_EQ(folder.Read("name.rsrc"), fork);
  EXPECT_EQ(folder.Read("name.data"), "data");
}

// The application's own ones.
TEST(ResourceBuilder, TheReaderFindsEveryResource) {
  const auto sources =
      std::filesystem::path(__FILE__).parent_path().parent_path().parent_path() / "resources";
  std::vector<std::string> listings;
  for (const auto& entry : std::filesystem::directory_iterator(sources)) {
    if (entry.path().extension() == ".txt") listings.push_back(entry.path());
  }
  const std::vector<ResourceRecord> resources = MakeResources(listings);
  ASSERT_FALSE(resources.empty());

  const test_support::OpenedResources opened(resources);
  for (const ResourceRecord& resource : resources) {
    const FWResourceBuffer found(resource.type, resource.id);
    EXPECT_EQ(std::string(found.GetData(), found.GetData() + found.GetSize()), resource.bytes) << resource.id;
    if (resource.type != FourCC("argb")) continue;
    DiskImage* image = DiskImage::GetImage(resource.id, resource.type);
    EXPECT_TRUE(image && image->HasBitmap()) << resource.id;
    DiskImage::ReleaseImage(image);
  }
}
