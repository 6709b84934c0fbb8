#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/four_char_code.h"
#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/plugins/test_flare.h"

// Whole pictures of a lamp whose flare is a white disc, over black.
namespace {

constexpr Color kRed{255, 0, 0};
constexpr double kDistance = 10;
constexpr int kMiddle = 16;

class FlarePicture : public PictureOf {
 protected:
  FlarePicture() {
    frame.settings.format = k24Bits | kNoAntialiasing;
    frame.lights = {{.kind = Light::point, .placement = At({0, 0, kDistance}), .flare = FlareOf({})}};
  }

  static LensFlare FlareOf(const TestFlare& order) {
    return {.library = TEST_PLUGINS "/test_flare.plm",
            .parameters = std::string(reinterpret_cast<const char*>(&order), sizeof order)};
  }
  LensFlare& Flare() { return *frame.lights[0].flare; }

  // Red by itself, whatever shines on it.
  void AddWall(const Mesh& mesh, double aside = 0) {
    Add(mesh, Surface{.specular = {}, .luminosity = 255});
    frame.groups.back().placement = At({aside, 0, 0});
  }

  // Only flares are green.
  bool ShowsFlare() {
    return std::ranges::any_of(Render().pixels, [](ColorARGB pixel) { return pixel.green > 0; });
  }
  double MiddleGreen() { return Middle().green / 255.0; }
};

}  // namespace

TEST_F(FlarePicture, ShinesOverEverythingOrBetweenObjectsAndBackground) {
  constexpr ColorARGB kWall{255, 255, 0, 0};
  Flare().isHideable = false;
  frame.environment.background = {0, 0, 100};
  AddWall(Square(1, kDistance, kRed));
  const Picture over = Render();
  EXPECT_EQ(over.At(kMiddle, kMiddle), (ColorARGB{255, 255, 255, 255}));
  EXPECT_EQ(over.At(kMiddle + 3, kMiddle), (ColorARGB{255, 255, 255, 255}));
  EXPECT_EQ(over.At(kMiddle + 8, kMiddle), (ColorARGB{255, 0, 0, 100}));

  Flare().behindObjects = true;
  const Picture behind = Render();
  EXPECT_EQ(behind.At(kMiddle, kMiddle), kWall);
  EXPECT_LT(std::ranges::count(behind.pixels, kWall), 20);
  for (size_t i = 0; i < behind.pixels.size(); ++i) {
    if (behind.pixels[i] == kWall) continue;
    ASSERT_EQ(behind.pixels[i], over.pixels[i]) << i;
  }
}

TEST_F(FlarePicture, ShowsThroughWhatIsClearAndBesideEdges) {
  Flare() = FlareOf({.radius = 99});
  Flare().isHideable = false;
  Flare().behindObjects = true;
  frame.settings.quality |= kTransparency;
  frame.settings.format = k24Bits | kBoxFilter | SamplesOnASide(2);
  AddWall(Square(7.0 / kSize, 1, kRed), 0.5 / kSize);  // takes three of four samples across a pixel
  const Picture edges = Render();
  EXPECT_EQ(edges.At(kMiddle, kMiddle).green, 0);
  EXPECT_EQ(edges.At(kMiddle + 8, kMiddle).green, 255);
  EXPECT_NEAR(edges.At(kMiddle + 4, kMiddle).green, 64, 3);
  EXPECT_EQ(edges.At(kMiddle + 4, kMiddle).red, 255);

  frame.groups[0].surface->opacity = 128;
  EXPECT_NEAR(Middle().green, 127, 3);
}

