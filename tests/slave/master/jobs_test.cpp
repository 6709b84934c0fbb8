#include "slave/master/jobs.h"

#include <gtest/gtest.h>

#include "slave/master/job_names.h"
#include "slave/master/job_ticket.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/special_folders.h"

namespace {

TEST(Jobs, BeginAndEnd) {
  const test_support::TemporaryFolder folder;
  Zavuv::FS_Path program;
  program.SetFromString(folder.Path().c_str());
  Zavuv::FS_SetSpecialFolder(Zavuv::kFS_ProgramFolder, program);
  const Jf_StartupGuard store;
  Jf_CreateTempTicket({.name = "Shot1"});
  const std::string job = Jf_CommitTempJob("Shot1");
  EXPECT_EQ(Jf_ListJobs(), std::vector{job});
  EXPECT_FALSE(Jf_GetNumberExtraOutputs(job));
  Jf_DeleteJob(job);
  EXPECT_TRUE(Jf_ListJobs().empty());
}

}  // namespace
