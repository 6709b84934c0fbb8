#include "engine/maps/images/map_cache.h"

#include <chrono>
#include <filesystem>

#include "engine/maps/images/map_image_loader.h"
#include "tests/engine/maps/images/map_runs.h"
#include "tests/support/fixtures.h"

namespace engine {
namespace {

class MapCacheTest : public MapRuns {
 protected:
  MapCacheTest() {
    for (const char* name : {"wood.img", "bricks/wood.img", "matte.img"}) WritePlain(name, 100);
    for (int i = 0; i < 2; ++i) AddFrame("clip.img", 100);
  }

  void WritePlain(const std::string& name, uint8_t red) {
    folder.Write(name, "");
    AddFrame(name, red);
  }
  void AddFrame(const std::string& name, uint8_t red) {
    Write(name, 20, 10, [=](int, int) { return ColorARGB{255, red, 0, 0}; });
  }

  // Whether the image had to be read.
  static bool Use(MapImageRec image) {
    const bool isNew = TrtnFindCachedMap(image, nullptr);
    EXPECT_EQ(TrtnFillMapImage(image), isNew);
    EXPECT_EQ(Error(), "");
    return isNew;
  }

  MapImageRec Frame(int32_t number, const char* name = "clip.img") const {
    MapImageRec image = ImageOf(name);
    image.frameNumber = number;
    return image;
  }
};

TEST_F(MapCacheTest, ImagesShareAMapThatHoldsTheSamePixels) {
  MapImageRec cropped = ImageOf("wood.img");
  SetRect(cropped.cropRect, 5, 5, 10, 10);
  cropped.imageRect = cropped.cropRect;
  EXPECT_TRUE(Use(ImageOf("wood.img")));
  EXPECT_FALSE(Use(ImageOf("wood.img")));
  EXPECT_FALSE(Use(cropped));

  MapImageRec cube = ImageOf("wood.img"), effect = ImageOf("wood.img");
  cube.faceCount = 6;
  effect.effectCode = FourCC("blur");
  const MapImageRec others[] = {
      ImageOf("bricks/wood.img"), ImageOf("wood.img", "matte.img"), cube, effect, Frame(0), Frame(1)};
  for (const MapImageRec& other : others) EXPECT_TRUE(Use(other));
  EXPECT_FALSE(Use(Frame(3, "wood.img"))) << "a single picture serves all frames";
  EXPECT_EQ(pageDirectory.maps.count, 7u);
}

// Nobody else can read the file, whatever others have made of it.
TEST_F(MapCacheTest, LightBeyondWhiteNeedsAToneCurve) {
  folder.Write("runs.hdr", test_support::FixtureBytes("runs.hdr"));
  const auto errorOf = [&](std::initializer_list<bool> layers) {
    std::vector<MapImageRec> images;
    for (const bool hasToneCurve : layers) {
      images.push_back(ImageOf("runs.hdr"));
      if (hasToneCurve) images.back().toneCurve = EngineNew<ToneCurveRec>();
    }
    for (MapImageRec& image : images) TrtnFindCachedMap(image, nullptr);  // all, before the first is read
    for (MapImageRec& image : images) TrtnFillMapImage(image);
    const std::string error = Error();
    ResetErrorState();
    return error;
  };
  EXPECT_EQ(errorOf({true, true}), "");
  EXPECT_EQ(errorOf({false}), "TRTN 9");
  TrtnDropMapsOfFile(Spec("runs.hdr"));
  EXPECT_EQ(errorOf({true, false}), "TRTN 9");
  TrtnDropMapsOfFile(Spec("runs.hdr"));
  EXPECT_EQ(errorOf({false, true}), "TRTN 9");
}

TEST_F(MapCacheTest, AnImageWithoutFileHasNoMap) {
  MapImageRec image;
  EXPECT_FALSE(TrtnFindCachedMap(image, nullptr));
  EXPECT_EQ(image.cachedMap, nullptr);
}

TEST_F(MapCacheTest, TheNextFrameOfAFileTakesThePagesOfTheLast) {
  Use(Frame(1));
  Use(Frame(2));
  EXPECT_EQ(pageDirectory.maps.count, 2u) << "both are in use";

  NextFrame();
  EXPECT_FALSE(Use(Frame(1)));
  const uint64_t end = pageDirectory.end;
  EXPECT_TRUE(Use(Frame(3)));
  EXPECT_EQ(pageDirectory.end, end);
  EXPECT_EQ(pageDirectory.maps.count, 2u);
  EXPECT_FALSE(Use(Frame(1)));
  EXPECT_FALSE(Use(Frame(3)));
}

TEST_F(MapCacheTest, LaterRunsReadAFileAgainOnceItChanged) {
  const auto useInNextRun = [&] {
    NextRun();
    return Use(ImageOf("wood.img", "matte.img"));
  };
  EXPECT_TRUE(useInNextRun());
  EXPECT_FALSE(useInNextRun());

  for (const char* name : {"wood.img", "matte.img"}) {
    const std::string path = folder / name;
    const auto time = std::filesystem::last_write_time(path);
    std::filesystem::last_write_time(path, time + std::chrono::milliseconds(1));
    EXPECT_TRUE(useInNextRun()) << name << " has another time";
    EXPECT_EQ(pageDirectory.maps.count, 1u) << "the old pixels are gone";

    std::filesystem::resize_file(path, std::filesystem::file_size(path) + 1);
    std::filesystem::last_write_time(path, time + std::chrono::milliseconds(1));
    EXPECT_TRUE(useInNextRun()) << name << " has another length";
    EXPECT_FALSE(useInNextRun());
  }
}

TEST_F(MapCacheTest, AnotherGammaReadsAFileAgain) {
  EXPECT_TRUE(Use(ImageOf("wood.img")));
  gammaTables.mapGamma = true;
  frame.sceneGamma = 2.2f;
  EXPECT_TRUE(Use(ImageOf("wood.img")));
  EXPECT_FALSE(Use(ImageOf("wood.img")));
  gammaTables.mapGamma = false;
  EXPECT_FALSE(Use(ImageOf("wood.img")));
}

TEST_F(MapCacheTest, AFileToBeWrittenLosesItsMaps) {
  Use(ImageOf("wood.img"));
  Use(ImageOf("wood.img", "matte.img"));
  Use(ImageOf("matte.img"));
  Use(ImageOf("bricks/wood.img"));
  TrtnDropMapsOfFile(nullptr);
  EXPECT_EQ(pageDirectory.maps.count, 4u);
  TrtnDropMapsOfFile(Spec("matte.img"));
  EXPECT_EQ(pageDirectory.maps.count, 2u);
  TrtnDropMapsOfFile(Spec("wood.img"));
  EXPECT_EQ(pageDirectory.maps.count, 1u);
  EXPECT_FALSE(Use(ImageOf("bricks/wood.img")));
}

TEST_F(MapCacheTest, MapsThatARunDoesNotUseAreDropped) {
  Use(ImageOf("wood.img"));
  Use(ImageOf("matte.img"));
  NextRun();
  Use(ImageOf("wood.img"));
  TrtnDropUnusedMaps();
  EXPECT_EQ(pageDirectory.maps.count, 1u);
  EXPECT_FALSE(Use(ImageOf("wood.img")));
}

}  // namespace
}  // namespace engine
