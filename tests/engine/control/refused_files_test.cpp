#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include "common/four_char_code.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/heaps.h"
#include "tests/support/temporary_folder.h"

using namespace engine;

// Files that the system refuses stop the run with an error, and cost nobody a file.
class RefusedFiles : public testing::Test {
 protected:
  void SetUp() override {
    ResetErrorState();
    InitHeaps(0);
    AnioSetEngineFolder((folder / "program").c_str());
  }
  void TearDown() override {
    FreeAllHeaps();
    AnioResetFolders();
    ResetErrorState();
  }

  static void ExpectError(int32_t number) {
    EXPECT_EQ(errors.moduleTag, FourCC("ANIO"));
    EXPECT_EQ(errors.number, number);
    ResetErrorState();
  }

  test_support::TemporaryFolder folder;
};

class FileSizeLimit {
 public:
  explicit FileSizeLimit(rlim_t bytes) : handler(signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit limit = {bytes, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FileSizeLimit() {
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);
  }

 private:
  rlimit before;
  sighandler_t handler;
};

TEST_F(RefusedFiles, AFullDiskIsNoticedAtTheLatestWhenTheFileIsClosed) {
  folder.Write("other.png", "kept");
  for (const uint64_t size : {5'000, 500'000}) {  // within the write buffer, and beyond it
    FileSpec* file = nullptr;
    AnioSpecFromPath("out.png", &file);
    {
      const FileSizeLimit limit(1000);
      BfioCreateWrite(file);
      BfioWriteZeros(file, size);
      BfioCloseWrite(file);
    }
    AnioFreeFileSpec(file);
    ExpectError(16);
  }
  EXPECT_EQ(folder.Read("other.png"), "kept");
}

TEST_F(RefusedFiles, ACacheFileInUseStaysWithItsUser) {
  folder.Write("CachePageFile", "pages of another renderer");
  FileSpec *user = nullptr, *late = nullptr;
  AnioOpenCacheFile(nullptr, &user);
  AnioOpenCacheFile(nullptr, &late);
  ASSERT_TRUE(AnioOpenReadWrite(user));

  EXPECT_FALSE(AnioOpenReadWrite(late));
  ExpectError(9);
  EXPECT_FALSE(AnioCreateReadWrite(late));
  ExpectError(9);
  EXPECT_EQ(folder.Read("CachePageFile"), "pages of another renderer");

  AnioClose(user);
  EXPECT_TRUE(AnioOpenReadWrite(late));
  AnioFreeFileSpec(user);
  AnioFreeFileSpec(late);
}

// Root may write everywhere, so the test steps down to a user without rights.
class CommonUser {
 public:
  CommonUser() {
    if (isRoot && seteuid(65534) != 0) ADD_FAILURE();
  }
  ~CommonUser() {
    if (isRoot && seteuid(0) != 0) ADD_FAILURE();
  }

 private:
  const bool isRoot = geteuid() == 0;
};

TEST_F(RefusedFiles, AReadOnlyFolderKeepsItsFiles) {
  folder.Write("out.png", "kept");
  chmod(folder.Path().c_str(), 0555);
  chmod((folder / "out.png").c_str(), 0444);
  FileSpec *existing = nullptr, *fresh = nullptr;
  AnioSpecFromPath("out.png", &existing);
  AnioSpecFromPath("new.png", &fresh);
  {
    const CommonUser user;
    EXPECT_FALSE(BfioCreateWrite(existing));
    ExpectError(9);
    EXPECT_FALSE(BfioCreateWrite(fresh));
    ExpectError(9);
    AnioDelete(existing);
  }
  chmod(folder.Path().c_str(), 0755);
  EXPECT_EQ(folder.Read("out.png"), "kept");
  EXPECT_FALSE(folder.Has("new.png"));
  AnioFreeFileSpec(existing);
  AnioFreeFileSpec(fresh);
}
