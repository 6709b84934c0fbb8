#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "common/four_char_code.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/heaps.h"
#include "tests/support/engine_run.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/picture.h"
#include "tests/support/sample_jobs.h"
#include "tests/support/temporary_folder.h"

using namespace engine;
using test_support::FileSizeLimit;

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

// What others hold on the disk may make room for what is written.
TEST_F(RefusedFiles, WritingGoesOnAsLongAsOthersGiveWay) {
  static int offers;
  const std::string content(5000, 'a');
  for (const auto& [offered, error] : {std::pair{2, 16}, {4, 0}}) {
    offers = offered;
    AnioSetDiskRoomCallback([] {
      rlimit limit;
      getrlimit(RLIMIT_FSIZE, &limit);
      limit.rlim_cur += 1000;
      return offers-- > 0 && setrlimit(RLIMIT_FSIZE, &limit) == 0;
    });
    FileSpec* file = nullptr;
    AnioSpecFromPath("out.png", &file);
    const FileSizeLimit limit(1000);
    AnioCreateWrite(file);
    AnioWrite(file, content.data(), content.size());
    AnioClose(file);
    AnioFreeFileSpec(file);
    EXPECT_EQ(errors.number, error);
    ResetErrorState();
  }
  EXPECT_EQ(folder.Read("out.png"), content);
}

// It would only have spared later runs to read their maps.
TEST(FullDisk, CostsAFinishedJobNothingButItsPageCache) {
  const test_support::TemporaryFolder folder;
  folder.Write("cube.geo", test_support::CubeGeometry());
  folder.Write("picture.tga", test_support::MapPicture());
  scene_writer::ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.output = "out"});
  job.Main("out", test_support::MapFrame());
  const FileSizeLimit limit(kPageSize);
  const test_support::EngineRun run = test_support::RunEngine(folder, job.Compose());
  EXPECT_EQ(run.error, "") << run.message;
  EXPECT_TRUE(run.deleted);
  EXPECT_EQ(test_support::ReadPng(folder / "out").width, 8);
  EXPECT_FALSE(folder.Has("CachePageFile"));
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
