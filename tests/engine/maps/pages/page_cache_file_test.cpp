#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <functional>
#include <memory>

#include "tests/engine/maps/cache_run.h"
#include "tests/support/file_size_limit.h"

using namespace engine;

class PageCacheFile : public CacheRuns {
 protected:
  // A cube map with palettes, a map that went, a plain one and a shadow buffer, in this order in the file.
  void FillCache() {
    BeginRun();
    CachedMapRec* cube = AddMap(8, 300, 100, 6);
    CachedMapRec* gone = AddMap(32, 200, 200);
    CachedMapRec* plain = AddMap(48, 100, 50);
    for (uint32_t face = 0; face < 6; ++face) {
      Store(*cube, face, faces[face] = RandomBytes(300 * 100));
      cube->palettes[face] = static_cast<AlphaColor*>(CacheAlloc(4096));
      std::fill_n(cube->palettes[face], 256, AlphaColor{1, {float(face), 0.5f, 0.25f}});
    }
    Store(*plain, 0, plainPixels = RandomBytes(100 * 50 * 6));
    plain->imageFile = {1, 2};
    plain->matteFile = {3, 4};
    plain->imageStamp = 5;
    plain->matteStamp = 6;
    plain->gamma = 2.2f;
    plain->effectCode = 7;
    plain->background = {1, {2, 3, 4}};
    plain->frameNumber = -8;
    plain->frameDuration = 0.04;
    plain->isStill = plain->hasToneCurve = true;
    plain->opaque = true;

    pageDirectory.maps.Remove(gone);
    CacbFreeRun(gone->pageRun);
    CacheFree(gone->pages[0]);
    CacheFree(gone);

    auto* buffer = CacheNew<ShadowBufferRec>();
    buffer->rect = {-10, -20, 60, 80, 100, 70};
    buffer->tilesAcross = 2;
    buffer->matrix[3][2] = 9;
    buffer->projection.yFactor = 10;
    buffer->farthest = 11;
    buffer->file = {12, 13};
    buffer->pageRun = CacbAllocRun(4);
    buffer->pages = NewPages(buffer->pageRun->offset, 4);
    for (int i = 0; i < 4; ++i) *CacbPageForWrite(buffer->pages[i]) = uint8_t(20 + i);
    pageDirectory.shadowBuffers.AddFirst(buffer);
    EndRun();
    EXPECT_FALSE(errors.AbortFlag);
  }

  static bool IsEmpty() {
    EXPECT_FALSE(errors.AbortFlag);
    EXPECT_FALSE(errors.QuietFlag);
    return pageDirectory.freeRuns.count + pageDirectory.maps.count + pageDirectory.shadowBuffers.count == 0;
  }

  void ExpectFilledCache() const {
    ASSERT_EQ(pageDirectory.maps.count, 2u);
    ASSERT_EQ(pageDirectory.shadowBuffers.count, 1u);
    ASSERT_EQ(pageDirectory.freeRuns.count, 1u);
    const CachedMapRec& plain = *pageDirectory.maps.head;
    EXPECT_EQ(Pixels(plain, 0), plainPixels);
    EXPECT_EQ(plain.imageFile, (PathHash{1, 2}));
    EXPECT_EQ(plain.matteFile, (PathHash{3, 4}));
    EXPECT_EQ(plain.imageStamp, 5u);
    EXPECT_EQ(plain.matteStamp, 6u);
    EXPECT_EQ(plain.gamma, 2.2f);
    EXPECT_EQ(plain.effectCode, 7u);
    EXPECT_EQ(plain.background.color.blue, 4);
    EXPECT_EQ(plain.frameNumber, -8);
    EXPECT_EQ(plain.frameDuration, 0.04);
    EXPECT_TRUE(plain.isStill && plain.hasToneCurve);
    EXPECT_TRUE(plain.opaque);
    EXPECT_EQ(plain.lastUse.runClock, 0u);

    const CachedMapRec& cube = *pageDirectory.maps.tail;
    for (uint32_t face = 0; face < 6; ++face) {
      EXPECT_EQ(Pixels(cube, face), faces[face]);
      EXPECT_EQ(cube.palettes[face][255].color.red, float(face));
    }
    const ShadowBufferRec& buffer = *pageDirectory.shadowBuffers.head;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(*CacbPageBytes(buffer.pages[i]), 20 + i);
    EXPECT_EQ(buffer.rect, (Rect{-10, -20, 60, 80, 100, 70}));
    EXPECT_EQ(buffer.matrix[3][2], 9);
    EXPECT_EQ(buffer.projection.yFactor, 10);
    EXPECT_EQ(buffer.farthest, 11);
    EXPECT_EQ(buffer.file, (PathHash{12, 13}));
  }

