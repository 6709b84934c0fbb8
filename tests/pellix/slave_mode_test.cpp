#include "pellix/link/job_file.h"
#include "tests/pellix/scripted_pellix.h"

namespace {

class SlaveMode : public ScriptedPellix {
 protected:
  static constexpr int32_t kNotice = 10;  // milliseconds until a job begins

  SlaveMode() { slave.AttachAsSlave(); }

  void Commence(Job job = [](InterfaceRec&) {}) {
    AddJob("Pellix.pxq", job);
    slave.RequestRender();
  }

  // The files of a job that must not leave that folder.
  void WriteJob(
      const std::string& jobFolder, Job job = [](InterfaceRec&) {}) {
    WriteJobFile(PathOf(jobFolder));
    std::filesystem::rename(AddJob("Pellix.pxq", job), folder / "uploaded");
    MoveJobToItsPlace(PathOf(folder / "uploaded"));
  }

  // All that the slave can tell its master.
  std::string Outcome() const {
    int32_t number, kind;
    uint32_t module;
    std::string text;
    slave.GetError(number, module, kind, text);
    if (number != 0) text = std::to_string(number) + " " + text;
    return text + (slave.GetRenderDone() ? "done" : "") + (slave.GetUserAborted() ? "aborted" : "");
  }
  void Expect(const std::string& outcome) {
    person.PassTime(2000).Then([=, this] {
      EXPECT_EQ(Outcome(), outcome);
      EXPECT_EQ(ShownMessage(), "");
    });
  }

  SlaveLinkBlock slave;
};

}  // namespace

TEST_F(SlaveMode, NoEndOfAJobSpoilsTheNext) {
  const Job stopped = [this](InterfaceRec& record) {
    record.progressTitle = TempPString("Shading");
    record.progressChanges = InterfaceRec::kBarsChanged;
    slave.SetAbortRequest(true);
    CallBackAfter(0);
    std::string status;
    slave.GetStatusText(status);
    EXPECT_EQ(status, "Shading");
  };
  const std::pair<Job, std::string> kEnds[] = {
      {stopped, "aborted"},
      {Fail, "41 100%s wrong %n"},
      {[](InterfaceRec&) { throw 5; }, "-1 An OS exception occurred inside Pellix."},
      {nullptr, "-1 The control file could not be opened.  File: " + folder / "Pellix.pxq"},
  };
  for (const auto& end : kEnds) {
    person.Then([&] {
      Commence(end.first);
      if (!end.first) std::filesystem::remove(folder / "Pellix.pxq");
    });
    Expect(end.second);
    person.Then([this] { Commence(); });
    Expect("done");
  }
  EXPECT_TRUE(Run());
  EXPECT_FALSE(slave.IsRendererAttached());
}

TEST_F(SlaveMode, QuitsAfterFiveMinutesWithoutWorkUnlessSomeHasJustCome) {
  Commence();
  person.PassTime(kNotice).Then([this] { EXPECT_EQ(rendered.size(), 1u); });
  person.PassTime(299999).Then([this] { Commence(); });  // the quit timer is the next to fire
  Expect("done");
  bool hasWaited = false;
  person.PassTime(298000).Then([&] { hasWaited = slave.IsRendererAttached(); }).PassTime(2000);
  EXPECT_FALSE(Run());
  EXPECT_TRUE(hasWaited);
  EXPECT_EQ(rendered.size(), 2u);
}

TEST_F(SlaveMode, ALeftOverFileIsRenderedAsASingleOne) {
  AddJob("Pellix.pxq");
  person.PassTime(200);
  EXPECT_FALSE(Run());
  EXPECT_EQ(rendered.size(), 1u);
  EXPECT_EQ(Outcome(), "") << "the slave took it for its job";
}

TEST_F(SlaveMode, HearsThatThePersonHasQuit) {
  Commence([this](InterfaceRec&) { CallBackAfter(1); });
  person.PassTime(kNotice).ChooseMenu("File/Quit");
  EXPECT_FALSE(Run());
  EXPECT_EQ(Outcome(), "aborted");
}

// The slave starts another Pellix when that lasts.
TEST_F(SlaveMode, TakesNoJobWhileADialogIsOpen) {
  person.ChooseMenu("File/Set Memory Usage...").Then([this] { Commence(); });
  person.PassTime(1000).Then([this] { EXPECT_TRUE(slave.GetRenderRequest() && rendered.empty()); });
  person.Stroke(desktop::keys::kEscape);
  Expect("done");
  EXPECT_TRUE(Run());
}

TEST_F(SlaveMode, BeginsAtOnce) {
  person.PassTime(1000).Then([this] { Commence(); }).PassTime(kNotice).Then([this] {
    EXPECT_EQ(rendered.size(), 1u);
  });
  EXPECT_TRUE(Run());
}

