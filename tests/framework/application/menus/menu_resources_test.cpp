#include "framework/application/menus/menu_resources.h"

#include <gtest/gtest.h>

#include <optional>

#include "common/four_char_code.h"
#include "tests/support/opened_resources.h"
#include "tests/support/stored_bytes.h"

using resource_builder::ResourceRecord;
using test_support::StoredBytes;

namespace {

constexpr char kListing[] = R"(
FMNU 128 File
  "Open..."    key O
  "Save as..." key S shift command 12
  "Print"      icon 300
  -
  "Recent"     menu 129

FMNU 129 Recent
  "a.pxq"
  "Lost"       menu 130

FMNU 200 Holds itself
  "More"       menu 201

FMNU 201
  "Still more" menu 200
)";

int Update(FWUserOp*) { return 0; }

class MenuResources : public testing::Test {
 protected:
  void Open(const std::vector<ResourceRecord>& records) { opened.emplace(records); }
  const std::vector<FWMenuDescription>* Read(int32_t id, bool isPopup = false) {
    return ReadMenuResource(id, resource, Update, nullptr, isPopup);
  }

  const std::vector<ResourceRecord> listed = test_support::ListedResources(kListing);
  std::optional<test_support::OpenedResources> opened;
  FWMenuResource resource;
};

}  // namespace

TEST_F(MenuResources, DescribeCommandsAndSubmenus) {
  Open(listed);
  const auto* const items = Read(128);
  ASSERT_TRUE(items);
  ASSERT_EQ(items->size(), 5u);
  const FWMenuDescription &open = items->at(0), &save = items->at(1), &separator = items->at(3);
  EXPECT_EQ(open.title, "Open...");
  EXPECT_EQ(open.modifiers, 0x100);
  EXPECT_EQ(open.update, Update);
  EXPECT_EQ(save.command, 12);
  EXPECT_EQ(save.key, 'S');
  EXPECT_EQ(save.modifiers, 0x300);
  EXPECT_EQ(items->at(2).command, 128 * 65536 + 3);
  EXPECT_EQ(items->at(2).icon, 300);
  EXPECT_EQ(separator.title, "-");
  EXPECT_EQ(separator.flags, 8u);
  EXPECT_EQ(separator.update, nullptr);

  const FWMenuDescription& recent = items->at(4);
  ASSERT_EQ(recent.count, 2);
  EXPECT_EQ(recent.flags, 0x80u);
  EXPECT_EQ(recent.table[0].title, "a.pxq");
  EXPECT_EQ(recent.table[1].count, 0);
  EXPECT_EQ(Read(128, true)->at(4).flags, 0x86u);

  FWStr<63> title = "as before";
  GetMenuItemText(128, 6, title);
  GetMenuItemText(128, 0, title);
  GetMenuItemText(7, 1, title);
  EXPECT_EQ(title, "as before");
  GetMenuItemText(128, 5, title);
  EXPECT_EQ(title, "Recent");
}

TEST_F(MenuResources, AreRefusedWhenDamaged) {
  std::vector<ResourceRecord> records = listed;
  const std::string whole = records[0].bytes;
  constexpr uint32_t kMenu = FourCC("FMNU");
  for (int16_t size = 1; size < int16_t(whole.size()); ++size) {
    records.push_back({kMenu, int16_t(1000 + size), "", whole.substr(0, size_t(size))});
  }
  records.push_back({kMenu, 300, "", StoredBytes().Put(0, INT32_MAX, 0, 0).Raw("stnd\1a").bytes});
  records.push_back({kMenu, 301, "", StoredBytes().Put(0, 1, 0, 0).Raw("what\1a").bytes});
  records.push_back({kMenu, 302, "", StoredBytes().Put(0, 0).bytes});
  Open(records);
  for (int32_t size = 1; size < int32_t(whole.size()); ++size) EXPECT_EQ(Read(1000 + size), nullptr) << size;
  for (const int32_t id : {200, 201, 300, 301, 302, 303, 128 + 65536}) EXPECT_EQ(Read(id), nullptr) << id;
}

TEST_F(MenuResources, CutLongTitlesAtWholeCharacters) {
  const std::string title = std::string(62, 'a') + "\u00E9t\u00E9";
  Open({{FourCC("FMNU"), 1, "",
         StoredBytes().Put(0, 1, 0, 0).Raw("stnd").Put(uint8_t(title.size())).Raw(title).bytes}});
  ASSERT_TRUE(Read(1));
  EXPECT_EQ(Read(1)->at(0).title, std::string(62, 'a'));
}
