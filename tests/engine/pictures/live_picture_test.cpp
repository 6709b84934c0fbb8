#include <gtest/gtest.h>

#include <cstring>
#include <memory>
#include <numbers>

#include "engine/output/switcher/effect_sink.h"
#include "engine/runtime/frame_state.h"
#include "engine/shading/effect_rows.h"
#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/support/effect_file.h"

// Surfaces that show the live pictures of a video switcher, from the job to what each pixel tells of them.
namespace {

using engine::effectRows;
using engine::EFXSettingsRec;
using engine::WarpCell;

constexpr int kSide = 32;                   // pixels
constexpr int kWidth = 320, kHeight = 160;  // of the live pictures

struct EffectFrame {
  std::vector<WarpCell> warps[3];
  std::vector<float> keys;
  int bandCount = 0;

  const WarpCell& At(int layer, int column, int row) const {
    return warps[layer].at(size_t(row * kSide + column));
  }
  int Coverage(int layer, int column, int row) const { return At(layer, column, row).Color().alpha; }
};
EffectFrame shown;

// Keeps what the compiler of effect data finds in the rows of each line.
class LineCollector : public engine::EffectSink {
  bool Begin(const EFXSettingsRec&) override { return true; }
  bool WriteLine(const engine::EffectLine&) override {
    const engine::FrameSettings& settings = engine::frame.settings;
    const int firstLine =
        (effectRows.samples.top - settings.raster.sampleRect.top) / settings.raster.samplesPerSide;
    const int row = line++ - firstLine;
    if (row == 0) ++shown.bandCount;
    const auto keep = [&](const auto* cells, auto& all) { all.insert(all.end(), cells, cells + kSide); };
    for (int i = 0; i < 3; ++i) {
      if (effectRows.warps[i]) keep(effectRows.WarpRow(i, row), shown.warps[i]);
    }
    if (effectRows.keys) keep(effectRows.KeyRow(row), shown.keys);
    return true;
  }
  void Finish() override {}
  void Abort() override {}

  int line = 0;
};

class LivePictures : public PictureOf {
 protected:
  LivePictures() {
    frame.camera.projection.scale = kSide;
    frame.camera.projection.y = -1;
    frame.settings.width = frame.settings.height = kSide;
    frame.settings.format = k32Bits;
    frame.lights = {};
    frame.ambient = kWhite;
    frame.settings.quality = kSmooth | kTransparency;
    engine::makeEffectSink = [] { return std::unique_ptr<engine::EffectSink>(new LineCollector); };
  }
  ~LivePictures() override { engine::makeEffectSink = nullptr; }

  // Over the pixels from left and top to right and bottom, as the camera sees it at a distance.
  void AddBoard(double left, double top, double right, double bottom, double distance,
                const std::vector<Map>& maps, std::optional<Surface> surface = std::nullopt) {
    // Samples stand at the corners of their squares, and the edges of the board between them.
    const double shift = 0.5 / samplesOnASide;
    const auto place = [&](double pixel) { return (pixel - kSide / 2 - shift) * distance / kSide; };
    Mesh mesh;
    for (const auto& [x, y] : {std::pair{left, bottom}, {right, bottom}, {right, top}, {left, top}}) {
      mesh.vertices.push_back({place(x), -place(y), distance});
    }
    mesh.facets = {{.color = kWhite, .corners = {1, 2, 3, 4}}};
    Add(mesh, surface);
    frame.groups.back().maps = maps;
  }

  // Over all that the camera sees at a distance.
  static Map Live(const char* name, double distance, float amount = 1) {
    return {.picture = {name, kWidth, kHeight},
            .placement = At({-distance / 2, -distance / 2, distance}),
            .sizeX = distance,
            .sizeY = distance,
            .amount = amount};
  }