TEST_F(SlaveMode, KeepsAJobInItsFolderAndLeavesNoneOfItsFiles) {
  const std::string job = folder / "10_0_0_7/Shot1/";
  const auto checkFolder = [=](InterfaceRec& record) { EXPECT_STREQ(record.jobFolder, job.c_str()); };
  const std::pair<Job, std::string> kEnds[] = {
      {checkFolder, "done"},
      {[=](InterfaceRec& record) { checkFolder(record), Fail(record); }, "41 100%s wrong %n"},
      {[=](InterfaceRec& record) { checkFolder(record), record.abort = 1; }, "aborted"},
      {[](InterfaceRec&) { throw 5; }, "-1 An OS exception occurred inside Pellix."},
  };
  const std::string unknown = "-1 A job of the slave names no folder.  File: " + folder / "Pellix.job";
  const auto expectNoFiles = [this] {
    EXPECT_FALSE(folder.Has("Pellix.pxq") || folder.Has("Pellix.job")) << Outcome();
  };
  for (const auto& end : kEnds) {
    person.Then([=, this] {
      WriteJob(job, end.first);
      slave.RequestRender();
    });
    Expect(end.second);
    person.Then(expectNoFiles);
  }
  for (const char* text : {"", "10_0_0_7/Shot1/"}) {
    person.Then([=, this] {
      folder.Write("Pellix.job", text);
      Commence([](InterfaceRec&) { ADD_FAILURE() << "a job ran free"; });
    });
    Expect(unknown);
    person.Then(expectNoFiles);
  }
  // Without the file it is a person's own, and stays for another try.
  person.Then([this] {
    Commence([](InterfaceRec& record) {
      EXPECT_EQ(record.jobFolder, nullptr);
      Fail(record);
    });
  });
  Expect("41 100%s wrong %n");
  EXPECT_TRUE(Run());
  EXPECT_TRUE(folder.Has("Pellix.pxq"));
}

// A crash has left it, and the slave will tell its master.
TEST_F(SlaveMode, TakesNoJobThatItIsNotAskedFor) {
  slave.SetSlaveAttached(false);
  WriteJob(folder / "job");
  Drop({AddJob("own.pxq")}).PassTime(200);
  EXPECT_TRUE(Run());
  EXPECT_EQ(rendered, std::vector<std::string>{"own"});
  EXPECT_TRUE(folder.Has("Pellix.pxq") && folder.Has("Pellix.job"));
}

TEST_F(SlaveMode, ShowsAPersonWhatFailed) {
  Drop({AddJob("bad.pxq", Fail), AddJob("next.pxq")}).PassTime(1000).Then([] {
    EXPECT_NE(ShownMessage(), "");
  });
  person.Stroke(desktop::keys::kReturn).Then([this] {
    Commence(Fail);
  });  // which moves no file behind the error
  Expect("41 100%s wrong %n");
  EXPECT_TRUE(Run());
  EXPECT_EQ(rendered, (std::vector<std::string>{"bad", "Pellix"}));
}

// Its errors are the slave's, and hold up nobody.
TEST_F(SlaveMode, BeginsInAPellixThatWasThereBefore) {
  slave.SetSlaveAttached(false);
  person.PassTime(1000).Then([this] {
    slave.AttachAsSlave();
    WriteJob(folder / "job", Fail);
    slave.RequestRender();
  });
  Expect("41 100%s wrong %n");
  Drop({AddJob("own.pxq", Fail)}).PassTime(100).Then([] { EXPECT_NE(ShownMessage(), ""); });
  person.Stroke(desktop::keys::kReturn);
  EXPECT_TRUE(Run());
}

TEST_F(SlaveMode, CanStopAPausedJob) {
  Commence([this](InterfaceRec& record) {
    CallBackAfter(1);
    EXPECT_EQ(record.abort, 1);
  });
  person.PassTime(kNotice).ChooseMenu("File/Pause").PassTime(60000).Then([this] {
    EXPECT_EQ(Outcome(), "");
    slave.SetAbortRequest(true);
  });
  Expect("aborted");
  EXPECT_TRUE(Run());
}

TEST_F(SlaveMode, DoesNotTakeAnotherRenderForItsJob) {
  slave.SetAbortRequest(true);  // of its last one
  Drop({AddJob("own.pxq", [](InterfaceRec& record) { EXPECT_EQ(record.abort, 0); })});
  Expect("");

  // It asks again before the last job has ended.
  person.Then([this] {
    AddJob("Pellix.pxq", [this](InterfaceRec& record) {
      if (rendered.size() > 2) return Fail(record);
      slave.RequestRender();
      CallBackAfter(1);
    });
    slave.RequestRender();
  });
  person.PassTime(kNotice).PassTime(5000).Then([this] { EXPECT_EQ(Outcome(), ""); });
  Expect("41 100%s wrong %n");
  EXPECT_TRUE(Run());
}

TEST_F(SlaveMode, OfAnotherVersionEndsTheProgram) {
  Commence();
  static_cast<SlaveLinkRec*>(slave.GetData())->slaveVersion = 3;
  EXPECT_FALSE(Run());
  EXPECT_EQ(exitStatus, 1);
  EXPECT_TRUE(rendered.empty());
  EXPECT_FALSE(slave.IsRendererAttached());
}
