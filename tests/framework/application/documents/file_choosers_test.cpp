#include "framework/application/documents/file_choosers.h"

#include <gtest/gtest.h>

#include "common/four_char_code.h"
#include "tests/support/scripted_application.h"
#include "zavuv/file_types.h"

namespace Zavuv {

namespace {

constexpr uint32_t kPicture = FourCC("JPEG"), kScene = FourCC("SCEN");

struct FileChoosersTest : testing::Test {
  FileChoosersTest() {
    FS_RegisterFileType(kPicture, "jpg", 0);
    FS_RegisterFileType(kPicture, "jpeg", 0);
    FS_RegisterFileType(kScene, "scn", 0);
  }
  ~FileChoosersTest() override { FS_ResetFileTypes(); }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
  FS_Path path;
};

FS_Path FolderOf(const char* text) {
  FS_Path folder;
  folder.SetFromString(text);
  return folder;
}

}  // namespace

TEST_F(FileChoosersTest, ANewFileHasTheTypeOfItsNameUnlessOneIsGiven) {
  FD_NewFileChooser chooser;
  chooser.SetDefaultName("My scene.old.scn");
  chooser.SetFolder(FolderOf("/home/ada"));
  side.AnswerFiles({"/home/ada/a.jpeg"}).AnswerFiles({"/home/ada/b.xyz"}).AnswerFiles({"/home/ada/c.jpeg"});

  ASSERT_TRUE(chooser.Ask("Keep it where?", &path));
  EXPECT_EQ(path.FileText(), "/home/ada/a.jpeg");
  EXPECT_EQ(path.GetFileType(), kPicture);
  const desktop::FileQuestion& question = side.questions[0];
  EXPECT_TRUE(question.isSave);
  EXPECT_EQ(question.title, "Keep it where?");
  EXPECT_EQ(question.name, "My scene.old");
  EXPECT_EQ(question.folder, "/home/ada/");
  EXPECT_EQ(question.defaultExtension, "");

  ASSERT_TRUE(chooser.Ask("", &path));
  EXPECT_EQ(path.GetFileType(), 0);

  ASSERT_TRUE(chooser.Ask("", &path, kPicture));
  EXPECT_EQ(path.GetFileType(), kPicture);
  EXPECT_EQ(side.questions[2].defaultExtension, "jpg");
  EXPECT_EQ(side.questions[2].onlyExtensions, (std::vector<std::string>{"jpg", "jpeg"}));

  const FS_Path before = path;
  EXPECT_FALSE(chooser.Ask("", &path, kScene));
  EXPECT_EQ(path, before);
  EXPECT_EQ(path.GetFileType(), kPicture);
}

TEST_F(FileChoosersTest, OffersExistingFilesByGroupsOfTypes) {
  FD_ExistingFileChooser chooser;
  chooser.AddTypeGroup({"Pictures and scenes", {kPicture, kScene}});
  chooser.AddTypeGroup({"All", {FourCC("****")}});
  chooser.SetOKText("Take");
  side.AnswerFiles({"/a/one.scn", "/a/b\\c"});

  std::vector<FS_Path> paths;
  ASSERT_TRUE(chooser.AskMultiple("Which?", &paths));
  ASSERT_EQ(paths.size(), 2);
  EXPECT_EQ(paths[0].GetFileType(), kScene);
  EXPECT_EQ(paths[1].GetLastName(), "b\\c");  // a name like any other here
  const desktop::FileQuestion& question = side.questions[0];
  EXPECT_TRUE(question.takesSeveral);
  EXPECT_EQ(question.okText, "Take");
  ASSERT_EQ(question.filters.size(), 2);
  EXPECT_EQ(question.filters[0].pattern, "*.jpg;*.jpeg;*.scn");
  EXPECT_EQ(question.filters[1].pattern, "*.*");

  EXPECT_FALSE(chooser.AskMultiple("Which?", &paths));
  EXPECT_EQ(paths.size(), 2);
}

TEST_F(FileChoosersTest, ShowsControlsAndTellsTheirHandler) {
  struct Control : FD_Control, FD_ControlPAC {
    explicit Control(int32_t group) : group(group) {}
    FD_ControlPAC& GetPAC() override { return *this; }
    desktop::FileQuestion::Control Describe() const override { return {.group = group}; }
    bool AcceptCommand(int32_t value, std::string_view /*typed*/) override { return value == 1; }
    const int32_t group;
  };
  struct Handler : FD_ControlHandler {
    void ControlActivated(FD_Control& control) override { activated.push_back(&control); }
    void SelectionChanged(const std::vector<FS_Path>& files) override { selection = files; }
    void FolderChanged(const FS_Path& newFolder) override { folder = newFolder; }
    std::vector<FD_Control*> activated;
    std::vector<FS_Path> selection;
    FS_Path folder;
  };
  Control second(2), first(1), free(-1);
  Handler handler;
  for (Control* each : {&second, &first, &free}) handler.AddControl(*each);
  handler.SetCurrentControl(&first);
  FD_ExistingFileChooser chooser;
  chooser.SetControls(&handler);
  chooser.Ask("", &path);

  const desktop::FileQuestion& question = side.questions[0];
  ASSERT_EQ(question.controls.size(), 3);
  question.whenControlUsed(2, 1, "");
  question.whenControlUsed(0, 0, "");  // which it does not accept
  EXPECT_EQ(handler.activated, (std::vector<FD_Control*>{&first, &second}));
  question.whenSelected({"/a/b.scn"});
  ASSERT_EQ(handler.selection.size(), 1);
  EXPECT_EQ(handler.selection[0].GetFileType(), kScene);
  question.whenFolderChanged("/");
  EXPECT_EQ(handler.folder.FolderText(), "/");
}

}  // namespace Zavuv
