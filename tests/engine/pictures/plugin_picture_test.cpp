#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>

#include "common/four_char_code.h"
#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/plugins/test_geometry.h"

// Whole jobs whose groups are built by a plug-in.
namespace {

const std::string kLibrary = TEST_PLUGINS "/test_geometry.plm";
constexpr Color kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255};

// As the plug-in builds it.
Mesh Tetrahedron(Color color) {
  Mesh mesh;
  mesh.vertices = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  mesh.facets = {{color, {1, 2, 3}}, {color, {1, 2, 4}}, {color, {1, 3, 4}}, {color, {2, 3, 4}}};
  return mesh;
}

Mesh Moved(Mesh mesh, const Vector& way) {
  for (Vector& vertex : mesh.vertices) vertex = vertex + way;
  return mesh;
}

bool IsLoaded(const std::string& library) {
  void* const found = dlopen(library.c_str(), RTLD_NOW | RTLD_NOLOAD);
  if (found) dlclose(found);
  return found;
}

class PluginPicture : public PictureOf {
 protected:
  Group& AddPlugin(const TestGeometry& order, uint32_t children = 0, uint32_t descendants = 0) {
    const std::string parameters(reinterpret_cast<const char*>(&order), sizeof order);
    frame.groups.push_back(
        {.geometry = kLibrary, .box = {}, .plugin = GeometryPlugin{parameters, children, descendants}});
    return frame.groups.back();
  }

  // With the calls that the plug-in got.
  std::pair<EngineRun, std::string> RunAndListen(const std::function<void(InterfaceRec&)>& prepare = {}) {
    testing::internal::CaptureStdout();
    const EngineRun run = Run(Pictures::png, prepare);
    return {run, testing::internal::GetCapturedStdout()};
  }
};

}  // namespace

TEST_F(PluginPicture, ShowsWhatThePluginBuiltWhereItsGroupStands) {
  const Placement place = TurnedAboutY(0.5) * At({-0.25, -0.5, 3});
  frame.camera.placement = TurnedAboutY(0.1) * At({0, 0.25, 0});
  AddPlugin({.color = std::bit_cast<uint32_t>(ColorARGB{255, 255, 128, 64})}).placement = place;
  const Picture built = Render();
  EXPECT_TRUE(std::ranges::any_of(built.pixels, [](ColorARGB pixel) { return pixel.red > 100; }));

  frame.groups.clear();
  Add(Tetrahedron({255, 128, 64}));
  frame.groups.back().placement = place;
  EXPECT_EQ(built.pixels, Render().pixels);
}

TEST_F(PluginPicture, SmearsLikeOtherGroups) {
  frame.settings.format = k32Bits | kBoxFilter;
  frame.settings.quality |= kMotionBlur;
  frame.camera.motionProjection = frame.camera.projection;
  const auto move = [&] {
    for (Group& group : frame.groups) {
      group.placement = At({0, -0.5, 3});
      group.placementBefore = TurnedAboutY(0.4) * At({-0.8, -0.5, 3});
      group.isSmeared = true;
    }
  };
  AddPlugin({});
  AddPlugin({.offset = {0, 0.6, 0}}, 1, 1);
  Add(Square(0.5, 0, kRed));
  move();
  const Picture built = Render();

  frame.groups.clear();
  Add(Tetrahedron(kWhite));
  Add(Moved(Square(0.5, 0, kRed), {0, 0.6, 0}));
  move();
  const Picture plain = Render();
  for (size_t i = 0; i < plain.pixels.size(); ++i) {
    EXPECT_NEAR(built.pixels[i].alpha, plain.pixels[i].alpha, 2) << i;
    EXPECT_NEAR(built.pixels[i].green, plain.pixels[i].green, 2) << i;
  }
}

// The nearer one shows, however close they lie for their distance.
TEST_F(PluginPicture, OrdersWhatPluginsBuildFarAway) {
  constexpr double kFar = 50'000;
  const auto add = [&](ColorARGB color, double distance) {
    AddPlugin({.color = std::bit_cast<uint32_t>(color)}).placement = At({-0.25, -0.25, distance});
  };
  frame.camera.projection.scale = kSize * kFar;
  add({255, 255, 0, 0}, kFar);
  add({255, 0, 0, 255}, kFar + 0.1);
  const Picture picture = Render();
  EXPECT_GT(picture.At(kSize / 2, kSize / 2).red, 100);
  for (const ColorARGB& pixel : picture.pixels) ASSERT_EQ(pixel.blue, 0);
}

