#include "slave/master/job_names.h"

#include <gtest/gtest.h>

#include "tests/support/job_store.h"
#include "zavuv/exceptions.h"
#include "zavuv/file_types.h"

namespace {

TEST(JobNames, FilesOfAFrame) {
  EXPECT_EQ(Jf_MakeControlName(12), "PellixTemp0000012");
  EXPECT_EQ(Jf_MakeFrameName(9999999), "Frame9999999");
  const std::pair<const char*, bool> controls[] = {
      {"PellixTemp0000012.pxq", true},
      {"PellixTemp0000012", true},
      {"PellixTemp000012.pxq", false},
      {"PellixTemp00000123.pxq", false},
      {"pellixtemp0000012.pxq", false},
      {"PellixTemp00000x2", false},
      {"PellixTemp0000012.b.pxq", false},
      {"", false},
      {".pxq", false},
  };
  for (const auto& [name, isOne] : controls) EXPECT_EQ(Jf_IsControlName(name), isOne) << name;
  EXPECT_FALSE(Jf_IsControlName(Jf_MakeControlName(12345678)));
  EXPECT_EQ(Jf_GetControlFrame("PellixTemp0000012.pxq"), 12u);
  EXPECT_TRUE(Jf_IsFrameName("Frame0000012"));
  EXPECT_EQ(Jf_GetFrameNumber("Frame0000012"), 12u);
  EXPECT_FALSE(Jf_IsFrameName("Frame0000012.img"));
}

TEST(JobNames, FilesOfAJob) {
  const test_support::JobStore store;
  const std::string job = "Shot120240131235959";
  const std::string jobs = store.folder / "Tarvona Jobs/";
  const std::pair<Zavuv::FS_Path, std::string> places[] = {
      {Jf_GetTicketPath(job), job + "/Tarvona_temp.tvk"},
      {Jf_GetControlPath(job, 7), job + "/Control Files/PellixTemp0000007.pxq"},
      {Jf_GetFramePath(job, 7), job + "/Output/Frame0000007"},
      {Jf_GetExtraOutFolder(job), job + "/Output/ExtraOut"},
      {Jf_GetExtraLocFolder(job), job + "/Output/ExtraLoc"},
      {Jf_GetTempTicketPath("Shot1"), "Temp_Shot1/Tarvona_temp.tvk"},
      {Jf_GetTempControlPath(7, "Shot1"), "Temp_Shot1/Control Files/PellixTemp0000007.pxq"},
  };
  for (const auto& [path, text] : places) EXPECT_EQ(path.FileText(), jobs + text);

  EXPECT_FALSE(Jf_IsJobName(job));
  store.Write(Jf_GetTicketPath(job), "");
  EXPECT_TRUE(Jf_IsJobName(job));
  EXPECT_EQ(Jf_GetJobBaseName(job), "Shot1");
  EXPECT_EQ(Jf_GetJobTimeStamp(job), "20240131235959");
}

TEST(JobNames, NoneLeadsOutOfTheStore) {
  const test_support::JobStore store;
  store.folder.Write("out20240131235959/Tarvona_temp.tvk", "");
  store.folder.Write("Tarvona Jobs/x", "");
  EXPECT_FALSE(Jf_IsJobName("../out20240131235959"));
  for (const char* name : {"", "..", "../out20240131235959", "a\\b", "a\nb"}) {
    EXPECT_THROW(Jf_GetJobFolder(name), Zavuv::FS_BadPathNameX) << name;
    EXPECT_THROW(Jf_GetTempControlFolder(name), Zavuv::FS_BadPathNameX) << name;
  }
}

TEST(JobNames, TypesLastUntilTheLastUserEnds) {
  Jf_StartUp();
  Jf_StartUp();
  Jf_ShutDown();
  EXPECT_NE(Zavuv::FS_GetTypeForExtension("tvk"), 0u);
  Jf_ShutDown();
  EXPECT_EQ(Zavuv::FS_GetTypeForExtension("tvk"), 0u);
}

}  // namespace
