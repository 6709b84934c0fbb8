#include <filesystem>

#include "tests/framework/desktop/qt/qt_side_fixture.h"

namespace desktop {

namespace {

// Waits until so many dialogs are open. Nothing gives a window the keys here, as a window manager would.
std::string FocusOn(const std::string& title, int32_t dialogs = 1) {
  const std::string search = "xdotool search --onlyvisible --name ";
  return "for i in $(seq 200); do [ $(" + search +
         "'^(Keep|Open|Error)$' | wc -l) = " + std::to_string(dialogs) + " ] && break; sleep 0.1; done; " +
         search + "'^" + title + "$' windowfocus --sync %@; sleep 0.2; ";
}
std::string Type(const std::string& text) { return "xdotool type '" + text + "'; "; }
std::string Press(const std::string& keys) { return "xdotool key " + keys + "; "; }

struct FileQuestionsTest : QtSideTest {
  FileQuestionsTest() {
    for (const char* name : {"old.pxq", "other.pxq", "notes.txt"}) folder.Write(name, "");
  }

  std::vector<std::string> Ask(const FileQuestion& question, const std::string& acts) {
    auto person = Begin(FocusOn(question.title) + acts);
    const std::vector<std::string> files = side->AskForFiles(question);
    person.wait();
    return files;
  }

  const test_support::TemporaryFolder folder;
  const FileQuestion newFile{.isSave = true,
                             .isOverFrame = true,
                             .title = "Keep",
                             .folder = folder.Path(),
                             .defaultExtension = "pxq"};
  const FileQuestion existingFiles{.takesSeveral = true,
                                   .isOverFrame = true,
                                   .title = "Open",
                                   .folder = folder.Path(),
                                   .okText = "Take",
                                   .filters = {{"Scenes and notes", "*.pxq;*.txt"}, {"All", "*.*"}}};
};

using Files = std::vector<std::string>;

}  // namespace

TEST_F(FileQuestionsTest, AsksBeforeAFileIsReplaced) {
  EXPECT_EQ(Ask(newFile, Type("new") + Press("Return")), Files{folder / "new.pxq"});
  EXPECT_EQ(Ask(newFile, Type("old") + Press("Return") + FocusOn("Keep", 2) + Press("alt+n") +
                             FocusOn("Keep") + Press("Escape")),
            Files{});
}

TEST_F(FileQuestionsTest, CutsANameThatIsTooLong) {
  const std::string fitting(251, 'a');  // with ".pxq" 255 bytes
  EXPECT_EQ(Ask(newFile, Type(fitting + "b") + FocusOn("Error", 2) + Press("Return") + FocusOn("Keep") +
                             Type("c") + Press("Return")),
            Files{folder / (fitting + ".pxq")});
}

TEST_F(FileQuestionsTest, CutsANameThatIsTooLongForTheNextFolder) {
  FileQuestion question = newFile;
  for (int32_t i = 0; i < 15; ++i) question.folder += "/" + std::string(250, 'f');
  const std::string next = question.folder + "/" + std::string(200, 'g');
  std::filesystem::create_directories(next);
  const std::string name(4095 - next.size() - 5, 'a');  // with a slash and ".pxq"
  const std::string enter = "xdotool mousemove 160 95 click --repeat 2 1; ";
  EXPECT_EQ(Ask(question, Type(name + "bcd") + enter + FocusOn("Error", 2) + Press("Return") +
                              FocusOn("Keep") + Press("alt+s")),
            Files{next + "/" + name + ".pxq"});
}

TEST_F(FileQuestionsTest, WantsAFolderThatIsThere) {
  const std::string back = "../" + std::filesystem::path(folder.Path()).filename().string();
  EXPECT_EQ(Ask(newFile, Type("none/new") + Press("Return") + FocusOn("Keep", 2) + Press("Return") +
                             FocusOn("Keep") + Press("ctrl+a") + Type(back + "//new") + Press("Return")),
            Files{folder / "new.pxq"});
}

TEST_F(FileQuestionsTest, AnswersOnlyFilesThatExist) {
  EXPECT_EQ(Ask(existingFiles, Type("none.pxq") + Press("Return") + FocusOn("Open", 2) + Press("Return") +
                                   FocusOn("Open") + Press("ctrl+a") + Type("\"old.pxq\" \"notes.txt\"") +
                                   Press("Return")),
            (Files{folder / "old.pxq", folder / "notes.txt"}));
}

TEST_F(FileQuestionsTest, TakesTheClicksFromTheFrameBehind) {
  side->PlaceFrame({0, 0, 1000, 700});
  ReadWhile(Begin("true"));
  messages.clear();
  Ask(existingFiles,
      "xdotool mousemove " + PlaceInFrame(5, 5) + " click 1; " + FocusOn("Open") + Press("Escape"));
  ReadWhile(Begin("true"));
  for (const Message& message : messages) EXPECT_NE(message.kind, Message::Kind::mouseDown);
}

TEST_F(FileQuestionsTest, ShowsControlsOfTheProgramAndTellsWhatHappens) {
  using Kind = FileQuestion::Control::Kind;
  ImageBuffer picture(FWRect(0, 0, 60, 12));
  for (int32_t i = 0; i < 60 * 12; ++i) picture.Row<uint32_t>(i / 60)[i % 60] = 0xFF2060C0;
  FileQuestion question = existingFiles;
  question.controls = {
      {.kind = Kind::picture, .picture = &picture},
      {.kind = Kind::text, .text = "How to read it:"},
      {.kind = Kind::checkBox, .text = "As a &copy", .value = 1},
      {.kind = Kind::radioButton, .text = "Once", .value = 1, .group = 1},
      {.kind = Kind::radioButton, .text = "&Every frame", .group = 1},
      {.kind = Kind::dropDownList, .text = "&Unit:", .choices = {"Metre", "Inch"}, .value = 1},
      {.kind = Kind::editField, .text = "&Prefix:", .typed = "a"}};
  // The person goes on once the program has heard of each thing, however slow it is.
  const test_support::TemporaryFolder notes;
  std::string told;
  const auto tell = [&](const std::string& what) { notes.Write("told", told += what + " "); };
  const auto until = [&](const std::string& what) {
    return "for i in $(seq 400); do grep -qs '" + what + " ' " + notes.Path() +
           "/told && break; sleep 0.05; done; ";
  };
  question.whenControlUsed = [&](size_t index, int32_t value, const std::string& typed) {
    tell(std::to_string(index) + "=" + std::to_string(value) + typed);
  };
  question.whenSelected = [&](const Files& files) {
    std::string names = "files:";
    for (const std::string& file : files) names += file.substr(file.rfind('/'));
    tell(names);
  };
  question.whenFolderChanged = [&](const std::string& in) { tell("folder:" + in.substr(in.rfind('/'))); };
  std::filesystem::create_directory(folder / "sub");
  const Files files = Ask(question, Press("alt+c") + until("2=0") + Press("alt+e") + until("4=1") +
                                        Press("alt+u Up") + until("5=0") + Press("alt+p") + Type("b") +
                                        until("6=0b") + Press("alt+n") + Type("old.pxq") + Press("ctrl+a") +
                                        Type("sub") + Press("Return") + until("folder:/sub") +
                                        Type("../notes.txt") + until("files:/notes.txt") + Press("Return"));
  EXPECT_EQ(files, Files{folder / "notes.txt"});
  const std::string start = "folder:" + folder.Path().substr(folder.Path().rfind('/'));
  EXPECT_EQ(told, start + " 2=0 4=1 5=0 6=0b files:/old.pxq files: folder:/sub files:/notes.txt ");
}

}  // namespace desktop
