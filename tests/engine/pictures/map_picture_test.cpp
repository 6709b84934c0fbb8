#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/support/fixtures.h"

// Surfaces with maps, from the picture on disk to the pixel.
namespace {

// A white square that fills the view, with its maps' frame at its lower left corner.
class MapsOn : public PictureOf {
 protected:
  static constexpr double kDistance = 5;

  MapsOn() {
    frame.camera.projection.y = -1;
    frame.settings.quality = kSmooth | kTransparency;
    Add(Square(kDistance, kDistance, kWhite));
  }

  PictureFile Paint(const char* name, int width, int height, const std::function<Color(int, int)>& colorAt) {
    folder.Write(name, Targa(width, height, colorAt));
    return {name, uint16_t(width), uint16_t(height)};
  }
  PictureFile PlainPicture(const char* name, Color color) {
    return Paint(name, 4, 4, [=](int, int) { return color; });
  }

  Map OverSquare(const PictureFile& picture) {
    return {.picture = picture,
            .placement = At({-kDistance / 2, -kDistance / 2, kDistance}),
            .sizeX = kDistance,
            .sizeY = kDistance};
  }
  Group& TheSquare() { return frame.groups.front(); }
};

void ExpectColor(const ColorARGB& color, int red, int green, int blue, int tolerance = 1) {
  EXPECT_NEAR(color.red, red, tolerance);
  EXPECT_NEAR(color.green, green, tolerance);
  EXPECT_NEAR(color.blue, blue, tolerance);
}

TEST_F(MapsOn, ASquareShowTheirPictureUpright) {
  constexpr int kTexels = 11, kPixels = kSize / kTexels;
  const auto colorAt = [](int column, int row) {
    return Color{uint8_t(20 * column), uint8_t(20 * row), uint8_t((column ^ row) * 15)};
  };
  TheSquare().maps = {OverSquare(Paint("grid.tga", kTexels, kTexels, colorAt))};
  const Picture picture = Render();
  for (int row = 0; row < kTexels; ++row) {
    for (int column = 0; column < kTexels; ++column) {
      SCOPED_TRACE(testing::Message() << "texel " << column << ", " << row);
      const Color expected = colorAt(column, row);
      ExpectColor(picture.At(column * kPixels + 1, (kTexels - 1 - row) * kPixels + 1), expected.red,
                  expected.green, expected.blue);
    }
  }
}

TEST_F(MapsOn, ASurfaceChangeWhatTheyAreMadeFor) {
  const PictureFile green = PlainPicture("green.tga", {0, 128, 0});
  struct {
    const char* what;
    Map::Purpose purpose;
    Map::Blend blend;
    float amount;
    ColorARGB expected;
  } const cases[] = {
      {"colour", Map::color, Map::replace, 1, {255, 0, 128, 0}},
      {"half of the colour", Map::color, Map::replace, 0.5f, {255, 128, 191, 128}},
      {"multiplied", Map::color, Map::multiply, 1, {255, 0, 128, 0}},
      {"screened", Map::color, Map::screen, 1, {255, 255, 255, 255}},
      {"glow over the colour", Map::addedColor, Map::replace, 1, {255, 255, 255, 255}},
      {"opacity", Map::opacity, Map::replace, 1, {75, 255, 255, 255}},  // the luminance of the green
  };
  for (const auto& [what, purpose, blend, amount, expected] : cases) {
    SCOPED_TRACE(what);
    Map map = OverSquare(green);
    map.purpose = purpose;
    map.blend = blend;
    map.amount = amount;
    TheSquare().maps = {map};
    const ColorARGB color = Middle();
    EXPECT_NEAR(color.alpha, expected.alpha, 1);
    ExpectColor(color, expected.red, expected.green, expected.blue);
  }
}

TEST_F(MapsOn, AFarSurfaceBecomeTheirMean) {
  Map map = OverSquare(Paint("checks.tga", 64, 64, [](int column, int row) {
    return (column / 32 + row / 32) % 2 ? Color{255, 255, 255} : Color{};
  }));
  map.sizeX = map.sizeY = 0.01;
  TheSquare().maps = {map};
  const Picture picture = Render();
  double sum = 0;
  for (const ColorARGB& pixel : picture.pixels) {
    EXPECT_NEAR(pixel.red, 128, 90);  // 25 samples each
    sum += pixel.red;
  }
  EXPECT_NEAR(sum / double(picture.pixels.size()), 127.5, 3);
}

// 45 degrees turn half of the light away from a surface that faces it.
TEST_F(MapsOn, ASlopeTiltTheSurface) {
  Map ramp = OverSquare(Paint("ramp.tga", 256, 4, [](int column, int) {
    const auto height = uint8_t(column);
    return Color{height, height, height};
  }));
  ramp.purpose = Map::height;
  ramp.bumpHeight = kDistance;  // over the square's width
  TheSquare().maps = {ramp};
  EXPECT_NEAR(MiddleGrey(), 255 * std::sqrt(0.5), 3);

  frame.lights = {{.placement = Facing({}, {1, 0, 1})}};  // from the left, where the slope looks
  EXPECT_NEAR(MiddleGrey(), 255, 2);
}

TEST_F(MapsOn, AMirrorShowWhatLiesBehindTheViewer) {
  // The picture's middle lies towards -z.
  const PictureFile around = Paint("around.tga", 64, 32, [](int column, int row) {
    return column < 16 || column >= 48 ? Color{255, 0, 0} : row < 16 ? Color{0, 0, 60} : Color{0, 200, 0};
  });
  TheSquare().surface = Surface{.reflectivity = kWhite, .diffuse = {}};
  TheSquare().reflection = Reflection{around};
  const Picture picture = Render();
  ExpectColor(picture.At(kSize / 2, 3), 0, 200, 0);  // up there the mirror shows what is above
  ExpectColor(picture.At(kSize / 2, kSize - 4), 0, 0, 60);
}

TEST_F(MapsOn, ALightTurnItIntoAProjector) {
  const PictureFile slide = Paint("slide.tga", 2, 1, [](int column, int) {
    return column == 0 ? Color{255, 0, 0} : Color{0, 0, 255};
  });
  // It fills the middle half of the view.
  frame.lights = {{.kind = Light::point, .placement = At({}), .slide = Slide{slide, 0.5f}}};
  const Picture picture = Render();
  const ColorARGB left = picture.At(kSize / 2 - 4, kSize / 2), right = picture.At(kSize / 2 + 4, kSize / 2);
  EXPECT_GT(left.red, 230);
  EXPECT_LT(left.blue, 10);
  EXPECT_GT(right.blue, 230);
  EXPECT_LT(right.red, 10);
  ExpectColor(picture.At(2, kSize / 2), 0, 0, 0);
}

TEST_F(MapsOn, ALaterRunComeFromTheCacheUntilTheirFileChanges) {
  TheSquare().maps = {OverSquare(PlainPicture("plain.tga", {200, 0, 0}))};
  ExpectColor(Middle(), 200, 0, 0);

  // Their first byte is as bright as the red one that follows.
  const auto texelOf = [](uint8_t red) { return std::string{char(red), char(red), 0, 0}; };
  std::string cache = folder.Read("CachePageFile");
  for (size_t place = 0; (place = cache.find(texelOf(200), place)) != std::string::npos;) {
    cache.replace(place, 4, texelOf(100));  // and nothing of what tells about the map's file
  }
  folder.Write("CachePageFile", cache);
  ExpectColor(Middle(), 100, 0, 0);

  // Neither its size nor its date tells that it is another one.
  const auto path = folder / "plain.tga";
  const auto time = std::filesystem::last_write_time(path);
  PlainPicture("plain.tga", {0, 200, 0});
  std::filesystem::last_write_time(path, time);
  ExpectColor(Middle(), 0, 200, 0);
}

// Maps of every kind, each in its quarter of the square, at different times and frame rates.
TEST_F(MapsOn, ASurfaceShowTheSameInAnyOrderOfFramesAndRuns) {
  folder.Write("scene.geo", geometry.Content());
  const Color clipColors[] = {{200, 0, 0}, {0, 200, 0}, {0, 0, 200}};
  ControlFile clip;
  clip.Init({.frameCount = 3, .output = "clip.img"});
  for (const Color& color : clipColors) {
    const std::string name = "color" + std::to_string(&color - clipColors);
    TheSquare().maps = {OverSquare(PlainPicture((name + ".tga").c_str(), color))};
    clip.Main("clip.img", frame);
  }
  clip.Quit();
  ASSERT_EQ(RunEngine(folder, clip.Compose()).error, "");
  for (const char* name : {"ten_greys.mov", "runs.hdr"}) folder.Write(name, test_support::FixtureBytes(name));

  constexpr double kMovieFrame = 1001.0 / 30000;
  struct Time {
    int32_t number, rate;  // frames of the movie in one of the scene
    bool isBright;         // as the still picture is marked
  };
  const Time times[] = {{-1, 1, false}, {1, 1, true}, {2, 1, false}, {2, 3, true},  {-1, 3, true},
                        {-8, 1, true},  {0, 1, true}, {0, 3, false}, {-2, 3, false}};
  const auto frameAt = [&](const Time& time) {
    const PictureFile pictures[] = {
        {"clip.img", kSize, kSize}, {"ten_greys.mov", 32, 16}, {"color0.tga", 4, 4}, {"runs.hdr", 33, 21}};
    TheSquare().maps.clear();
    for (int i = 0; i < 4; ++i) {
      const double x = i % 2 - 1, y = i / 2 - 1;
      TheSquare().maps.push_back({.picture = pictures[i],
                                  .placement = At({x * kDistance / 2, y * kDistance / 2, kDistance}),
                                  .sizeX = kDistance / 2,
                                  .sizeY = kDistance / 2,
                                  .repeats = false,
                                  .isBright = i == 3 || (i == 2 && time.isBright)});
    }
    frame.number = time.number;
    frame.duration = time.rate * kMovieFrame;
    return frame;
  };
  const auto render = [&](const std::vector<Time>& order) {
    ControlFile job;
    job.pictures = Pictures::png;
    job.Init({.frameCount = uint32_t(order.size()), .output = "out"});
    for (size_t i = 0; i < order.size(); ++i) job.Main("out" + std::to_string(i), frameAt(order[i]));
    job.Quit();
    const EngineRun run = RunEngine(folder, job.Compose());
    EXPECT_EQ(run.error, "") << run.message;
    std::vector<std::string> pictures;
    for (size_t i = 0; i < order.size(); ++i) pictures.push_back(folder.Read("out" + std::to_string(i)));
    return pictures;
  };

  std::vector<Time> order(std::begin(times), std::end(times));
  std::vector<std::string> alone;
  for (const Time& time : order) {
    std::filesystem::remove(folder / "CachePageFile");
    alone.push_back(render({time}).front());
    SCOPED_TRACE(testing::Message() << time.number << " " << time.rate);
    const Picture picture = ReadPng(folder / "out0");
    ASSERT_EQ(picture.width, kSize);
    const Color& color = clipColors[(time.number + 9) % 3];
    ExpectColor(picture.At(8, 24), color.red, color.green, color.blue);
    EXPECT_NEAR(picture.At(24, 24).red, (time.number * time.rate + 30) % 10 * 25, 1);
  }
  for (const bool backwards : {false, true}) {
    if (backwards) {
      std::ranges::reverse(order);
      std::ranges::reverse(alone);
    }
    EXPECT_TRUE(render(order) == alone) << backwards;
    for (size_t i = 0; i < order.size(); ++i) EXPECT_TRUE(render({order[i]}).front() == alone[i]) << i;
  }
}

TEST_F(MapsOn, ASurfaceMayBeLargerThanTheMemory) {
  constexpr int kTexels = 1024, kPictures = 12;  // of 4 MB each
  for (int i = 0; i < kPictures; ++i) {
    const std::string name = "large" + std::to_string(i) + ".tga";
    Map map = OverSquare(Paint(name.c_str(), kTexels, kTexels, [=](int column, int row) {
      return Color{uint8_t(255 - (column * (i + 1) & 63)), uint8_t(255 - (row & 31)), 255};
    }));
    map.blend = Map::multiply;
    TheSquare().maps.push_back(map);
  }
  const auto render = [&](uint64_t budget) {
    const EngineRun run = Run(Pictures::png, [=](InterfaceRec& record) { record.memoryBudget = budget; });
    EXPECT_EQ(run.error, "") << run.message;
    std::filesystem::remove(folder / "CachePageFile");
    return folder.Read("out");
  };
  const std::string picture = render(1 << 30);
  EXPECT_FALSE(picture.empty());
  EXPECT_EQ(render(16 << 20), picture);
}

// The same wall with another part of it in view.
TEST_F(MapsOn, AWallKeepTheirRelief) {
  Mesh wall;
  for (int i = 0; i < 3; ++i) {
    const auto first = uint32_t(wall.vertices.size()) + 1;
    const double left = -2.5 + 5 * i;
    for (const auto& [x, y] : {std::pair{left, -2.5}, {left + 5, -2.5}, {left + 5, 2.5}, {left, 2.5}}) {
      wall.vertices.push_back({x, y, kDistance});
      // The farther to the right, the more the picture is stretched.
      wall.textures.push_back({i + (x - left) / 5 / (1 + 20 * i), y / 5 + 0.5, 0});
    }
    wall.facets.push_back({.color = kWhite, .corners = {first, first + 1, first + 2, first + 3}});
  }
  Map waves = {.picture = Paint("waves.tga", 64, 4,
                                [](int column, int) {
                                  const auto height = uint8_t(127 + 127 * std::sin(column * M_PI / 8));
                                  return Color{height, height, height};
                                }),
               .purpose = Map::height,
               .bumpHeight = 0.3};
  frame.groups.clear();
  frame.settings.quality = kSmooth;
  Add(wall, Surface{.specular = {}});
  frame.groups[0].info |= kVertexTextures;
  frame.groups[0].maps = {waves};
  frame.camera.projection.scale = kSize / 3.0;
  const Picture wide = Render();  // shows all three parts, the first one in its middle third
  frame.camera.projection.scale = kSize;
  const Picture narrow = Render();
  for (int column = 1; column < kSize; column += 3) {
    EXPECT_NEAR(narrow.At(column, 16).red, wide.At(kSize / 3 + column / 3, 16).red, 12) << column;
  }
}

}  // namespace