  std::string File() const { return folder.Read("CachePageFile"); }

  std::vector<uint8_t> faces[6], plainPixels;
};

TEST_F(PageCacheFile, ServesTheNextRunsWithoutBeingChanged) {
  FillCache();
  const std::string file = File();
  for (int i = 0; i < 2; ++i) {
    BeginRun();
    ExpectFilledCache();
    EndRun();
    EXPECT_EQ(File(), file);
  }
}

TEST_F(PageCacheFile, ServesOnlyRunsWithItsKey) {
  for (const auto& [written, read, expected] :
       {std::tuple{5, 5, true}, {5, 6, false}, {-1, INT32_MAX, true}, {-1, -1, false}}) {
    BeginRun(kPlenty, written);
    Store(*AddMap(32, 1, 1), 0, {1, 2, 3, 4});
    EndRun();
    BeginRun(kPlenty, read);
    EXPECT_EQ(IsEmpty(), !expected) << written << ' ' << read;
    EndRun();
  }
}

TEST_F(PageCacheFile, GrowsAndReusesRunsOfTheSameLength) {
  FillCache();
  BeginRun();
  const uint64_t end = pageDirectory.end;
  Store(*AddMap(32, 200, 150), 0, RandomBytes(120'000));
  EXPECT_EQ(pageDirectory.end, end + 12 * kPageSize);
  EXPECT_EQ(pageDirectory.freeRuns.count, 1u);
  Store(*AddMap(32, 200, 200), 0, RandomBytes(160'000));  // in place of the one that went
  EXPECT_EQ(pageDirectory.freeRuns.count, 0u);
  EndRun();
  BeginRun();
  EXPECT_EQ(pageDirectory.maps.count, 4u);
  EndRun();
}

TEST_F(PageCacheFile, IsDeletedWhenMostOfItIsFree) {
  BeginRun();
  Store(*AddMap(32, 1, 1), 0, {1, 2, 3, 4});
  CacbFreeRun(CacbAllocRun(1));
  EndRun();
  EXPECT_TRUE(folder.Has("CachePageFile"));
  BeginRun();
  CacbFreeRun(CacbAllocRun(2));
  EndRun();
  EXPECT_FALSE(folder.Has("CachePageFile"));
}

TEST_F(PageCacheFile, LeavesOutImagesThatAreNotComplete) {
  BeginRun();
  Store(*AddMap(32, 1, 1), 0, {1, 2, 3, 4});
  AddMap(32, 100, 100);
  Store(*AddMap(8, 1, 1), 0, {1});  // without its palette
  pageDirectory.maps.AddFirst(CacheNew<CachedMapRec>());
  Store(*AddMap(32, 1, 1, 6), 0, {1, 2, 3, 4});
  EndRun();
  BeginRun();
  EXPECT_EQ(pageDirectory.maps.count, 1u);
  EXPECT_EQ(pageDirectory.freeRuns.count, 3u);
  EndRun();
}

// Maps that only earlier frames have used can be read again.
TEST_F(PageCacheFile, GivesTheRoomOfPastMapsBackToAFullDisk) {
  const auto blocks = [&] {
    struct stat status;
    return stat((folder / "CachePageFile").c_str(), &status) == 0 ? status.st_blocks : 0;
  };
  BeginRun();  // with a single frame, so that pages go to the disk
  Store(*AddMap(32, 700, 700), 0, RandomBytes(700 * 700 * 4));
  CachedMapRec& current = *AddMap(32, 100, 100);
  current.lastUse.Renew();
  const std::vector<uint8_t> pixels = RandomBytes(100 * 100 * 4);
  Store(current, 0, pixels);
  const auto before = blocks();

  FileSpec* picture;
  AnioSpecFromPath("picture", &picture);
  AnioCreateWrite(picture);
  {
    const test_support::FileSizeLimit full(1);
    AnioWrite(picture, "picture", 7);
  }
  EXPECT_TRUE(errors.AbortFlag);  // another disk may be full
  ResetErrorState();
  AnioFreeFileSpec(picture);
  EXPECT_EQ(pageDirectory.maps.count, 1u);
  EXPECT_EQ(Pixels(current, 0), pixels);
  if (pageDirectory.freeRuns.head->isEmptied) {  // where the system can do it
    EXPECT_LT(blocks(), before / 4);
  }

  const std::vector<uint8_t> again = RandomBytes(700 * 700 * 4);
  const CachedMapRec& next = *AddMap(32, 700, 700);
  Store(next, 0, again);
  EXPECT_EQ(Pixels(next, 0), again);
  EXPECT_EQ(Pixels(current, 0), pixels);
  EndRun();
}

// ---- Damage ----

namespace {

constexpr size_t kChecksum = 12, kEnd = 16, kCounts = 24;

template <class T>
void Put(std::string& file, size_t place, T value) {
  std::memcpy(&file[place], &value, sizeof value);
}

size_t End(const std::string& file) {
  uint64_t end;
  std::memcpy(&end, &file[kEnd], sizeof end);
  return end;
}

// Makes the checksum right again, so that nothing but sense can tell what is wrong.
void Seal(std::string& file) {
  Put(file, kChecksum, 0);
  uint32_t sum = 2166136261;
  for (const uint8_t byte : file.substr(End(file)) + file.substr(0, kPageSize)) sum = (sum ^ byte) * 16777619;
  Put(file, kChecksum, sum);
}

}  // namespace

TEST_F(PageCacheFile, IsRefusedWhenItsHeaderOrDirectoryIsDamaged) {
  FillCache();
  const std::string file = File();
  for (int i = 0; i < 400; ++i) {
    std::string damaged = file;
    if (i % 4 == 0) {
      damaged.resize(random() % file.size());
    } else {
      const size_t directorySize = file.size() - End(file);
      const size_t place = i % 4 == 1 ? random() % 40 : End(file) + random() % directorySize;
      damaged[place] = char(damaged[place] ^ (1 + random() % 255));
    }
    folder.Write("CachePageFile", damaged);
    BeginRun();
    ASSERT_TRUE(IsEmpty()) << i;
    EndRun();
  }
}

TEST_F(PageCacheFile, IsRefusedWhenItMakesNoSense) {
  FillCache();
  const std::string file = File();
  const size_t free = End(file), plain = free + 16, cube = plain + 112, shadow = file.size() - 248;
  const size_t pages = End(file) / kPageSize;
  struct Case {
    const char* name;
    size_t place;
    uint32_t value;
    bool accepted = false;
  };
  const Case cases[] = {
      {"as it is", 36, 0, true},
      {"end past the file", kEnd, uint32_t((pages + 1) * kPageSize)},
      {"more maps than there are", kCounts + 4, 3},
      {"run without pages", free, 0},
      {"run past the end", free, uint32_t(pages)},
      {"run of the greatest length", free, UINT32_MAX},
      {"run in the header", free + 8, 0},
      {"run between pages", free + 8, 3 * kPageSize + 1},
      {"run of another image", free + 8, kPageSize},
      {"fewer pages than the image needs", cube, 18},
      {"taller image", plain + 68, 51},
      {"empty image", plain + 60, 0},
      {"two faces", plain + 92, 2},
      {"other texels", plain + 96, 32},
      {"no texels", plain + 96, 7},
      {"no tiles", plain + 100, 0},
      {"other tiles", plain + 100, 1},
      {"fewer pages than the buffer needs", shadow, 2},
      {"other tiles of the buffer", shadow + 240, 1},
  };
  for (const Case& c : cases) {
    std::string changed = file;
    Put(changed, c.place, c.value);
    Seal(changed);
    folder.Write("CachePageFile", changed);
    BeginRun();
    EXPECT_EQ(IsEmpty(), !c.accepted) << c.name;
    EndRun();
  }
}

TEST_F(PageCacheFile, DoesNoHarmWhateverItHolds) {
  FillCache();
  const std::string file = File();
  int accepted = 0;
  for (int i = 0; i < 500; ++i) {
    std::string changed = file;
    const size_t records[] = {End(file), End(file) + 16, End(file) + 128, file.size() - 248};
    const size_t place = i % 5 == 0 ? random() % 40 : records[i % 4] + random() % (i % 4 == 0 ? 16 : 112);
    if (place / 8 == kEnd / 8) continue;
    changed[place] = char(random());
    Seal(changed);
    folder.Write("CachePageFile", changed);
    BeginRun();
    accepted += !IsEmpty();
    for (const CachedMapRec* map = pageDirectory.maps.head; map; map = map->next) {
      for (uint32_t face = 0; face < map->faceCount; ++face) {
        EXPECT_EQ(Pixels(*map, face).size(),
                  size_t(map->imageRect.width) * map->imageRect.height * BytesPerPixel(map->depthCode));
      }
    }
    EXPECT_FALSE(errors.AbortFlag);
    EndRun();
  }
  EXPECT_GT(accepted, 25);
}

// ---- Several renderers ----

namespace {

// Runs the steps in a process of its own, which stops between them until it is told to go on.
class Renderer {
 public:
  explicit Renderer(const std::function<void(const std::function<void()>& pause)>& steps) {
    if (pipe(toChild) != 0 || pipe(fromChild) != 0) ADD_FAILURE();
    process = fork();
    if (process != 0) {
      close(toChild[0]);
      close(fromChild[1]);
      WaitForPause();
      return;
    }
    close(toChild[1]);
    close(fromChild[0]);
    steps([this] {
      char signal = 0;
      if (write(fromChild[1], &signal, 1) != 1 || read(toChild[0], &signal, 1) != 1) _exit(1);
    });
    _exit(testing::Test::HasFailure());
  }
  ~Renderer() {
    close(toChild[1]);
    close(fromChild[0]);
  }

  int Finish() {
    const char signal = 0;
    if (write(toChild[1], &signal, 1) != 1) ADD_FAILURE();
    return WaitForEnd();
  }
  void Kill() {
    kill(process, SIGKILL);
    WaitForEnd();
  }

 private:
  void WaitForPause() {
    char signal;
    if (read(fromChild[0], &signal, 1) != 1) ADD_FAILURE();
  }
  int WaitForEnd() {
    int status = 0;
    waitpid(process, &status, 0);
    return status;
  }

  pid_t process = 0;
  int toChild[2], fromChild[2];
};

}  // namespace

TEST_F(PageCacheFile, BelongsToOneRendererAtATime) {
  FillCache();
  Renderer first([this](const auto& pause) {
    BeginRun();
    ExpectFilledCache();
    const CachedMapRec& map = *AddMap(32, 300, 300);
    const std::vector<uint8_t> pixels = RandomBytes(360'000);
    Store(map, 0, pixels);
    pause();
    EXPECT_EQ(Pixels(map, 0), pixels);
    EndRun();
  });

  const std::string file = File();
  BeginRun();
  EXPECT_TRUE(IsEmpty());
  const CachedMapRec& map = *AddMap(32, 310, 310);
  const std::vector<uint8_t> pixels = RandomBytes(310 * 310 * 4);
  Store(map, 0, pixels);
  EXPECT_EQ(Pixels(map, 0), pixels);
  errors.AbortFlag = true;  // even then it has no right to delete the file
  EndRun();
  EXPECT_EQ(File(), file);

  EXPECT_EQ(first.Finish(), 0);
  BeginRun();
  EXPECT_EQ(pageDirectory.maps.count, 3u);
  EndRun();
}

TEST_F(PageCacheFile, IsRefusedAfterARendererWasKilled) {
  FillCache();
  Renderer killed([this](const auto& pause) {
    BeginRun();
    *CacbPageForWrite(pageDirectory.maps.head->pages[0][0]) = 1;
    CacbFlushAll();
    pause();
  });
  killed.Kill();
  BeginRun();
  EXPECT_TRUE(IsEmpty());
  EndRun();
}
