#include "common/byte_order.h"
#include "examples/scene_writer/targa.h"
#include "platform/files.h"
#include "tests/engine/pictures/picture_of.h"

// A white wall under a lamp that sends photons.
namespace {

class PhotonPicture : public PictureOf {
 protected:
  static constexpr double kWall = 8;      // its distance from the viewer
  static constexpr float kReference = 3;  // where the lamp has its full strength
  static constexpr float kStrength = 0.8f;
  static constexpr size_t kHead = 172, kPhoton = 24;  // bytes of a photon file

  PhotonPicture() {
    frame.settings.quality = kRayTraced;
    Add(Square(30, kWall, kWhite), Surface{.specular = {}});
    frame.lights = {{.kind = Light::point,
                     .intensity = kStrength,
                     .photons = Photons{.thousands = 400,
                                        .referenceDistance = kReference,
                                        .mostBounces = 1,
                                        .replaceDirectLight = true}}};
    PutLamp(kReference);
  }

  Photons& Settings() { return *frame.lights[0].photons; }

  // Places look for about a thousand photons.
  void PutLamp(double distance) {
    frame.lights[0].placement = At({0, 0, kWall - distance});
    Settings().directRadius = Settings().otherRadius = float(0.1 * distance);
  }

  double Brightness() {
    const Picture picture = Render();
    double sum = 0;
    for (int row = 15; row <= 17; ++row) {
      for (int column = 15; column <= 17; ++column) sum += picture.At(column, row).green;
    }
    return sum / 9 / 255;
  }
};

TEST_F(PhotonPicture, IsAsBrightAsTheLampMakesIt) {
  for (const double distance : {1, 2}) {
    PutLamp(distance * kReference);
    const double expected = kStrength / (distance * distance);
    EXPECT_NEAR(Brightness(), expected, 0.05 * expected);
  }
}

// The curve tells how bright the lamp makes surfaces, not how far light goes on from one to the next.
TEST_F(PhotonPicture, IsAsBrightBehindGlassUnderAFalloffCurve) {
  constexpr Surface kGlass = {.specular = {}, .opacity = 0, .transparency = {254, 254, 254}, .glazed = true};
  frame.lights[0].intensity = 0.3f;
  frame.lights[0].falloff = Falloff{.distance = 2 * kReference};
  Settings().referenceDistance = 2 * kReference;
  frame.settings.quality |= kTransparency;
  const double bare = Brightness();
  Add(Square(10, kWall - 0.1, kWhite), kGlass);
  EXPECT_NEAR(Brightness(), bare, 0.05 * bare);
  frame.groups.pop_back();
  frame.lights[0].photons.reset();
  EXPECT_NEAR(Brightness(), bare, 0.05 * bare);
}

// Also where half of them is black.
TEST_F(PhotonPicture, IsAsBrightAsGroupsThatShine) {
  for (const auto& [distance, color] : {std::pair{0, kWhite}, {-1, Color{}}}) {
    Add(Square(2, distance, color), Surface{.luminosity = 255});
    frame.groups.back().info |= kHiddenFromCamera;
    frame.groups.back().lights = {0};
  }
  Light& lamp = frame.lights[0];
  lamp.area = AreaLight{.source = AreaLight::groups};
  const Photons photons = {.thousands = 400,
                           .referenceDistance = kWall,
                           .mostBounces = 1,
                           .directRadius = 0.8f,
                           .otherRadius = 0.8f,
                           .replaceDirectLight = true};
  for (const std::optional<Falloff>& falloff : {std::optional<Falloff>(), {Falloff{.distance = kWall}}}) {
    lamp.falloff = falloff;
    lamp.photons.reset();
    const double own = Brightness();
    EXPECT_GT(own, 0.3);
    lamp.photons = photons;
    EXPECT_NEAR(Brightness(), own, 0.05 * own) << (falloff ? "with" : "without") << " a curve";
  }
}

// The file tells the size that the lamp's record has, which such a lamp does not use.
TEST_F(PhotonPicture, KeepsItsFileForGroupsThatShine) {
  Add(Square(2, 0, kWhite), Surface{.luminosity = 255});
  frame.groups.back().lights = {0};
  frame.lights[0].area = AreaLight{.width = 7, .height = 5, .source = AreaLight::groups};
  Settings().file = "lamp.phm";
  Render();
  const std::string file = folder.Read("lamp.phm");
  const size_t area = file.find("AREA") + 8;
  ASSERT_LT(area, kHead);
  EXPECT_EQ(LoadBigEndian<float>(&file[area]), 7);
  EXPECT_EQ(LoadBigEndian<float>(&file[area + 4]), 5);
}

TEST_F(PhotonPicture, IsAsBrightAsALampThatFollowsAPicture) {
  folder.Write("green.tga", Targa(4, 4, [](int, int) { return Color{0, 255, 0}; }));
  Light& lamp = frame.lights[0];
  lamp.area = AreaLight{.width = 1, .height = 1, .followsGel = true};
  lamp.gel = Gel{.picture = {"green.tga", 4, 4}, .magnification = 1};
  const Photons photons = *lamp.photons;
  for (const float strength : {0.1f, 0.3f, 1.0f}) {
    lamp.intensity = strength;
    lamp.photons.reset();
    const double own = Brightness();
    EXPECT_GT(own, 0.5 * strength);
    lamp.photons = photons;
    EXPECT_NEAR(Brightness(), own, 0.1 * own) << strength;
  }
}

TEST_F(PhotonPicture, ShowsTheSlideOfTheLamp) {
  folder.Write("slide.tga", Targa(4, 4, [](int, int) { return Color{0, 255, 0}; }));
  frame.lights[0].slide = Slide{.picture = {"slide.tga", 4, 4}, .magnification = 0.5f};
  const Picture picture = Render();
  EXPECT_EQ(picture.At(16, 16).red, 0);
  EXPECT_NEAR(picture.At(16, 16).green, 255 * kStrength, 13);
  EXPECT_EQ(picture.At(2, 16).green, 0);
}

// A shader that does what the lights do leaves no trace, however small its box is.
TEST_F(PhotonPicture, LightsSurfacesOfShaders) {
  const Picture lit = Render();
  for (const double box : {0.5, 30.0}) {
    Shader shader = ShaderOf("LITE");
    shader.box = {box, box, 0};
    frame.groups.back().shaders = {shader};
    const Picture picture = Render();
    for (size_t i = 0; i < lit.pixels.size(); ++i) {
      ASSERT_NEAR(picture.pixels[i].green, lit.pixels[i].green, 2) << box << " at " << i;
    }
  }
}

TEST_F(PhotonPicture, TakesPhotonsFromTheFileOfAnEarlierFrame) {
  Settings().file = "lamp.phm";
  const Picture sent = Render();
  const std::string file = folder.Read("lamp.phm");
  ASSERT_GT(file.size(), kHead + 100'000 * kPhoton);
  ASSERT_EQ((file.size() - kHead) % kPhoton, 0);
  for (size_t place = kHead; place < file.size(); place += kPhoton) {
    ASSERT_NEAR(LoadBigEndian<float>(&file[place + 8]), kWall, 1e-4);
  }

  const Picture kept = Render();
  for (size_t i = 0; i < sent.pixels.size(); ++i) {
    ASSERT_NEAR(kept.pixels[i].green, sent.pixels[i].green, 2) << i;
  }
  EXPECT_TRUE(folder.Read("lamp.phm") == file);

  // Without its photons the same file leaves the wall dark.
  std::string empty = file.substr(0, kHead);
  StoreBigEndian(&empty[kHead - 4], uint32_t{0});
  folder.Write("lamp.phm", empty);
  EXPECT_EQ(MiddleGrey(), 0);

  frame.lights[0].placement->origin.x = 0.01;
  EXPECT_NEAR(Brightness(), kStrength, 0.05);
  EXPECT_GT(folder.Read("lamp.phm").size(), file.size() / 2);
}

TEST_F(PhotonPicture, IsDarkUnderALampWithoutPhotons) {
  const Photons usual = Settings();
  Photons none = usual, noDistance = usual, noWindow = usual;
  none.thousands = 0;
  noDistance.referenceDistance = 0;
  noWindow.window = Photons::Window{.angle = 40, .width = 0, .height = 0};
  for (const Photons& photons : {none, noDistance, noWindow}) {
    Settings() = photons;
    Settings().file = "dark.phm";
    EXPECT_EQ(MiddleGrey(), 0);
    EXPECT_EQ(folder.Has("dark.phm"), photons.thousands == 0);  // which the file itself tells
    std::filesystem::remove(folder / "dark.phm");
  }
  Settings() = usual;
  frame.lights[0].intensity = 0;
  EXPECT_EQ(MiddleGrey(), 0);
}

// What a dark lamp has not sent is no reason to stay dark.
TEST_F(PhotonPicture, FadesInFromDarkness) {
  for (const Photons::Baking baking : {Photons::notBaked, Photons::atVertices}) {
    Settings().baking = baking;
    Settings().file = "lamp.phm";
    frame.lights[0].intensity = 0;
    EXPECT_EQ(MiddleGrey(), 0);
    EXPECT_FALSE(folder.Has("lamp.phm"));
    frame.lights[0].intensity = kStrength;
    const double brightness = Brightness();
    if (baking == Photons::notBaked) {
      EXPECT_NEAR(brightness, kStrength, 0.05);
    }
    const std::string file = folder.Read("lamp.phm");
    frame.lights[0].intensity = 0;
    EXPECT_EQ(MiddleGrey(), 0);
    EXPECT_TRUE(folder.Read("lamp.phm") == file);
    std::filesystem::remove(folder / "lamp.phm");
  }
}

// Another job holds it, at its first writing or later.
TEST_F(PhotonPicture, DoesWithoutAFileThatIsInUse) {
  Settings().file = "lamp.phm";
  const std::string before = "another job's";
  folder.Write("lamp.phm", before);
  const int held = platform::OpenFile((folder / "lamp.phm").c_str(), platform::FileAccess::readWrite);
  ASSERT_NE(held, platform::kNoFile);
  EXPECT_NEAR(Brightness(), kStrength, 0.05);
  platform::CloseFile(held);
  EXPECT_EQ(folder.Read("lamp.phm"), before);
  EXPECT_NEAR(Brightness(), kStrength, 0.05);
  EXPECT_GT(folder.Read("lamp.phm").size(), kHead);
  EXPECT_FALSE(folder.HasTemporaryFiles());
}

// Light that is baked for all to see, or that global illumination brings, does not shine on surfaces as well.
TEST_F(PhotonPicture, ReplacesTheLampWherePhotonsAndPlacesShareItsWork) {
  Settings().replaceDirectLight = false;
  EXPECT_NEAR(Brightness(), kStrength, 0.05);
  Settings().baking = Photons::atVertices;
  EXPECT_LT(Brightness(), 0.1);
  Settings().shown = Photons::inMirrorsAndGlass;
  EXPECT_NEAR(Brightness(), kStrength, 0.05);

  Settings().baking = Photons::notBaked;
  Settings().shown = Photons::inIndirectLight;
  frame.lights[0].isGlobal = true;
  EXPECT_NEAR(Brightness(), kStrength, 0.05);
  frame.globalIllumination = GlobalIllumination{.directions = 0, .hitDirections = 0, .bounces = 0};
  EXPECT_EQ(MiddleGrey(), 0);
}

// Photons that only some see leave the rest to the lamp, with global illumination as without it.
TEST_F(PhotonPicture, LeavesAGlobalLampItsLightWherePhotonsDoNotShow) {
  frame.lights[0].isGlobal = true;
  frame.lights[0].ball = BallLight{.radius = 0.2f};
  frame.lights[0].rayShadows = RayShadows{};
  Settings().replaceDirectLight = false;
  for (const Photons::Baking baking : {Photons::notBaked, Photons::atVertices}) {
    for (const Photons::Shown shown : {Photons::inIndirectLight, Photons::inMirrorsAndGlass}) {
      Settings().baking = baking;
      Settings().shown = shown;
      frame.globalIllumination.reset();
      const double plain = Brightness();
      EXPECT_NEAR(plain, kStrength, 0.05);
      frame.globalIllumination = GlobalIllumination{.directions = 0, .hitDirections = 0, .bounces = 0};
      EXPECT_NEAR(Brightness(), plain, 0.02) << baking << ' ' << shown;
    }
  }

  // Another lamp bakes for all to see, so this one's light is there already.
  Settings().replaceDirectLight = true;
  frame.lights.push_back(frame.lights[0]);
  frame.lights[1].isGlobal = false;
  frame.lights[1].intensity = 0.1f;
  frame.lights[1].photons->shown = Photons::everywhere;
  const double both = Brightness();
  frame.globalIllumination.reset();
  EXPECT_NEAR(Brightness(), both, 0.02);

  // A slide stays with each sample.
  frame.lights.pop_back();
  Settings() = {.referenceDistance = kReference, .shown = Photons::inIndirectLight};
  folder.Write("slide.tga", Targa(4, 4, [](int, int) { return kWhite; }));
  frame.lights[0].slide = Slide{.picture = {"slide.tga", 4, 4}, .magnification = 2};
  const double plain = Brightness();
  EXPECT_GT(plain, 0.1);
  frame.globalIllumination = GlobalIllumination{.directions = 0, .hitDirections = 0, .bounces = 0};
  EXPECT_NEAR(Brightness(), plain, 0.02);
}

}  // namespace
