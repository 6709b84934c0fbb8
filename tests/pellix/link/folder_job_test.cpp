#include "pellix/link/folder_job.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "tests/pellix/program_folder.h"
#include "zavuv/exceptions.h"

namespace {

using State = FolderJob::State;

class Job : public testing::Test {
 protected:
  // The slave's side, which has been asked for a render.
  void HandOver() {
    slave.HandOver(PathOf(folder.Write("copy", "job")), PathOf(folder / "10_0_0_7"));
    EXPECT_EQ(slave.GetState(), State::waiting);
  }
  bool HasFiles() const { return folder.Has("Pellix.pxq") || folder.Has("Pellix.job"); }

  const ProgramFolder folder;
  SlaveLinkBlock link;
  FolderJob slave{link}, pellix{link}, otherPellix{link};
  InterfaceRec record;
};

}  // namespace

TEST_F(Job, BelongsToOnePellixFromItsHandOverToItsEnd) {
  EXPECT_EQ(slave.GetState(), State::none);
  EXPECT_FALSE(pellix.TakeFromSlave());
  for (const State end : {State::done, State::aborted, State::failed}) {
    HandOver();
    EXPECT_EQ(folder.Read("Pellix.pxq") + folder.Read("Pellix.job"), "job" + folder / "10_0_0_7/");
    EXPECT_TRUE(pellix.TakeFromSlave() && pellix.IsFromSlave());
    EXPECT_EQ(slave.GetState(), State::rendering);

    EXPECT_FALSE(otherPellix.TakeFromSlave() || otherPellix.TakeFromPerson() || otherPellix.Take() ||
                 slave.Withdraw());
    EXPECT_THROW(HandOver(), Zavuv::FS_InvalidPrivilegeX);
    otherPellix.End(State::failed, record);  // of nothing
    EXPECT_EQ(slave.GetState(), State::rendering);
    EXPECT_TRUE(folder.Has("Pellix.pxq") && folder.Has("copy"));

    record.errorNumber = end == State::failed ? 41 : 0;
    pellix.End(end, record);
    EXPECT_EQ(slave.GetState(), end);
    EXPECT_FALSE(HasFiles());
  }
  HandOver();
  EXPECT_TRUE(slave.Withdraw());
  EXPECT_FALSE(HasFiles() || pellix.TakeFromSlave());
}

TEST_F(Job, IsLostWhenItsPellixDies) {
  HandOver();
  const pid_t process = fork();
  if (process == 0) {
    SlaveLinkBlock ownLink;
    FolderJob job(ownLink);
    _exit(job.TakeFromSlave() ? 0 : 1);  // without an end
  }
  int status = -1;
  waitpid(process, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(slave.GetState(), State::lost);
  EXPECT_FALSE(pellix.TakeFromSlave() || pellix.TakeFromPerson());
  HandOver();
  EXPECT_TRUE(pellix.TakeFromSlave());
}

// The slave doesn't hear of it, and has to wait.
TEST_F(Job, OfAPersonIsRenderedOnceToo) {
  EXPECT_FALSE(pellix.TakeFromPerson());
  folder.Write("Pellix.pxq", "own");
  link.SetSlaveAttached(true);
  EXPECT_TRUE(pellix.TakeFromPerson());
  EXPECT_FALSE(pellix.IsFromSlave() || otherPellix.TakeFromPerson());
  folder.Write("copy", "job");
  EXPECT_THROW(slave.HandOver(PathOf(folder / "copy"), PathOf(folder / "10_0_0_7")),
               Zavuv::FS_InvalidPrivilegeX);
  pellix.End(State::aborted, record);
  EXPECT_EQ(slave.GetState(), State::none);
  EXPECT_TRUE(folder.Has("Pellix.pxq"));

  // A job takes its place, not its life.
  folder.Write("Pellix_1.pxq", "older");
  HandOver();
  EXPECT_EQ(folder.Read("Pellix.pxq") + folder.Read("Pellix_1.pxq") + folder.Read("Pellix_2.pxq"),
            "jobolderown");
  HandOver();
  EXPECT_FALSE(folder.Has("Pellix_3.pxq"));
}

// The slave may not be there to clear up after its job, or not yet.
TEST_F(Job, LeavesItsPlaceToAPersonsFile) {
  for (const bool hasBegun : {true, false}) {
    HandOver();
    EXPECT_TRUE(!hasBegun || link.TakeRenderRequest());  // by a Pellix that has died
    EXPECT_FALSE(pellix.TakeFromPerson());
    folder.Write("Pellix.pxq", "own");
    EXPECT_FALSE(pellix.TakeFromSlave());
    EXPECT_EQ(slave.GetState(), State::lost);
    EXPECT_TRUE(pellix.TakeFromPerson());
    EXPECT_FALSE(pellix.IsFromSlave());
    pellix.End(State::aborted, record);
    EXPECT_EQ(folder.Read("Pellix.pxq"), "own");

    std::filesystem::remove(folder / "Pellix.pxq");  // it is done
    EXPECT_FALSE(pellix.TakeFromSlave());
    EXPECT_EQ(slave.GetState(), State::lost);
    folder.Write("Pellix.pxq", "next");
    EXPECT_TRUE(slave.Withdraw());
    EXPECT_EQ(slave.GetState(), State::none);
    EXPECT_EQ(folder.Read("Pellix.pxq"), "next");
  }
}
