#include "framework/application/menus/commands.h"

#include <gtest/gtest.h>

#include "framework/application/events/event.h"

namespace {

int Quit(FWUserOp*) { return 7; }

constexpr FWMenuDescription kRecent[] = {{.title = "a.pxq", .command = 21},
                                         {.title = "b.pxq", .command = 22}};
constexpr FWMenuDescription kFile[] = {
    {.title = "Open", .command = 1, .key = 'O', .modifiers = FWEvent::kCommand},
    {.title = "Recent", .command = 2, .table = kRecent, .count = 2},
    {.title = "-", .flags = FWUserOp::kSeparator},
    {.title = "Quit", .command = 3, .execute = Quit, .key = 'Q', .modifiers = FWEvent::kCommand}};
constexpr FWMenuDescription kEdit[] = {{.title = "Copy", .command = 4}};
constexpr FWMenuDescription kMenus[] = {{.title = "File", .command = 100, .table = kFile, .count = 4},
                                        {.title = "Edit", .command = 101, .table = kEdit, .count = 1}};

class Commands : public testing::Test {
 protected:
  FWOpMenu root{{.title = "Root", .table = kMenus, .count = 2}};
  FWOpMenu& file = static_cast<FWOpMenu&>(*root.GetItem(0));
};

std::string Titles(const FWUserOp& top) {
  std::string titles;
  int32_t depth = 0;
  for (const FWUserOp* node = &top; node; node = node->NextInTree(&top, &depth)) {
    titles += std::string(size_t(depth), '.') + std::string(node->GetTitle().View()) + " ";
  }
  return titles;
}

}  // namespace

TEST_F(Commands, FormATreeAsDescribed) {
  EXPECT_EQ(Titles(root), "Root .File ..Open ..Recent ...a.pxq ...b.pxq ..- ..Quit .Edit ..Copy ");
  EXPECT_EQ(file.GetItem(2)->GetFlags(), 0x18u);
  EXPECT_TRUE(file.HasFlags(FWUserOp::kMenu | FWUserOp::kHasNoIcons));
  EXPECT_EQ(file.CountItems(), 4);
  EXPECT_EQ(file.GetItem(0)->CountItems(), 0);
  EXPECT_EQ(file.GetItem(3)->Execute(), 7);
  for (const int32_t index : {-1, 4}) EXPECT_EQ(file.GetItem(index), nullptr);
}

TEST_F(Commands, AreFound) {
  struct Case {
    const char* path;
    int32_t command, index;
  };
  for (const Case& sought :
       {Case{"Edit", 101, 1}, Case{"File:Quit", 3, 0}, Case{":File::Recent:b.pxq", 22, 0},
        Case{"Recent:Copy", 4, 1}, Case{"file", 0, -1}, Case{"Edit:Quit", 0, -1}, Case{"", 0, -1},
        Case{":", 0, -1}}) {
    int32_t index = 99;
    const FWUserOp* const found = root.FindByPath(sought.path, &index);
    EXPECT_EQ(found ? found->GetCommand() : 0, sought.command) << sought.path;
    EXPECT_EQ(index, sought.index) << sought.path;
  }
  int32_t index = 99;
  EXPECT_EQ(root.FindByCommand(4, &index)->GetTitle(), "Copy");
  EXPECT_EQ(index, 1);
  EXPECT_EQ(file.FindByCommand(4), nullptr);
  EXPECT_EQ(root.FindByKey('Q', FWEvent::kCommand | FWEvent::kSpace)->GetCommand(), 3);
  EXPECT_EQ(root.FindByKey('Q', FWEvent::kCommand | FWEvent::kCapsLock), nullptr);
}

TEST_F(Commands, AreChangedAlsoBehindTheirMenu) {
  file.EnableCommand(4, false);
  file.CheckCommand(4, true);
  EXPECT_TRUE(root.FindByCommand(4)->HasFlags(FWUserOp::kDisabled | FWUserOp::kChecked));
  file.DeleteCommand(4);
  file.DeleteCommand(2);
  file.DeleteItem(0);
  EXPECT_EQ(Titles(root), "Root .File ..- ..Quit .Edit ");
}

TEST_F(Commands, MoveWithinTheTree) {
  FWUserOp* const quit = file.GetItem(3);
  quit->Unlink();
  quit->InsertBefore(file.GetItem(0));
  FWUserOp* const open = file.GetItem(1);
  open->Unlink();
  open->InsertAfter(root.GetItem(0));
  EXPECT_EQ(Titles(root), "Root .File ..Quit ..Recent ...a.pxq ...b.pxq ..- .Open .Edit ..Copy ");
}

TEST_F(Commands, AreCopiedOneLevelDeep) {
  const FWOpMenu copy(file);
  EXPECT_EQ(Titles(copy), "File .Open .Recent .- .Quit ");
  EXPECT_FALSE(copy.GetItem(1)->HasFlags(FWUserOp::kMenu));
  EXPECT_TRUE(copy.GetItem(3)->HasFlags(FWUserOp::kIconsAreShared));
  EXPECT_EQ(copy.GetItem(3)->GetKey(), 'Q');
  EXPECT_EQ(copy.GetParent(), nullptr);

  FWUserOp& open = *file.GetItem(0);
  open.SetFlags(FWUserOp::kTitleChanged, false);
  EXPECT_FALSE(open.SetTitle("Open"));
  EXPECT_EQ(open.GetFlags(), 0u);
  EXPECT_TRUE(open.SetTitle("Close"));
  EXPECT_EQ(open.GetFlags(), uint32_t(FWUserOp::kTitleChanged));
}
