#include <cmath>
#include <cstring>
#include <vector>

#include "engine/lighting/shadow_buffers/shadow_buffers.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/vector_math.h"
#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"

// Renders for shadow buffers, found in the file that keeps them from one run to the next.
namespace {

constexpr uint32_t kDepthPicture = 1;

template <class T>
T Stored(const std::string& file, size_t place) {
  T value{};
  if (place + sizeof value <= file.size()) std::memcpy(&value, &file[place], sizeof value);
  return value;
}

// The last record of the file, taken apart without the engine's help.
struct StoredBuffer {
  uint32_t pageCount;
  int32_t left, top, width, height;
  float nearest, farthest;
  std::vector<float> depths;  // of the first tile, with rows of 64

  explicit StoredBuffer(const std::string& file) {
    const size_t record = file.size() - 248;
    pageCount = Stored<uint32_t>(file, record);
    const auto tile = Stored<uint64_t>(file, record + 8);
    nearest = Stored<float>(file, record + 200);
    farthest = Stored<float>(file, record + 204);
    top = Stored<int32_t>(file, record + 216);
    left = Stored<int32_t>(file, record + 220);
    width = Stored<int32_t>(file, record + 232);
    height = Stored<int32_t>(file, record + 236);
    for (size_t i = 0; i < 64 * 64; ++i) depths.push_back(Stored<float>(file, tile + 4 * i));
  }
  float At(int column, int row) const { return depths[size_t(row) * 64 + column]; }
};

class DepthRender : public PictureOf {
 protected:
  DepthRender() { frame.settings.flags = kDepthPicture; }

  StoredBuffer RenderBuffer() {
    const EngineRun run = Run();
    EXPECT_EQ(run.error, "") << run.message;
    EXPECT_FALSE(folder.Has("out"));
    const std::string file = folder.Read("CachePageFile");
    EXPECT_GT(file.size(), 16384u * 2);
    return StoredBuffer(file.size() > 248 ? file : std::string(248, '\0'));
  }
};

TEST_F(DepthRender, HoldsTheInverseDistanceOfAWall) {
  Add(Square(2, 5, kWhite));
  const StoredBuffer buffer = RenderBuffer();
  ASSERT_EQ(buffer.pageCount, 1u);
  EXPECT_EQ(buffer.width, kSize);
  EXPECT_EQ(buffer.height, kSize);
  EXPECT_EQ(buffer.left, -(kSize / 2));
  EXPECT_EQ(buffer.top, -(kSize / 2));
  EXPECT_FLOAT_EQ(buffer.nearest, -1.0f / 5);
  EXPECT_EQ(buffer.farthest, 0);
  const double edge = kSize / 5.0;
  for (int row = 0; row < kSize; ++row) {
    for (int column = 0; column < kSize; ++column) {
      const double x = std::abs(column - kSize / 2), y = std::abs(row - kSize / 2);
      const bool isInside = std::max(x, y) < edge;
      EXPECT_NEAR(buffer.At(column, row), isInside ? -1.0 / 5 : 0, 1e-7) << column << ", " << row;
    }
  }
}

// The wall is where z = 5 + slope x, and a column shows x = t z, or x = t in a parallel view.
TEST_F(DepthRender, FollowsASlope) {
  const Mesh wall = Square(20, 5, kWhite, 0.5);
  const Vector &left = wall.vertices[0], &right = wall.vertices[1];
  const double slope = (right.z - left.z) / (right.x - left.x);
  Add(wall);
  for (const bool isPerspective : {true, false}) {
    frame.camera.projection.perspective = isPerspective;
    frame.camera.projection.scale = isPerspective ? kSize : 10;
    const StoredBuffer buffer = RenderBuffer();
    for (int column = 0; column < kSize; ++column) {
      const double t = (column - kSize / 2) / frame.camera.projection.scale;
      const double expected = isPerspective ? -(1 - t * slope) / 5 : 5 + t * slope;
      EXPECT_NEAR(buffer.At(column, 3), expected, 1e-6) << column;
    }
  }
}

TEST_F(DepthRender, FollowsADisplacedWall) {
  constexpr double kHeight = 2;
  folder.Write("ramp.tga", Targa(256, 1, [](int column, int) {
                 const auto shade = uint8_t(column);
                 return Color{shade, shade, shade};
               }));
  Add(Square(10, 6, kWhite));
  frame.groups.back().maps = {{.picture = {"ramp.tga", 256, 1},
                               .purpose = Map::height,
                               .placement = At({-10, -10, 0}),
                               .sizeX = 20,
                               .sizeY = 20,
                               .displacement = kHeight}};
  frame.settings.quality = kSmooth | kTransparency;
  const StoredBuffer buffer = RenderBuffer();
  const double slope = -kHeight / 20 * 256 / 255, middle = 6 - kHeight / 2;
  for (int column = 4; column < kSize - 4; ++column) {
    const double t = (column - kSize / 2) / double(kSize);
    EXPECT_NEAR(buffer.At(column, kSize / 2), -(1 - t * slope) / middle, 1e-6) << column;
  }
}

// The next run as the page cache sees it, with a camera that stands a step away from the world's origin.
class NextRun {
 public:
  explicit NextRun(const TemporaryFolder& folder) {
    engine::ResetErrorState();
    engine::InitHeaps(64 << 20);
    engine::AnioSetEngineFolder((folder / "program").c_str());
    engine::AnioOpenCacheFile(nullptr, &engine::run.settings.cachePageFile);
    engine::run.cacheStamp = 0;
    engine::CacbInit();
    engine::CacbLoadPageFile();
    engine::frame = engine::FrameState();
    engine::MatrixTranslate4d(engine::frame.camera.inverseWorld, -kStep, 0, 0);
  }
  ~NextRun() {
    engine::CacbFlushAll();
    engine::CacbSavePageFile();
    engine::FreeAllHeaps();
    engine::run = engine::RunState();
    engine::frame = engine::FrameState();
    engine::AnioResetFolders();
  }
  NextRun(const NextRun&) = delete;

