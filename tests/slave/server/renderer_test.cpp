#include "slave/server/renderer.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <filesystem>

#include "examples/scene_writer/control_file.h"
#include "tests/slave/server/slave_folder.h"

// Here the test is Pellix. Where a process must be there, something else has its name.
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;

// Ends at once without an argument, which is how the slave starts it.
constexpr char kSomeProgram[] = "/usr/bin/sleep";

class RunningPellix {
 public:
  explicit RunningPellix(std::string path) {
    std::string seconds = "1000";
    char* const arguments[] = {path.data(), seconds.data(), nullptr};
    EXPECT_EQ(posix_spawn(&process, path.c_str(), nullptr, nullptr, arguments, environ), 0);
  }
  ~RunningPellix() {
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
  }
  RunningPellix(const RunningPellix&) = delete;

 private:
  pid_t process;
};

std::string Job(const std::string& output = "picture.png") {
  scene_writer::ControlFile job;
  job.Init({.output = output});
  job.Quit();
  return job.Compose();
}

class Renderer : public testing::Test {
 protected:
  Renderer() {
    fs::copy(kSomeProgram, folder / "Pellix");
    EXPECT_EQ(master.Acquire(), 0);
    EXPECT_EQ(master.Put("Pellix_temp.pxq", Job()), 0);
  }
  ~Renderer() override { master.Release(); }

  const SlaveFolder folder;
  SlaveLinkBlock link;
  FolderJob job{link};  // as Pellix sees it
  Rs_Renderer renderer{link};
  Master master{renderer, {kMaster, "", "Shot1"}};
};

TEST_F(Renderer, HandsAJobToPellixAndFollowsIt) {
  const RunningPellix pellix(folder / "Pellix");
  folder.Write("10_0_0_7/Shot1/Temp/old", "");
  folder.Write("10_0_0_7/Shot1/ExtraOut/old", "");
  EXPECT_EQ(master.Status(), "0 rests 0");
  EXPECT_EQ(master.Commence(), 0);
  EXPECT_EQ(folder.Read("Pellix.job"), folder / "10_0_0_7/Shot1/");
  EXPECT_TRUE(folder.Has("Pellix.pxq"));
  EXPECT_FALSE(folder.Has("10_0_0_7/Shot1/Temp/old") || folder.Has("10_0_0_7/Shot1/ExtraOut/old"));
  EXPECT_EQ(master.Status(), "0 runs 0");
  EXPECT_TRUE(job.TakeFromSlave());
  EXPECT_EQ(master.Status(), "0 runs 0");

  // Nobody disturbs it, not even its master.
  const auto before = folder.Files();
  EXPECT_EQ(master.Commence(), kRCP_NoAccess);
  EXPECT_EQ(folder.Files(), before);

  using State = FolderJob::State;
  InterfaceRec record;
  record.errorMessage = TempPString("broken");
  for (const auto& [end, status] :
       {std::pair(State::done, "0 rests 1000"), std::pair(State::failed, "12 rests 0"),
        std::pair(State::aborted, "13 rests 0")}) {
    job.End(end, record);
    EXPECT_EQ(master.Status(), status);
    EXPECT_EQ(master.Commence(), 0);
    EXPECT_TRUE(job.TakeFromSlave());
  }
}

// It was ended and started again, while Pellix went on.
TEST_F(Renderer, FollowsAJobThatItHasNotGivenOutItself) {
  const RunningPellix pellix(folder / "Pellix");
  EXPECT_EQ(master.Commence(), 0);
  link.AttachAsSlave();
  Rs_Renderer next(link);
  Master sameMaster(next, {kMaster, "", "Shot1"});
  for (int i = 0; i < 3; ++i) EXPECT_EQ(sameMaster.Status(), "0 runs 0");  // while the job waits
  EXPECT_TRUE(job.TakeFromSlave());
  EXPECT_EQ(sameMaster.Status(), "0 runs 0");
  EXPECT_EQ(sameMaster.Commence(), kRCP_NoAccess);
  job.End(FolderJob::State::done, {});
  EXPECT_EQ(sameMaster.Status(), "0 rests 1000");
}

// A person's Pellix may go on beside it.
TEST_F(Renderer, BeginsTheNextJobWhenPellixHasDied) {
  const RunningPellix personsPellix(folder / "Pellix");
  EXPECT_EQ(master.Commence(), 0);
  {
    FolderJob dead(link);
    EXPECT_TRUE(dead.TakeFromSlave());
  }
  EXPECT_EQ(master.Status(), "12 rests 0");
  EXPECT_EQ(master.Commence(), 0);
  EXPECT_EQ(master.Status(), "0 runs 0");
}

TEST_F(Renderer, TellsAtOnceThatAPersonsFileHasTakenTheJobsPlace) {
  const RunningPellix pellix(folder / "Pellix");
  EXPECT_EQ(master.Commence(), 0);
  folder.Write("Pellix.pxq", "own");
  EXPECT_EQ(master.Status(), "12 rests 0");
  EXPECT_EQ(folder.Read("Pellix.pxq"), "own");
  EXPECT_FALSE(folder.Has("Pellix.job") || link.GetRenderRequest());
}

// Pellix may have been opened by a person, and never look for it.
TEST_F(Renderer, TakesBackAJobThatPellixHasNotBegun) {
  const RunningPellix pellix(folder / "Pellix");
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(master.Commence(), 0);
    EXPECT_EQ(master.Stop(), 0);
    EXPECT_EQ(master.Status(), "13 rests 0");
    EXPECT_FALSE(folder.Has("Pellix.pxq") || folder.Has("Pellix.job") || link.GetRenderRequest());
  }
}

TEST_F(Renderer, StartsPellixOnceMoreWhenItHasMissedTheJob) {
  const auto statusAtLast = [this] {
    std::string status;
    do status = master.Status();
    while (status == "0 runs 0");
    return status;
  };
  for (const bool hasBegun : {false, true}) {
    EXPECT_EQ(master.Commence(), 0);
    EXPECT_TRUE(!hasBegun || link.TakeRenderRequest());  // and has died
    EXPECT_EQ(statusAtLast(), "12 rests 0");
  }
}

TEST_F(Renderer, SaysWhatKeepsAJobFromStarting) {
  fs::permissions(folder / "Pellix", fs::perms::owner_read);
  EXPECT_EQ(master.Commence(), kRCP_CantLaunchPellix);
  EXPECT_FALSE(folder.Has("Pellix.pxq") || folder.Has("Pellix.job") || link.GetRenderRequest());
  EXPECT_EQ(master.Put("Pellix_temp.pxq", "x", 1000, 12'000'000), 0);  // nearly all of it is a hole
  EXPECT_EQ(master.Commence(), 1);
  fs::remove(folder / "10_0_0_7/Shot1/Pellix_temp.pxq");
  EXPECT_EQ(master.Commence(), kRCP_NotFound);
  fs::remove(folder / "Pellix");
  EXPECT_EQ(master.Commence(), kRCP_PellixNotFound);
  EXPECT_EQ(Master(renderer, {kMaster + 1, "", ""}).Commence(), kRCP_SlaveIsBusy);
}

}  // namespace
