#include "slave/master/jobs.h"

#include <gtest/gtest.h>

#include "slave/master/job_ticket.h"
#include "tests/support/job_store.h"
#include "zavuv/exceptions.h"
#include "zavuv/files.h"

namespace {

using Zavuv::FS_Path;

FS_Path Below(FS_Path folder, const char* name) {
  folder.AppendName(name);
  return folder;
}

class Jobs : public testing::Test {
 protected:
  std::string Start(const std::string& name) const {
    Jf_CreateTempTicket({.name = name});
    store.Write(Jf_GetTempControlPath(1, name), "scene");
    return Jf_CommitTempJob(name);
  }

  const test_support::JobStore store;
};

TEST_F(Jobs, StartUnderTheirNameAndTheTime) {
  EXPECT_TRUE(Jf_ListJobs().empty());
  const std::string job = Start("Shot1.a");
  Jf_CreateTempTicket({.name = "Shot2"});
  EXPECT_EQ(Jf_GetJobBaseName(job), "Shot1.a");
  EXPECT_EQ(Jf_ListJobs(), std::vector{job});
  EXPECT_TRUE(Zavuv::FS_FileExists(Jf_GetControlPath(job, 1)));
  EXPECT_TRUE(Zavuv::FS_DirectoryExists(Jf_GetOutputFolder(job)));
  EXPECT_FALSE(Zavuv::FS_DirectoryExists(Jf_GetTempJobFolder("Shot1.a")));
  EXPECT_THROW(Jf_CommitTempJob("Shot1.a"), Zavuv::FS_Exception);
}

TEST_F(Jobs, AreDeletedWithAllTheirFiles) {
  const std::string job = Start("Shot1"), other = Start("Shot2");
  const auto before = store.Files();
  store.Write(Jf_GetFramePath(job, 1), "picture");
  store.Write(Below(Jf_GetExtraOutFolder(job), "pass_1.tga"), "pass");
  store.Write(Below(Jf_GetExtraLocFolder(job), "pass.tga"), "pass");
  std::vector<FS_Path> extras;
  Jf_ListExtraOutputs(job, extras);
  Jf_ListExtraOutputs(other, extras);
  EXPECT_EQ(extras, std::vector{Below(Jf_GetExtraOutFolder(job), "pass_1.tga")});

  Jf_DeleteJob(job);
  Jf_DeleteJob(job);
  EXPECT_FALSE(Zavuv::FS_DirectoryExists(Jf_GetJobFolder(job)));
  EXPECT_EQ(Jf_ListJobs(), std::vector{other});
}

TEST_F(Jobs, AFolderOfAPersonStays) {
  const std::string job = Start("Shot1");
  store.Write(Below(Below(Jf_GetOutputFolder(job), "Mine"), "notes"), "x");
  store.Write(Jf_GetFramePath(job, 1), "picture");
  Jf_DeleteJob(job);
  EXPECT_EQ(store.Files(), (std::map<std::string, std::string>{{job + "/Output/Mine/notes", "x"}}));
}

TEST_F(Jobs, MayEndBeforeTheyStart) {
  Jf_CreateTempTicket({.name = "Shot1"});
  store.Write(Jf_GetTempControlPath(1, "Shot1"), "scene");
  Jf_DeleteTempJob("Shot1");
  Jf_DeleteTempJob("Shot1");
  EXPECT_FALSE(Zavuv::FS_DirectoryExists(Jf_GetTempJobFolder("Shot1")));
}

}  // namespace
