#include <csignal>

#include "framework/application/documents/dialogs.h"
#include "framework/desktop/open_requests.h"
#include "pellix/main_window.h"
#include "pellix/render_record.h"
#include "platform/system.h"
#include "tests/pellix/scripted_pellix.h"

using Names = std::vector<std::string>;
using Interactive = ScriptedPellix;
using SingleFile = ScriptedPellix;
namespace keys = desktop::keys;

static bool HandOver(const std::string& path) {
  return desktop::SendRequest(platform::ProgramPath(), desktop::OpenCommand(path));
}

static std::string Status() { return std::string(GetInterfaceRec()->infoText[kStatusSlot - 1].View()); }

TEST_F(Interactive, RendersFilesInTheOrderOfTheirArrivalAndStays) {
  const std::string third = AddJob("third.pxq"), fourth = AddJob("a\\b/fourth one.pxq");
  const std::string first = AddJob("first.pxq", [&](InterfaceRec&) {
    EXPECT_TRUE(HandOver(third));
    CallBackAfter(0);
    CallBackAfter(1);
    CallBackAfter(1);
  });
  Drop({first, AddJob("letter.txt"), AddJob("second.pxq")}).PassTime(100);
  Drop({fourth}).PassTime(5000);  // in the middle of the first one
  person.PassTime(400000).Then([] { EXPECT_EQ(Status(), "Status: Done"); });
  EXPECT_TRUE(Run());
  EXPECT_EQ(rendered, (Names{"first", "second", "third", "fourth one"}));
}

TEST_F(Interactive, AnErrorHoldsTheQueueUntilAnotherFileComes) {
  const auto checkFresh = [](InterfaceRec& record) {
    EXPECT_EQ(record.errorNumber | record.errorKind | record.errorMessage.length | record.abort, 0);
  };
  Drop({AddJob("bad.pxq", Fail), AddJob("next.pxq", checkFresh)}).PassTime(1000);
  person.Then([] { EXPECT_EQ(ShownMessage(), "Pellix Error: 100%s wrong %n"); }).Stroke(keys::kReturn);
  person.PassTime(5000).Then([&] {
    EXPECT_EQ(rendered, Names{"bad"});
    EXPECT_EQ(Status(), "Status: Failed");
  });
  Drop({AddJob("throws.pxq", [](InterfaceRec&) { throw 5; })}).PassTime(1000);
  person.Then([] { EXPECT_EQ(ShownMessage(), "An OS exception occurred inside Pellix."); });

  // One that comes while the message is still there is not lost either.
  Drop({AddJob("last.pxq", checkFresh)}).PassTime(1000).Then([&] { EXPECT_EQ(rendered.size(), 3u); });
  person.Stroke(keys::kReturn).PassTime(1000);
  EXPECT_TRUE(Run());
  EXPECT_EQ(rendered, (Names{"bad", "next", "throws", "last"}));
  EXPECT_EQ(exitStatus, 0);
}

TEST_F(Interactive, AMissingFileHoldsNothingUp) {
  Drop({folder / "missing.pxq"}).PassTime(1000).Then([] {
    EXPECT_EQ(ShownMessage(), "");
    EXPECT_EQ(Status(), "Status: File Not Found");
  });
  Drop({folder / "missing.pxq", AddJob("next.pxq")}).PassTime(1000);
  Run();
  EXPECT_EQ(rendered, Names{"next"});
}

TEST_F(Interactive, APauseHoldsTheEngineUntilResumeOrQuit) {
  int32_t turns = 0;
  const std::string job = AddJob("long.pxq", [&](InterfaceRec& record) {
    CallBackAfter(1);
    ++turns;
    EXPECT_EQ(record.abort, 0);
    CallBackAfter(1);
    ++turns;
    EXPECT_EQ(record.abort, 1);
  });
  Drop({job, AddJob("never.pxq")}).PassTime(1);
  person.ChooseMenu("File/Pause")
      .PassTime(60000)
      .Then([&] { EXPECT_EQ(turns, 0); })
      .ChooseMenu("File/Resume");
  person.ChooseMenu("File/Pause").PassTime(60000).Then([&] { EXPECT_EQ(turns, 1); });
  person.KeyDown(keys::kControl).Stroke('Q');
  EXPECT_FALSE(Run());
  EXPECT_EQ(turns, 2);
  EXPECT_EQ(rendered, Names{"long"});
}

TEST_F(Interactive, OneCallbackAnswersAllThatThePersonHasDone) {
  const std::string job = AddJob("long.pxq", [&](InterfaceRec& record) {
    CallBackAfter(5);
    EXPECT_FALSE(IsMainWindowVisible());
    EXPECT_EQ(record.abort, 1);
    EXPECT_FALSE(HandOver("late.pxq"));
  });
  Drop({job}).PassTime(1);
  person.Click({300, 300}).ChooseMenu("File/Hide Window").Move({20, 20}).ClickCloseBox();
  EXPECT_FALSE(Run());
  EXPECT_EQ(rendered, Names{"long"});
}

TEST_F(Interactive, NoRenderBeginsUnderADialog) {
  person.ChooseMenu("File/Set Memory Usage...");
  Drop({AddJob("job.pxq", [](InterfaceRec&) { EXPECT_EQ(GetModalCount(), 0); })}).PassTime(1000);
  person.Stroke(keys::kEscape).PassTime(1000);
  Run();
  EXPECT_EQ(rendered, Names{"job"});
}

TEST_F(Interactive, ARequestToEndDoesNotWaitForADialog) {
  Drop({AddJob("bad.pxq", Fail)}).PassTime(1000).Then([] { std::raise(SIGTERM); }).PassTime(1000);
  EXPECT_FALSE(Run());
}

TEST_F(SingleFile, RendersItsFileAndNoOtherAndQuits) {
  AddJob("Pellix.pxq", [](InterfaceRec&) { EXPECT_FALSE(HandOver("other.pxq")); });
  Drop({AddJob("other.pxq")}).PassTime(1000);
  EXPECT_FALSE(Run());
  EXPECT_EQ(rendered, Names{"Pellix"});
}

TEST_F(SingleFile, QuitsOnceItsErrorIsRead) {
  AddJob("Pellix.pxq", Fail);
  std::string message;
  person.PassTime(60000).Then([&] { message = ShownMessage(); }).Stroke(keys::kReturn).PassTime(1000);
  EXPECT_FALSE(Run());
  EXPECT_EQ(message, "Pellix Error: 100%s wrong %n");
}
