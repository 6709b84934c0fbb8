#include "pellix/link/job_file.h"

#include <gtest/gtest.h>

#include "tests/pellix/program_folder.h"

TEST(JobFile, NamesTheFolderOfAJobUntilThatIsGone) {
  const ProgramFolder folder;
  EXPECT_FALSE(ReadJobFile());
  const test_support::TemporaryFolder job;
  for (const std::string& path : {job / "first", job / "the \xC3\xBC second"}) {
    WriteJobFile(PathOf(path));
    EXPECT_EQ(ReadJobFile(), path + "/");
    EXPECT_EQ(folder.Read("Pellix.job"), path + "/");
  }
  MoveJobToItsPlace(PathOf(folder.Write("job", "job")));
  EXPECT_EQ(folder.Files().size(), 2u);
  DeleteJob();
  EXPECT_TRUE(folder.Files().empty());

  folder.Write("Pellix.pxq", "a person's own");
  DeleteJob();
  EXPECT_TRUE(folder.Has("Pellix.pxq"));
}

TEST(JobFile, TellsAJobFromAPersonsFileInItsPlace) {
  const ProgramFolder folder;
  const auto write = [&] {
    WriteJobFile(PathOf(folder / "10_0_0_7"));
    MoveJobToItsPlace(PathOf(folder.Write("job", "job")));
    EXPECT_TRUE(IsControlFileOfJob());
  };
  write();
  folder.Write("Pellix.pxq", "a person's own");
  EXPECT_FALSE(IsControlFileOfJob());
  DeleteJob();
  EXPECT_TRUE(folder.Has("Pellix.pxq") && !folder.Has("Pellix.job"));
  std::filesystem::remove(folder / "Pellix.pxq");

  // A copy of the folder has new dates, or the old ones.
  write();
  for (const char* copied : {"Pellix.pxq", "Pellix.job"}) folder.Write(copied, folder.Read(copied));
  EXPECT_TRUE(IsControlFileOfJob());
}

TEST(JobFile, IsAnErrorWhenItNamesNoFolder) {
  const ProgramFolder folder;
  const std::string path = GetJobFilePath().FileText();
  for (const std::string& text :
       {std::string(), std::string("jobs/first"), std::string("/jobs\0/", 7), "/" + std::string(5000, 'a')}) {
    folder.Write("Pellix.job", text);
    EXPECT_THROW(ReadJobFile(), Rs_JobFileX) << text;
  }
  std::filesystem::remove(path);
  std::filesystem::create_symlink("nowhere", path);
  EXPECT_THROW(ReadJobFile(), Rs_JobFileX);
  std::filesystem::remove(path);
  std::filesystem::create_directory(path);
  EXPECT_THROW(ReadJobFile(), Rs_JobFileX);
}
