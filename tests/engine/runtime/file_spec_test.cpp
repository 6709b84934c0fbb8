#include "engine/runtime/file_spec.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "engine/runtime/buffered_file.h"
#include "tests/engine/runtime/engine_files.h"

namespace engine {
namespace {

using FileSpecTest = EngineFiles;

TEST_F(FileSpecTest, BareNamesGoIntoTheFolderAndPathsStay) {
  AnioSetEngineFolder("/program files/Pellix");
  const struct {
    const char *folder, *name, *path;
  } cases[] = {
      {nullptr, "a.img", "/program files/a.img"},    {nullptr, "/a.img", "/a.img"},
      {nullptr, "maps/a.img", "maps/a.img"},         {nullptr, "a\\b.img", "/program files/a\\b.img"},
      {"/scenes/one.pxq", "a.img", "/scenes/a.img"}, {"one.pxq", "a.img", "a.img"},
  };
  for (const auto& test : cases) EXPECT_STREQ(AnioJoinPath(test.folder, test.name), test.path) << test.name;
  EXPECT_STREQ(AnioSiblingPath("/scenes/one.pxq", "/maps/a.img"), "/scenes/a.img");
  EXPECT_STREQ(AnioSiblingPath(nullptr, "/maps/a.img"), "/program files/a.img");
}

TEST_F(FileSpecTest, AMissingFileIsReadIgnoringCaseThenFromTheEngineFolder) {
  folder.Write("maps/Sky.TIF", "sky");
  folder.Write("program/Sky.tif", "another sky");
  folder.Write("program/Sea.tif", "sea");
  folder.Write("März/Tür 5€.tif", "door");
  folder.Write("maps/B\xFCro.tif", "office");
  folder.Write("maps/Büro.tif", "another office");
  folder.Write("program/Ü.tif", "");
  const struct {
    const char *asked, *found;
  } cases[] = {
      {"maps/sky.tif", "maps/Sky.TIF"},
      {"maps/SEA.tif", "program/Sea.tif"},
      {"maps/lake.tif", ""},
      {"M\xE4rz/T\xFCr 5\x80.TIF", "März/Tür 5€.tif"},  // stored as Windows-1252
      {"März/T\xFCr 5\x80.tif", "März/Tür 5€.tif"},
      {"maps/B\xFCro.tif", "maps/B\xFCro.tif"},
      {"elsewhere/\xDC.tif", "program/Ü.tif"},
  };
  for (const auto& test : cases) {
    FileSpec* file = Spec(test.asked);
    EXPECT_EQ(AnioExists(file), *test.found != 0) << test.asked;
    EXPECT_EQ(AnioGetPath(file), folder / (*test.found ? test.found : test.asked));
    EXPECT_EQ(AnioOpenRead(file), *test.found != 0);
    AnioClose(file);
  }
  EXPECT_EQ(Error(), "ANIO 9");
}

TEST_F(FileSpecTest, ANamesakeThatReadingFoundIsNeitherDeletedNorWritten) {
  folder.Write("program/Frame.img", "precious");
  folder.Write("out/frame.img", "precious");
  mkdir((folder / "scenes").c_str(), 0777);
  for (const char* name : {"scenes/Frame.img", "out/Frame.img"}) {
    FileSpec* file = Spec(name);
    ASSERT_TRUE(AnioExists(file));
    EXPECT_FALSE(AnioDelete(file));
    FileSpec* other;
    EXPECT_FALSE(AnioDeleteByName(file, "Frame.img", &other));

    ASSERT_TRUE(AnioExists(file));
    EXPECT_FALSE(AnioOutputExists(file));
    ASSERT_TRUE(AnioExists(file));
    ASSERT_TRUE(AnioCreateWrite(file));
    AnioWrite(file, "new", 3);
    AnioClose(file);
    EXPECT_EQ(folder.Read(name), "new");
  }
  EXPECT_EQ(folder.Read("program/Frame.img"), "precious");
  EXPECT_EQ(folder.Read("out/frame.img"), "precious");
}

TEST_F(FileSpecTest, AFileThatItsFolderRefusesIsMadeInTheEngineFolderAndFoundAgain) {
  FileSpec* file = Spec("missing/frame.img");
  ASSERT_TRUE(AnioCreateWrite(file));
  AnioWrite(file, "one", 3);
  AnioClose(file);
  EXPECT_EQ(folder.Read("program/frame.img"), "one");

  FileSpec* again = Spec("missing/frame.img");
  EXPECT_TRUE(AnioOutputExists(again));
  ASSERT_TRUE(AnioOpenWrite(again));
  AnioSeekWrite(again, 3);
  AnioWrite(again, "two", 3);
  AnioClose(again);
  EXPECT_EQ(folder.Read("program/frame.img"), "onetwo");

  FileSpec* namesake = Spec("elsewhere/frame.img");
  EXPECT_FALSE(AnioOutputExists(namesake));
  EXPECT_FALSE(AnioCreateWrite(namesake));
  EXPECT_EQ(Error(), "ANIO 9");
  EXPECT_EQ(folder.Read("program/frame.img"), "onetwo");

  EXPECT_TRUE(AnioDelete(Spec("missing/frame.img")));
  EXPECT_FALSE(folder.Has("program/frame.img"));
}

// The address checks of a sanitized build make this strict.
TEST_F(FileSpecTest, AFileOfTheRunOutlivesTheFramesThatTurnIt) {
  folder.Write("maps/SKY.tif", "");
  const uint64_t blocks = HeapGetStats().blockCount;
  FileSpec *read = Spec("maps/sky.tif"), *written = Spec("missing/frame.img");
  for (int frames = 0; frames < 2; ++frames) {
    void* frameMemory = EngineAlloc(4);
    EXPECT_TRUE(BfioOpenRead(read));
    EXPECT_TRUE(BfioCreateWrite(written));
    EngineFreeAll(frameMemory);
    BfioCloseRead(read);
    BfioCloseWrite(written);
    EXPECT_EQ(AnioGetPath(read), folder / "maps/SKY.tif");
    EXPECT_EQ(AnioGetPath(written), folder / "program/frame.img");
  }
  AnioFreeFileSpec(read);
  AnioFreeFileSpec(written);
  EXPECT_EQ(HeapGetStats().blockCount, blocks);
}

TEST_F(FileSpecTest, ALockedTargetLeavesItsNamesakeInTheEngineFolderAlone) {
  folder.Write("out/frame.img", "locked");
  folder.Write("program/frame.img", "precious");
  FileSpec* holder = Spec("out/frame.img");
  ASSERT_TRUE(AnioOpenReadWrite(holder));
  EXPECT_FALSE(AnioCreateWrite(Spec("out/frame.img")));
  AnioClose(holder);
  EXPECT_EQ(folder.Read("out/frame.img"), "locked");
  EXPECT_EQ(folder.Read("program/frame.img"), "precious");
}

// Nobody finds the new picture there, and the old one would be taken for it.
TEST_F(FileSpecTest, ARefusedFileHasNoStandIn) {
  folder.Write("out/frame.img", "locked");
  FileSpec* holder = Spec("out/frame.img");
  ASSERT_TRUE(AnioOpenReadWrite(holder));
  EXPECT_FALSE(AnioCreateWrite(Spec("out/frame.img")));
  EXPECT_EQ(Error(), "ANIO 9");
  EXPECT_FALSE(folder.Has("program/frame.img"));
  AnioClose(holder);
}

TEST_F(FileSpecTest, ANewFileTakesItsPlaceWhenItIsWhole) {
  const auto before = [&] {
    std::filesystem::remove_all(folder / "out");
    folder.Write("out/old", "old");
    std::filesystem::create_symlink("old", folder / "out/link");
    chmod((folder / "out/old").c_str(), 0640);
  };
  for (const char* name : {"out/old", "out/link", "out/new"}) {
    for (const bool stops : {false, true}) {
      SCOPED_TRACE(std::string(name) + (stops ? " stops" : ""));
      ResetErrorState();
      before();
      FileSpec* file = Spec(name);
      ASSERT_TRUE(AnioCreateWrite(file));
      AnioWrite(file, "whole", 5);
      EXPECT_EQ(folder.Read("out/old"), "old");
      errors.AbortFlag = stops;
      AnioClose(file);
      const bool isNew = file->path == folder / "out/new";
      EXPECT_EQ(folder.Read(name), !stops ? "whole" : isNew ? "" : "old");
      EXPECT_EQ(folder.Read("out/old"), stops || isNew ? "old" : "whole");
      EXPECT_EQ(AnioExists(file), !(stops && isNew));
      EXPECT_TRUE(std::filesystem::is_symlink(folder / "out/link"));
      struct stat status;
      ASSERT_EQ(stat((folder / "out/old").c_str(), &status), 0);
      EXPECT_EQ(status.st_mode & 0777, 0640u);
      EXPECT_FALSE(folder.HasTemporaryFiles());
    }
  }
}

TEST_F(FileSpecTest, PathsCountInFullLength) {
  const std::string deep = "/" + std::string(300, 'd') + "/";
  AnioSetEngineFolder((deep + "Pellix").c_str());
  EXPECT_EQ(AnioGetEngineFolder(), deep);

  FileSpec *a, *b;
  AnioSpecFromPath("a.img", &a);
  AnioSpecFromPath("b.img", &b);
  EXPECT_EQ(AnioGetPath(a), deep + "a.img");
  EXPECT_FALSE(AnioSamePath(a, b));
  EXPECT_FALSE(AnioPathHashEquals(a, AnioPathHash(b)));
  EXPECT_TRUE(AnioPathHashEquals(a, AnioPathHash(AnioDuplicateSpec(a))));
}

// Page files keep these numbers from run to run.
TEST_F(FileSpecTest, ThePathHashCountsSignedBytes) {
  FileSpec* file;
  AnioSpecFromPath("/maps/W\xC3\xA4nde.tif", &file);
  EXPECT_EQ(AnioPathHash(file), (PathHash{0x1EB53894, 0x8FBACAD6}));
}

// References of a control file show only the names of their files.
TEST_F(FileSpecTest, FilesShownByTheSameNameHaveDifferentHashes) {
  FileSpec *brick = Spec("bricks/color.tif"), *wood = Spec("wood/color.tif");
  brick->displayName = wood->displayName = AnioCopyPath("color.tif");
  EXPECT_FALSE(AnioPathHashEquals(brick, AnioPathHash(wood)));
}

TEST_F(FileSpecTest, LongDisplayNamesKeepTheirFileName) {
  const std::string name20 = "sixteen-letters!.img", name300(300, 'n');
  const std::string folder280 = "/" + std::string(278, 'd') + "/";
  FileSpec* file;
  AnioSpecFromPath((folder280 + name20).c_str(), &file);
  EXPECT_EQ(AnioGetDisplayName(file).View(), folder280.substr(0, 232) + "..." + name20);
  AnioSpecFromPath(("/" + name300).c_str(), &file);
  EXPECT_EQ(AnioGetDisplayName(file).View(), "..." + name300.substr(0, 252));
}

TEST_F(FileSpecTest, TheTypeCodeIsTheExtensionOfAnExistingFile) {
  const struct {
    const char* name;
    uint32_t code;
  } cases[] = {{"a.tif", FourCC(".TIF")}, {".tif", FourCC("????")}, {"a.jpeg", FourCC("????")}};
  for (const auto& test : cases) {
    folder.Write(test.name, "");
    EXPECT_EQ(AnioGetTypeCode(Spec(test.name)), test.code) << test.name;
  }
  EXPECT_EQ(AnioGetTypeCode(Spec("missing.tif")), 0u);
}

TEST_F(FileSpecTest, ThePathTextTellsTheSizeItNeeds) {
  FileSpec* file;
  AnioSpecFromPath("/a.img", &file);
  int32_t length = 0;
  AnioGetPathText(file, 0, nullptr, &length);
  EXPECT_EQ(length, 7);
  char buffer[4] = {'x', 'x', 'x', 'x'};
  length = 3;
  AnioGetPathText(file, 0, buffer, &length);
  EXPECT_STREQ(buffer, "/a");
  EXPECT_EQ(length, 7);
  EXPECT_EQ(buffer[3], 'x');
}

TEST_F(FileSpecTest, RenamingTakesTheTargetsNameAndPlace) {
  folder.Write("a.img", "a");
  folder.Write("b.img", "b");
  FileSpec *file = Spec("a.img"), *target = Spec("c.img");
  AnioRename(file, target);
  EXPECT_TRUE(AnioSamePath(file, target));
  EXPECT_TRUE(AnioPathHashEquals(file, AnioPathHash(target)));
  EXPECT_EQ(folder.Read("c.img"), "a");
  EXPECT_EQ(Error(), "");
  AnioRename(file, Spec("b.img"));
  EXPECT_EQ(folder.Read("b.img"), "a");
  AnioRename(Spec("missing.img"), file);
  EXPECT_EQ(Error(), "ANIO 28");
  EXPECT_EQ(folder.Read("b.img"), "a");
}

TEST_F(FileSpecTest, AFolderYetToBeMadeHasTheSpaceOfTheOneAboveIt) {
  EXPECT_GT(AnioFreeDiskSpace(Spec("not/yet/made.img")), 0);
  EXPECT_EQ(Error(), "");
}

}  // namespace
}  // namespace engine