  EngineRun RunEffect(uint32_t type) {
    EFXSettingsRec settings;
    settings.width = settings.height = kSide;
    settings.effectType = type;
    for (int i = 0; i < 3; ++i) settings.channelSource[i] = i;
    if (toSwitcher) std::strcpy(settings.outputPath, "switcher");
    effectSettings = std::string(reinterpret_cast<const char*>(&settings), sizeof settings);
    shown = {};
    return Run(Pictures::png, [=, this](InterfaceRec& record) { record.memoryBudget = memory; });
  }
  const EffectFrame& RenderEffect(uint32_t type) {
    const EngineRun run = RunEffect(type);
    EXPECT_EQ(run.error, "") << run.message;
    return shown;
  }

  int samplesOnASide = 4;
  bool toSwitcher = true;  // else into a file
  uint64_t memory = 1 << 30;
};

TEST_F(LivePictures, CoverTheirPixelsAndRunFromEdgeToEdge) {
  constexpr int kLeft = 5, kTop = 3, kRight = 22, kBottom = 17;
  for (const uint32_t exponent : {0, 1, 2, 3}) {
    for (const uint32_t shadedParts : {0, 7}) {  // one for each pixel, and one for each sample
      SCOPED_TRACE(testing::Message() << "samples 2^" << exponent << ", shaded " << shadedParts);
      samplesOnASide = 1 << exponent;
      frame.settings.format =
          exponent == 0 ? k32Bits | kNoAntialiasing : k32Bits | SamplesOnASide(exponent) | shadedParts << 11;
      frame.groups.clear();
      const double half = exponent == 0 ? 0 : 0.5;
      AddBoard(kLeft, kTop, kRight + half, kBottom + half, 4, {Live("$WARP1$", 4)});
      const EffectFrame& effect = RenderEffect(3);
      for (int row = 0; row < kSide; ++row) {
        for (int column = 0; column < kSide; ++column) {
          const auto share = [&](int place, int first, int end) {
            return place < first || place > end ? 0 : place == end ? half : 1;
          };
          const double coverage = share(column, kLeft, kRight) * share(row, kTop, kBottom);
          ASSERT_NEAR(effect.Coverage(0, column, row), 255 * coverage, 1) << column << ", " << row;
          if (coverage == 0) continue;
          ASSERT_NEAR(effect.At(0, column, row).u, column * kWidth / kSide, 0.01);
          ASSERT_NEAR(effect.At(0, column, row).v, row * kHeight / kSide, 0.01);
        }
      }
    }
  }
}

TEST_F(LivePictures, DoNotDependOnTheMemory) {
  frame.settings.format = k32Bits | SamplesOnASide(5);
  AddBoard(2, 2, 30, 30, 4, {Live("$WARP1$", 4)});
  const EffectFrame whole = RenderEffect(3);
  EXPECT_EQ(whole.bandCount, 1);
  memory = 2 << 20;
  const EffectFrame& inBands = RenderEffect(3);
  EXPECT_GT(inBands.bandCount, 2);
  for (int row = 0; row < kSide; ++row) {
    for (int column = 0; column < kSide; ++column) {
      ASSERT_EQ(inBands.Coverage(0, column, row), whole.Coverage(0, column, row)) << column << ", " << row;
      ASSERT_EQ(inBands.At(0, column, row).v, whole.At(0, column, row).v) << column << ", " << row;
    }
  }
}

TEST_F(LivePictures, GiveWayToThoseOverThem) {
  AddBoard(4, 4, 28, 28, 4, {Live("$WARP1$", 4), Live("$WARP2$", 4, 0.25f)});
  AddBoard(12, 12, 20, 20, 3, {Live("$WARP3$", 3)});
  const EffectFrame& effect = RenderEffect(5);
  EXPECT_EQ(effect.Coverage(0, 8, 8), 191);
  EXPECT_EQ(effect.Coverage(1, 8, 8), 63);
  EXPECT_EQ(effect.Coverage(2, 8, 8), 0);
  EXPECT_EQ(effect.Coverage(0, 16, 16), 0);
  EXPECT_EQ(effect.Coverage(1, 16, 16), 0);
  EXPECT_EQ(effect.Coverage(2, 16, 16), 255);
}

TEST_F(LivePictures, TakeTheLightOfTheirSurface) {
  frame.lights = {{.green = 32896, .blue = 0}};
  frame.ambient = {};
  AddBoard(4, 4, 28, 28, 4, {Live("$WARP1$", 4)});
  for (const uint32_t type : {3, 9}) {
    const ColorARGB color = RenderEffect(type).At(0, 16, 16).Color();
    const ColorARGB expected = type == 9 ? ColorARGB{255, 255, 255, 255} : ColorARGB{151, 255, 128, 0};
    EXPECT_NEAR(color.alpha, expected.alpha, 1);
    EXPECT_NEAR(color.red, expected.red, 1);
    EXPECT_NEAR(color.green, expected.green, 1);
    EXPECT_NEAR(color.blue, expected.blue, 1);
  }
}

// The board hangs behind the viewer and looks at the mirror. It has an edge in the middle of a pixel.
TEST_F(LivePictures, ShowMirroredInMirrors) {
  constexpr double kMirror = 1, kBoard = -4, kWay = 2 * kMirror - kBoard;
  constexpr int kLeft = 7, kTop = 6, kRight = 21, kBottom = 26;
  frame.settings.quality = kRayTraced;
  Map live = Live("$WARP1$", kWay);
  live.placement = TurnedAboutY(std::numbers::pi) * At({kWay / 2, -kWay / 2, kWay});
  AddBoard(kLeft, kTop, kRight + 0.5, kBottom, kWay, {live});
  frame.groups.back().placement = At({0, 0, kBoard - kWay});
  for (const uint8_t mirrored : {255, 102}) {
    AddBoard(0, 0, 32, 32, kMirror, {},
             Surface{.specular = {},
                     .reflectivity = {mirrored, mirrored, mirrored},
                     .diffuse = {},
                     .tracesReflections = true});
    const EffectFrame& effect = RenderEffect(3);
    frame.groups.pop_back();
    for (int row = 0; row < kSide; ++row) {
      for (int column = 0; column < kSide; ++column) {
        const bool isInside = column >= kLeft && column <= kRight && row >= kTop && row < kBottom;
        const double coverage = !isInside ? 0 : column == kRight ? mirrored * 0.5 : mirrored;
        ASSERT_NEAR(effect.Coverage(0, column, row), coverage, 1) << column << ", " << row;
        if (!isInside) continue;
        ASSERT_NEAR(effect.At(0, column, row).u, kWidth - column * kWidth / kSide, 0.01);
        ASSERT_NEAR(effect.At(0, column, row).v, row * kHeight / kSide, 0.01);
      }
    }
  }
}

// Many rays see them, but together they bring no more light than one.
TEST_F(LivePictures, ShowInRoughMirrors) {
  frame.settings.quality = kRayTraced;
  AddBoard(-kSide, -kSide, 2 * kSide, 2 * kSide, 6, {Live("$WARP1$", 6)});
  frame.groups.back().placement = At({0, 0, -10});
  const Surface mirror = {.specular = {},
                          .reflectivity = {102, 102, 102},
                          .diffuse = {},
                          .tracesReflections = true,
                          .roughness = Roughness{}};
  AddBoard(0, 0, 32, 32, 1, {}, mirror);
  EXPECT_NEAR(RenderEffect(3).Coverage(0, kSide / 2, kSide / 2), 102, 1);
}

TEST_F(LivePictures, ShowThroughGlass) {
  AddBoard(4, 4, 28, 28, 4, {Live("$WARP1$", 4)});
  const Surface pane{.specular = {}, .transparency = {255, 128, 0}, .diffuse = {}};
  Surface traced = pane;
  traced.tracesRefractions = true;
  for (const Surface& glass : {pane, traced}) {
    SCOPED_TRACE(glass.tracesRefractions ? "by rays" : "by layers");
    frame.settings.quality = kRayTraced | kTransparency;
    for (const uint32_t shadedParts : {0, 7}) {
      frame.settings.format = k32Bits | shadedParts << 11;
      AddBoard(0, 0, 16.5, 32, 2, {}, glass);
      const EffectFrame& effect = RenderEffect(3);
      frame.groups.pop_back();
      const auto expect = [&](int column, double red, double green, double blue) {
        const ColorARGB color = effect.At(0, column, 16).Color();
        EXPECT_NEAR(color.red, red, 2) << column;
        EXPECT_NEAR(color.green, green, 2) << column;
        EXPECT_NEAR(color.blue, blue, 2) << column;
        EXPECT_NEAR(effect.At(0, column, 16).u, column * kWidth / kSide, 0.1);
      };
      expect(10, 255, 128, 0);
      expect(16, 255, 192, 128);
      expect(20, 255, 255, 255);
    }
  }
}

TEST_F(LivePictures, OfShadersAreTheirOwn) {
  frame.settings.quality = kRayTraced;
  AddBoard(0, 0, 32, 32, 6, {Live("$WARP1$", 6)});
  frame.groups.back().placement = At({0, 0, -10});
  AddBoard(0, 0, 32, 32, 1, {}, Surface{});
  frame.groups.back().shaders = {ShaderOf("TRAC")};
  for (const WarpCell& cell : RenderEffect(3).warps[0]) ASSERT_EQ(cell.light.alpha, 0);
}

TEST_F(LivePictures, LeaveKeysAlone) {
  AddBoard(4, 4, 20.5, 28, 4, {Live("$MAINALPHA$", 4, 0.5f), Live("$WARP1$", 4)});
  for (const uint32_t shadedParts : {0, 7}) {
    frame.settings.format = k32Bits | shadedParts << 11;
    for (const uint32_t type : {0, 2}) {
      const std::vector<float>& keys = RenderEffect(type).keys;
      EXPECT_EQ(keys[16 * kSide + 3], 0);
      EXPECT_NEAR(keys[16 * kSide + 16], 0.5, 1e-5);
      EXPECT_NEAR(keys[16 * kSide + 20], 0.25, 1e-5);
    }
  }
}

TEST_F(LivePictures, HaveTheLayersOfTheEffect) {
  AddBoard(4, 4, 28, 28, 4, {Live("$WIPE$", 4), Live("$WARP1$", 4)});
  constexpr struct {
    int layers;
    bool hasKeys;
  } kTypes[] = {{0, true},  {0, false}, {0, true},  {1, false}, {2, false}, {3, false},
                {1, false}, {2, false}, {1, false}, {1, false}, {1, false}, {1, false}};
  for (uint32_t type = 0; type < std::size(kTypes); ++type) {
    const EffectFrame& effect = RenderEffect(type);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(!effect.warps[i].empty(), i < kTypes[type].layers) << type;
    EXPECT_EQ(!effect.keys.empty(), kTypes[type].hasKeys) << type;
  }
}

// There the live picture is a file of that name, and its coordinates are shares of it.
TEST_F(LivePictures, StandInForFilesWithoutASwitcher) {
  toSwitcher = false;
  AddBoard(4, 4, 28, 28, 4, {Live("$WARP1$.tga", 4)});
  EXPECT_EQ(RunEffect(3).error, "ANIO 9");
  folder.Write("$WARP1$.tga", Targa(kWidth, kHeight, [](int, int) { return kWhite; }));
  RenderEffect(3);
  const test_support::EffectFile file = test_support::ReadEffectFile(folder.Read("out"));
  ASSERT_EQ(file.frames.size(), 1u);
  const test_support::EffectFile::Line& line = file.frames[0].lines.at(16);
  for (int column = 0; column < kSide; ++column) {
    const bool isInside = column >= 4 && column < 28;
    EXPECT_EQ(line[4][column], isInside ? 255 : 0) << column;
    EXPECT_NEAR(line[6][column], isInside ? double(column) / kSide : 0, 0.001) << column;
    EXPECT_NEAR(line[5][column], isInside ? 0.5 : 0, 0.001) << column;
  }
}

}  // namespace
