#include "zavuv/safe_file.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <string>

#include "tests/support/file_size_limit.h"
#include "tests/support/temporary_folder.h"

using namespace Zavuv;
using test_support::TemporaryFolder;

namespace {

void Save(const std::string& path, const std::string& content, int32_t backups) {
  FS_Path target;
  target.SetFromString(path.c_str());
  Strm_SafeFile file(target, Strm_Mode::write, backups, true);
  file.GetStream()->Write(content.data(), content.size());
  file.Commit();
}

int CountFiles(const TemporaryFolder& folder) {
  return int(std::distance(std::filesystem::directory_iterator(folder.Path()), {}));
}

TEST(ZavuvSafeFile, ReplacesAndKeepsBackups) {
  const TemporaryFolder folder;
  for (const char* const content : {"first", "second", "third"}) Save(folder / "Slaves", content, 1);
  EXPECT_EQ(folder.Read("Slaves"), "third");
  EXPECT_EQ(folder.Read("Slaves.bak"), "second");
  EXPECT_EQ(CountFiles(folder), 2);
}

// All of it still lies in the stream's buffer when the file is closed.
TEST(ZavuvSafeFile, AFullDiskLeavesTheOldFile) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("Slaves", "old");
  {
    const test_support::FileSizeLimit limit(1000);
    EXPECT_THROW(Save(path, std::string(5000, 'n'), 0), FS_DiskFullX);
    EXPECT_THROW(Save(folder / "New", std::string(5000, 'n'), 0), FS_DiskFullX);
  }
  EXPECT_EQ(folder.Read("Slaves"), "old");
  EXPECT_EQ(CountFiles(folder), 1);
}

// Another process saves without end while this one looks at the file, and is killed somewhere in between.
TEST(ZavuvSafeFile, IsWholeAtAnyMoment) {
  const std::string versions[] = {std::string(100'000, 'a'), std::string(50'000, 'b')};
  for (int run = 0; run < 40; ++run) {
    const TemporaryFolder folder;
    const std::string path = folder.Write("Slaves", versions[0]);
    const pid_t saver = fork();
    if (saver == 0) {
      for (int i = 1;; ++i) Save(path, versions[i % 2], run % 2);
    }
    const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds(5'000 + 731 * run);
    int looks = 0, whole = 0;
    const auto look = [&] {
      const std::string content = folder.Read("Slaves");
      ++looks;
      whole += content == versions[0] || content == versions[1];
    };
    while (std::chrono::steady_clock::now() < end) look();
    kill(saver, SIGKILL);
    int status;
    waitpid(saver, &status, 0);
    look();
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL);
    EXPECT_EQ(whole, looks);
  }
}

}  // namespace