TEST_F(FlarePicture, IsHiddenByObjectsBeforeTheLight) {
  folder.Write("white.tga", Targa(4, 4, [](int, int) { return kWhite; }));
  const struct {
    const char* name;
    bool isHidden;
    std::function<void(Frame&)> change;
  } kCases[] = {
      {"before", true, [](Frame&) {}},
      {"behind", false,
       [](Frame& frame) {
         frame.lights[0].placement = At({0, 0, 4});
       }},
      {"beside", false,
       [](Frame& frame) {
         frame.lights[0].placement = At({4, 0, kDistance});
       }},
      {"not hideable", false, [](Frame& frame) { frame.lights[0].flare->isHideable = false; }},
      {"invisible", false, [](Frame& frame) { frame.groups[0].info |= kHiddenFromCamera; }},
      {"without shadow", false, [](Frame& frame) { frame.groups[0].surface->castsShadows = false; }},
      {"cut open", false,
       [](Frame& frame) {
         frame.camera.clipPlane = {0, 0, 6};
       }},
      {"beside a cut", true,
       [](Frame& frame) {
         frame.camera.clipPlane = {0, 0, 4};
       }},
      {"traced", true, [](Frame& frame) { frame.settings.quality = kRayTraced; }},
      {"indirectly lit", true,
       [](Frame& frame) {
         frame.settings.quality = kRayTraced;
         frame.globalIllumination = GlobalIllumination{
             .directions = 5, .hitDirections = 2, .gridLevel = 1, .surroundings = {{.color = kWhite}}};
       }},
      {"displaced", true,
       [](Frame& frame) {
         frame.groups[0].maps = {
             {.picture = {"white.tga", 4, 4}, .purpose = Map::height, .displacement = 0.1f}};
       }},
  };
  AddWall(Square(4, 5, kRed, 1));
  const Frame plain = frame;
  for (const auto& test : kCases) {
    for (const bool behindObjects : {false, true}) {
      frame = plain;
      Flare().behindObjects = behindObjects;
      test.change(frame);
      // What shines between objects and background is not seen where an object covers it all.
      if (!test.isHidden && behindObjects && frame.lights[0].placement->origin.x == 0) continue;
      EXPECT_EQ(ShowsFlare(), !test.isHidden) << test.name << ' ' << behindObjects;
    }
  }
}

TEST_F(FlarePicture, IsHiddenAlongTheAxisOfAParallelView) {
  frame.camera.projection.perspective = 0;
  frame.camera.projection.scale = 2;
  frame.lights[0].placement = At({4, 0, kDistance});
  AddWall(Square(2, 5, kRed), 4);
  EXPECT_FALSE(ShowsFlare());
  frame.groups[0].placement = At({2, 0, 0});  // half of the way from the origin to the light
  EXPECT_TRUE(ShowsFlare());
}

TEST_F(FlarePicture, IsAsStrongAsTheLightComes) {
  constexpr double kAside = 0.3;  // radians between the light's axis and the camera
  const double cone = (std::cos(kAside) - std::cos(0.4)) / (std::cos(0.2) - std::cos(0.4));
  const struct {
    const char* name;
    double strength;
    std::function<void(Light&)> change;
  } kCases[] = {
      {"plain", 1, [](Light& lamp) { lamp.range = 5; }},
      {"intensity", 0.5, [](Light& lamp) { lamp.flare->takesIntensity = true, lamp.intensity = -0.5; }},
      {"range", 0.5, [](Light& lamp) { lamp.flare->takesIntensity = true, lamp.range = 2 * kDistance; }},
      {"beyond its range", 0, [](Light& lamp) { lamp.flare->takesIntensity = true, lamp.range = 9; }},
      {"inverse square", 0.25,
       [](Light& lamp) { lamp.flare->takesIntensity = true, lamp.referenceDistance = kDistance / 2; }},
      {"falloff curve", 1, [](Light& lamp) { lamp.flare->takesIntensity = true, lamp.falloff = Falloff(); }},
      {"distance", 0.2, [](Light& lamp) { lamp.flare->fullStrengthDistance = 2; }},
      {"fog", 0.5, [](Light& lamp) { lamp.flare->inFog = true; }},
      {"cone", cone,
       [](Light& lamp) {
         lamp.placement = TurnedAboutY(std::numbers::pi - kAside) * At({0, 0, kDistance});
         lamp.cone = {.outer = 0.4f, .inner = 0.2f};
       }},
      {"turned away", 0, [](Light& lamp) { lamp.cone = {.outer = 0.4f, .inner = 0.2f}; }},
  };
  frame.environment.fog = {.kind = Fog::linear, .end = 2 * kDistance};
  const Light plain = frame.lights[0];
  for (const auto& test : kCases) {
    frame.lights = {plain};
    test.change(frame.lights[0]);
    EXPECT_NEAR(MiddleGreen(), test.strength, 0.006) << test.name;
  }
}

// Flares are light, which the picture codes with its gamma.
TEST_F(FlarePicture, IsCodedAsThePictureIs) {
  Flare().takesIntensity = true;
  frame.lights[0].intensity = 0.5;
  frame.gamma = 2.2f;
  for (const bool behindObjects : {false, true}) {
    Flare().behindObjects = behindObjects;
    EXPECT_NEAR(MiddleGreen(), std::pow(0.5, 1 / 2.2), 0.01) << behindObjects;
  }
}