TEST_F(PluginPicture, NestedPluginsWorkFromTheInnermostOutwards) {
  const Mesh red = Square(1, 5, kRed), green = Square(1, 5, kGreen), blue = Square(1, 5, kBlue);
  AddPlugin({.offset = {1.5, 0, 0}}, 3, 4);
  Add(red);
  AddPlugin({.offset = {0, 1.5, 0}}, 1, 1);
  Add(green);
  AddPlugin({.offset = {-1, -1, 4}});
  Add(blue);  // belongs to none
  const Picture built = Render();

  frame.groups.clear();
  Add(Moved(red, {1.5, 0, 0}));
  Add(Moved(green, {1.5, 1.5, 0}));
  Add(Moved(Tetrahedron(kWhite), {0.5, -1, 4}));
  Add(blue);
  EXPECT_EQ(built.pixels, Render().pixels);
}

// In a parallel view the copy of an object shows the same pixels, as far beside it as the plug-in puts it.
TEST_F(PluginPicture, CopiesLookLikeTheirSource) {
  constexpr int kScale = 10, kWay = 16;  // pixels
  frame.camera.projection = {.perspective = 0, .scale = kScale};
  frame.lights = {{.placement = Facing({}, {1, 1, 2})}};
  folder.Write("map.tga", Targa(8, 8, [](int column, int row) {
                 return Color{uint8_t(30 * column), uint8_t(30 * row), uint8_t(column == row ? 255 : 0)};
               }));
  const Map colors = {.picture = {"map.tga", 8, 8}};
  const Map bumps = {.picture = {"map.tga", 8, 8}, .purpose = Map::height, .bumpHeight = 0.3};
  const Deformation twist = {.regions = {{.minimum = {-1, -1, -1},
                                          .maximum = {1, 1, 1},
                                          .deformers = {{.shape = Twist{}, .amount = 60}},
                                          .placement = At({-0.8, 0, 5})}}};
  const struct {
    const char* name;
    uint32_t info;
    std::vector<Map> maps;
    std::optional<Deformation> deformation;
  } kCases[] = {
      {"plain", 0, {}, {}},
      {"without the parts that it tells of", kVertexColors | kVertexNormals, {}, {}},
      {"map by the object's space", 0, {colors}, {}},
      {"map by texture coordinates", kVertexTextures, {colors}, {}},
      {"map and bumps", kVertexTextures, {colors, bumps}, {}},
      {"map on a bent object", 0, {colors}, twist},
  };
  for (size_t i = 0; i < 2 * std::size(kCases); ++i) {
    const auto& test = kCases[i / 2];
    const bool looksAtCopies = i % 2;
    SCOPED_TRACE(testing::Message() << test.name << ", looked at: " << looksAtCopies);
    frame.groups.clear();
    AddPlugin({.offset = {double(kWay) / kScale, 0, 0}, .duplicates = true, .looksAtCopies = looksAtCopies},
              1, 1);
    Mesh mesh = Moved(Square(1.4, 5, kGreen, 0.3), {-0.8, 0, 0});
    mesh.textures = {{0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}};  // lies on its side
    Add(mesh);
    Group& group = frame.groups.back();
    group.info |= test.info;
    group.maps = test.maps;
    group.deformation = test.deformation;
    const Picture picture = Render();
    if (picture.pixels.empty()) continue;
    EXPECT_EQ(picture.At(kSize / 4, kSize / 2).alpha, 255);
    for (int row = 0; row < kSize; ++row) {
      for (int column = 0; column + kWay < kSize; ++column) {
        ASSERT_EQ(picture.At(column, row), picture.At(column + kWay, row)) << column << ", " << row;
      }
    }
  }
}

TEST_F(PluginPicture, StopsWhenDescendantsAreMissing) {
  AddPlugin({}, 2, 2);
  Add(Square(1, 5, kRed));
  EXPECT_EQ(Run().error, "CTRL 12");
}

