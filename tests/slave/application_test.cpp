#include "slave/application.h"

#include <gtest/gtest.h>

#include "framework/application/documents/dialogs.h"
#include "framework/controls/static_text.h"
#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"
#include "pellix/link/slave_preferences.h"
#include "tests/pellix/program_folder.h"
#include "tests/slave/protocol/local_listener.h"

namespace {

namespace keys = desktop::keys;

class ScriptedSlave : public testing::Test {
 protected:
  ScriptedSlave() { SetSlavePort(port); }
  ~ScriptedSlave() override { desktop::End(); }

  static desktop::ScriptedSide& BeginDesktop() {
    auto side = std::make_unique<desktop::ScriptedSide>();
    desktop::ScriptedSide& person = *side;
    desktop::Begin(std::move(side));
    return person;
  }

  // The texts of a window, line by line.
  static std::string TextsOf(FWWindow& window) {
    std::string texts;
    for (FWView* view = window.ViewMngr().GetViewTree()->FirstChild(); view; view = view->NextPeer()) {
      if (const auto* const text = dynamic_cast<StaticText*>(view))
        texts += text->GetText().View(), texts += '\n';
    }
    return texts;
  }
  static std::string Rows() {
    const std::string texts = TextsOf(*FWApp::Instance()->GetWindows().GetFirst()->GetItem());
    return texts.substr(texts.find('\n') + 1);
  }

  const ProgramFolder folder;
  desktop::ScriptedSide& person = BeginDesktop();
  const uint16_t port = LocalListener().Address().GetPort();
};

}  // namespace

TEST_F(ScriptedSlave, ShowsWhatAnEventHasToSay) {
  const auto tell = [](const char* master, const char* job, const char* status) {
    static_cast<Sg_App*>(FWApp::Instance())->HandleSlaveStatus({master, job, status});
    return Rows();
  };
  person.Then([&] {
    EXPECT_EQ(Rows(), "Master:  No Master\nJob:  No Job\nStatus:  Waiting\n");
    EXPECT_EQ(tell("10.0.0.7", "", "100%s"), "Master:  10.0.0.7\nJob:  No Job\nStatus:  100%s\n");
    EXPECT_EQ(tell("", "Shot1", ""), "Master:  10.0.0.7\nJob:  Shot1\nStatus:  100%s\n");
    FWReportAssertion("", "Job");
    EXPECT_TRUE(person.alerts.empty()) << "a failed check must not hold up the jobs";
  });
  person.ClickCloseBox();
  EXPECT_EQ(SlaveAppMain(), 0);
}

TEST_F(ScriptedSlave, TakesPortsThatProgramsMayUse) {
  const auto enter = [&](const char* text) -> desktop::ScriptedSide& {
    return person.ChooseMenu("File/Set Port Number...").Type(text).Stroke(keys::kReturn);
  };
  for (const char* text : {"1023", "65536", "port", "-1616", "99999999999"}) {
    enter(text).Then([=, this] {
      ASSERT_TRUE(GetFrontModalDialog()) << text;
      EXPECT_EQ(TextsOf(*GetFrontModalDialog()), "Invalid Port Number!\n") << text;
      EXPECT_EQ(GetSlavePort(), port) << text;
    });
    person.Stroke(keys::kReturn);
  }
  enter("1024").Then([] {
    EXPECT_EQ(TextsOf(*GetFrontModalDialog()), "Please restart Tarvona Slave!\n");
    EXPECT_EQ(GetSlavePort(), 1024);
  });
  person.Stroke(keys::kReturn);  // which ends it
  EXPECT_EQ(SlaveAppMain(), 0);
}