TEST_F(FlarePicture, MayNeedItsLightOnTheScreen) {
  Flare() = FlareOf({.radius = 12});
  frame.lights[0].placement = At({7, 0, kDistance});
  EXPECT_TRUE(ShowsFlare());
  Flare().onScreenOnly = true;
  EXPECT_FALSE(ShowsFlare());
}

TEST_F(FlarePicture, FadesWithThePartOfABallThatIsSeen) {
  frame.lights[0].ball = BallLight{.radius = 1};
  EXPECT_EQ(MiddleGreen(), 1);
  // Each wall hides the ball up to a line, whose place tells how much is left.
  AddWall(Square(2, 5, kRed), -1);
  EXPECT_NEAR(MiddleGreen(), 0.5, 0.05);
  frame.groups[0].placement = At({-1.25, 0, 0});
  EXPECT_NEAR(MiddleGreen(), 0.8, 0.05);

  AddWall(Square(2, 4, kRed), 1.2);
  const Picture picture = Render();
  EXPECT_NEAR(picture.At(kMiddle, kMiddle).green, 0.6 * 255, 0.05 * 255);
  std::swap(frame.groups[0], frame.groups[1]);
  EXPECT_EQ(Render().pixels, picture.pixels);
  frame.groups[0].placement = At({0.5, 0, 0});
  EXPECT_EQ(MiddleGreen(), 0);

  frame.groups.clear();
  Flare() = FlareOf({.radius = 12});
  Flare().isHideable = false;
  Flare().onScreenOnly = true;
  constexpr double kEdge = 18;  // where the view ends, a pixel and a half beside the picture
  frame.lights[0].placement = At({kEdge / kSize * kDistance, 0, kDistance});
  EXPECT_NEAR(Render().At(kSize - 1, kMiddle).green, 0.5 * 255, 0.1 * 255);
}

TEST_F(FlarePicture, LaterLightsDrawOverEarlierOnes) {
  Flare() = FlareOf({.leavesMemory = true});
  frame.lights.push_back(frame.lights[0]);
  frame.lights[1].green = 0;
  frame.lights[1].flare = FlareOf({.shape = TestFlare::star, .radius = 9});
  const Picture picture = Render();
  EXPECT_EQ(picture.At(kMiddle, kMiddle), (ColorARGB{255, 255, 0, 255}));
  EXPECT_EQ(picture.At(kMiddle + 2, kMiddle + 2), (ColorARGB{255, 255, 255, 255}));
  EXPECT_EQ(picture.At(kMiddle + 7, kMiddle), (ColorARGB{255, 255, 0, 255}));
}

TEST_F(FlarePicture, FailuresStopTheRunOnceThePluginHasFinished) {
  const struct {
    uint32_t call;
    int32_t result;
    const char *error, *calls, *text;
  } kCases[] = {
      {0, 0, "", "INIT SETF GENF FINI ", ""},
      {FourCC("INIT"), 2, "LENS 3", "INIT ", "Unsupported plug-in command was received"},
      {FourCC("SETF"), 2, "", "INIT SETF GENF FINI ", ""},
      {FourCC("SETF"), 8, "", "INIT SETF GENF FINI ", ""},
      {FourCC("SETF"), kTestFailure, "LENS 4", "INIT SETF DESC FINI ", "The test asked for this"},
      {FourCC("GENF"), 8, "LENS 7", "INIT SETF GENF FINI ", "feature or mode is not supported"},
      {FourCC("FINI"), 2, "LENS 5", "INIT SETF GENF FINI ", "Unsupported plug-in command was received"},
  };
  for (const auto& test : kCases) {
    Flare() = FlareOf({.failingCall = test.call, .failure = test.result, .tellsCalls = true});
    testing::internal::CaptureStdout();
    const EngineRun run = Run();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), test.calls) << test.call << ' ' << test.result;
    EXPECT_EQ(run.error, test.error) << test.call << ' ' << test.result;
    EXPECT_NE(run.message.find(test.text), std::string::npos) << run.message;
  }
}

TEST_F(FlarePicture, RunsNoLibraryThatIsMissingOrUploaded) {
  std::filesystem::copy(TEST_PLUGINS "/test_flare.plm", folder / "uploaded.plm");
  Flare().library = "missing.plm";
  EXPECT_EQ(Run().error, "LENS 10");
  Flare().library = "uploaded.plm";
  EXPECT_EQ(Run().error, "LENS 1");
  AddWall(Square(4, 5, kRed));  // what does not show needs none
  EXPECT_EQ(Run().error, "");
}