TEST_F(PluginPicture, AHiddenGroupLeavesItsPluginAlone) {
  AddPlugin({.offset = {9, 0, 0}, .tellsCalls = true}, 1, 1).info |= 1u << 31;
  Add(Square(1, 5, kRed));
  const auto [run, calls] = RunAndListen();
  EXPECT_EQ(run.error, "") << run.message;
  EXPECT_EQ(calls, "");
  EXPECT_EQ(ReadPng(folder / "out").At(kSize / 2, kSize / 2), (ColorARGB{255, 255, 0, 0}));
}

TEST_F(PluginPicture, ToldFailuresStopTheRunOnceThePluginHasFinished) {
  const struct {
    uint32_t call;
    int32_t result;
    const char *error, *calls, *text;
  } kCases[] = {
      {0, 0, "", "INIT SETM GENM FINI ", ""},
      {FourCC("INIT"), 2, "", "INIT SETM GENM FINI ", ""},
      {FourCC("INIT"), 8, "", "INIT SETM GENM FINI ", ""},
      {FourCC("INIT"), 1, "RPLG 3", "INIT ", "Plug-in could not allocate needed memory"},
      {FourCC("SETM"), 2, "", "INIT SETM GENM FINI ", ""},
      {FourCC("SETM"), 8, "", "INIT SETM GENM FINI ", ""},
      {FourCC("SETM"), kTestFailure, "RPLG 4", "INIT SETM DESC FINI ", "The test asked for this"},
      {FourCC("GENM"), 2, "", "INIT SETM GENM FINI ", ""},
      {FourCC("GENM"), 8, "RPLG 5", "INIT SETM GENM FINI ", "feature or mode is not supported"},
      {FourCC("GENM"), -1, "RPLG 5", "INIT SETM GENM DESC FINI ", "Unknown plug-in error reported"},
      {FourCC("FINI"), 2, "", "INIT SETM GENM FINI ", ""},
      {FourCC("FINI"), 8, "", "INIT SETM GENM FINI ", ""},
      {FourCC("FINI"), 3, "RPLG 6", "INIT SETM GENM FINI ", "Incompatible plug-in parameter record"},
  };
  for (const auto& test : kCases) {
    frame.groups.clear();
    AddPlugin({.failingCall = test.call, .failure = test.result, .tellsCalls = true});
    const auto [run, calls] = RunAndListen();
    EXPECT_EQ(run.error, test.error) << test.call << ' ' << test.result;
    EXPECT_EQ(calls, test.calls) << test.call << ' ' << test.result;
    EXPECT_NE(run.message.find(test.text), std::string::npos) << run.message;
    EXPECT_FALSE(IsLoaded(kLibrary)) << test.call << ' ' << test.result;
  }
}

TEST_F(PluginPicture, RunsNoLibraryThatIsMissingBrokenOrUploaded) {
  std::filesystem::copy(kLibrary, folder / "uploaded.plm");
  folder.Write("broken.plm", "no library");
  const struct {
    std::string library, error, value;
  } kCases[] = {
      {"missing.plm", "RPLG 8", "Error value: "},
      {"broken.plm", "RPLG 1", "Error number: 2"},
      {TEST_PLUGINS "/test_shader.shd", "RPLG 1", "Error number: 1"},
      {"uploaded.plm", "RPLG 1", "Error number: 2"},
      {"/elsewhere/uploaded.plm", "RPLG 1", "Error number: 2"},  // its namesake is found
  };
  for (const auto& test : kCases) {
    frame.groups.clear();
    AddPlugin({.tellsCalls = true}).geometry = test.library;
    const auto [run, calls] = RunAndListen();
    EXPECT_EQ(run.error, test.error) << test.library;
    EXPECT_NE(run.message.find(test.value), std::string::npos) << run.message;
    EXPECT_EQ(calls, "") << test.library;
  }
}

TEST_F(PluginPicture, TheHostCanStopThePluginAtWork) {
  AddPlugin({.tellsCalls = true});
  static InterfaceRec* host;
  const auto [run, calls] = RunAndListen([](InterfaceRec& record) {
    host = &record;
    record.progressCallback = [] { host->abort = host->progressTitle == TempPString("Test geometry"); };
  });
  EXPECT_TRUE(run.aborted);
  EXPECT_EQ(run.error, "") << run.message;
  EXPECT_EQ(calls, "INIT SETM GENM FINI ");
  EXPECT_FALSE(IsLoaded(kLibrary));
  EXPECT_FALSE(folder.Has("out"));
}
