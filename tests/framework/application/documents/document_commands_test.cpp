#include <gtest/gtest.h>

#include <deque>
#include <fstream>

#include "framework/application/documents/document.h"
#include "framework/application/documents/questions.h"
#include "framework/application/menus/commands.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/streams/stream.h"
#include "tests/support/scripted_application.h"
#include "tests/support/temporary_folder.h"

namespace {

// Writes its text to its file, unless a test has something happen to it.
struct Note : FWDocument {
  static inline std::function<void()> trouble;
  std::string text;

  void WriteTo(const FWFilePath& path) override {
    if (trouble) trouble();
    std::ofstream(path.GetText()) << text;
  }
  void ReadFrom(const FWFilePath& path) override {
    if (trouble) trouble();
    std::ifstream(path.GetText()) >> text;
  }
};

struct NoteApp : test_support::PlainApp {
  FWDocument* MakeDocument() override { return new Note; }
};

struct DocumentCommandsTest : testing::Test {
  DocumentCommandsTest() {
    Note::trouble = nullptr;
    questions.clear();
    answers.clear();
    fwAskQuestion = [](const FWQuestion& question) {
      questions.push_back(question.text);
      if (answers.empty()) return FWQuestion::kFirst;
      const FWQuestion::Answer answer = answers.front();
      answers.pop_front();
      return answer;
    };
  }
  ~DocumentCommandsTest() override {
    while (Current()) Dependable::Delete(Current());  // as quitting does
    fwAskQuestion = before;
  }

  FWApp& App() { return *application.app; }
  Note* Current() { return static_cast<Note*>(App().GetCurrentDocument()); }
  Note* MakeDirtyNote(const char* text) {
    App().DoNew();
    Current()->text = text;
    Current()->SetDirty(true);
    return Current();
  }

  test_support::ScriptedApplication application{std::make_unique<NoteApp>};
  test_support::TemporaryFolder folder;
  const decltype(fwAskQuestion) before = fwAskQuestion;
  inline static std::vector<std::string> questions;
  inline static std::deque<FWQuestion::Answer> answers;
};

}  // namespace

TEST_F(DocumentCommandsTest, KeepsADocumentOpenUntilItsChangesAreSafe) {
  Note* const note = MakeDirtyNote("work");
  answers = {FWQuestion::kSecond};
  App().DoClose();
  EXPECT_EQ(Current(), note) << "after Cancel";

  App().DoClose();  // Save, but then no file is chosen
  EXPECT_EQ(Current(), note) << "after a cancelled Save As";

  const std::string path = folder / "note.txt";
  Note::trouble = [] { throw FWDiskFullException(); };
  application.side->AnswerFiles({path});
  App().DoClose();
  EXPECT_EQ(Current(), note) << "with a full disk";
  EXPECT_NE(questions.back().find("because the disk is full"), std::string::npos);

  Note::trouble = nullptr;
  application.side->AnswerFiles({path});
  App().DoClose();
  EXPECT_EQ(Current(), nullptr);
  EXPECT_EQ(folder.Read("note.txt"), "work");
}

TEST_F(DocumentCommandsTest, OpensAFileInPlaceOfTheOpenDocument) {
  const std::string path = folder / "old.txt";
  folder.Write("old.txt", "old");
  MakeDirtyNote("new");
  answers = {FWQuestion::kSecond};
  App().OpenDocumentFile(path.c_str());
  EXPECT_EQ(Current()->text, "new");

  answers = {FWQuestion::kThird};
  App().OpenDocumentFile(path.c_str());
  EXPECT_EQ(Current()->text, "old");
  EXPECT_FALSE(Current()->IsDirty());

  Note::trouble = [] { throw FWException("it is damaged"); };
  App().OpenDocumentFile(path.c_str());
  EXPECT_EQ(Current(), nullptr);
  EXPECT_EQ(questions.back(), "Could not open the document \"old.txt\" because it is damaged.");
}

TEST_F(DocumentCommandsTest, QuitsOnlyWhenAllDocumentsCanBeClosed) {
  App().SetAllowsSeveralDocuments(true);
  MakeDirtyNote("first");
  MakeDirtyNote("second");
  answers = {FWQuestion::kThird, FWQuestion::kSecond};
  App().Quit();
  EXPECT_EQ(Current()->text, "first");
  EXPECT_FALSE(FWEventManager::Instance().QuitRequested());
  answers = {FWQuestion::kThird};
  App().Quit();
  EXPECT_TRUE(FWEventManager::Instance().QuitRequested());
}

TEST_F(DocumentCommandsTest, OffersToSaveWhatIsNotInItsFile) {
  FWOpItem item(FWMenuDescription{.title = "Save"});
  const auto canSave = [&] { return !App().CanSave(&item)->HasFlags(FWUserOp::kDisabled); };
  EXPECT_FALSE(canSave());
  App().DoNew();
  EXPECT_TRUE(canSave()) << "never saved";
  const std::string path = folder / "note.txt";
  application.side->AnswerFiles({path});
  App().DoSave();
  EXPECT_FALSE(canSave());
  Current()->SetDirty(true);
  EXPECT_TRUE(canSave());
}

TEST_F(DocumentCommandsTest, OffersTheNameOfTheFileToSaveAs) {
  const std::string name = "merry-go-round, second version.txt", path = folder / name;
  folder.Write(name, "old");
  App().OpenDocumentFile(path.c_str());
  App().DoSaveAs();
  EXPECT_EQ(application.side->questions.back().name, name);
}

TEST_F(DocumentCommandsTest, TakesItsWindowsAlong) {
  App().DoNew();
  auto* const window = new FWWindow(FWWindow::kOrdinary);
  window->CreateInRect(Current(), FWRect(10, 10, 100, 100));
  EXPECT_EQ(window->GetDocument(), Current());
  App().DoClose();
  EXPECT_FALSE(FWWindow::IsLiveWindow(window));
  EXPECT_EQ(App().GetWindows().GetCount(), 0);
}