  static engine::Point InView(const Vector& point) { return {point.x + kStep, point.y, point.z}; }

 private:
  static constexpr double kStep = 7;
};

// Stored depths are linear in the picture, so that between texels nothing is lost.
double DepthBetweenTexels(const StoredBuffer& buffer, double x, double y) {
  const int column = int(x), row = int(y);
  const double right = x - column, down = y - row;
  return (buffer.At(column, row) * (1 - right) + buffer.At(column + 1, row) * right) * (1 - down) +
         (buffer.At(column, row + 1) * (1 - right) + buffer.At(column + 1, row + 1) * right) * down;
}

TEST_F(DepthRender, MeetsWhatOtherCamerasSee) {
  const Mesh wall = Square(4, 5, kWhite, 0.5);
  Add(wall);
  frame.camera.placement = Facing({3, 1, -1}, {0.2, 0.1, 5});
  for (const bool isPerspective : {true, false}) {
    frame.camera.projection = {.perspective = double(isPerspective), .scale = isPerspective ? 20.0 : 4.0};
    frame.camera.projection.y = -1;
    frame.camera.projection.offsetX = 2;
    const StoredBuffer buffer = RenderBuffer();

    const NextRun next(folder);
    engine::ShadowSettingsRec light;
    engine::AnioSpecFromPath((folder / "out").c_str(), &light.file);
    ASSERT_FALSE(engine::ShdoFindShadowBuffer(light));
    engine::ShdoAttachShadowBuffer(light);
    for (const double across : {0.1, 0.5, 0.8}) {
      for (const double up : {0.2, 0.6}) {
        const Vector &corner = wall.vertices[0], &right = wall.vertices[1], &above = wall.vertices[3];
        const Vector point = corner + across * (right - corner) + up * (above - corner);
        engine::BufferPoint seen;
        ASSERT_TRUE(engine::ProjectToBuffer(light, NextRun::InView(point), seen));
        EXPECT_NEAR(DepthBetweenTexels(buffer, seen.x, seen.y), seen.depth, 2e-6) << across << ", " << up;
      }
    }
  }
}

TEST_F(DepthRender, TakesThePlaceOfTheOneBefore) {
  Add(Square(2, 5, kWhite));
  RenderBuffer();
  const size_t size = folder.Read("CachePageFile").size();
  frame.groups.clear();
  Add(Square(2, 4, kWhite));
  EXPECT_FLOAT_EQ(RenderBuffer().At(kSize / 2, kSize / 2), -1.0f / 4);
  EXPECT_EQ(folder.Read("CachePageFile").size(), size);
}

}  // namespace
