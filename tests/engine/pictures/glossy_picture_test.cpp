#include <algorithm>
#include <cmath>
#include <numbers>

#include "examples/scene_writer/targa.h"
#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// What rough surfaces mirror, measured against the cones that they see.
namespace {

using std::numbers::pi;

constexpr uint32_t kGrey = 200;

Surface Brushed(const Roughness& roughness) {
  return {.specular = {},
          .reflectivity = kWhite,
          .diffuse = {},
          .tracesReflections = true,
          .roughness = roughness};
}

// A mirror that looks back at the viewer, and past him at a black wall that hides half of a white sky.
class RoughMirror : public PictureOf {
 protected:
  static constexpr double kMirror = 20, kWall = -30, kWay = kMirror - kWall;

  RoughMirror() {
    frame.settings.quality = kRayTraced | kTransparency;
    frame.settings.format = k24Bits | kNoAntialiasing;
    frame.camera.projection = {.perspective = 0, .scale = 1};
    frame.lights = {};
    frame.environment.background = kWhite;
  }

  void AddWall() {
    Add(Square(400, kWall, {}));
    frame.groups.back().placement = At({200, 0, 0});
    frame.groups.back().info |= kHiddenFromCamera;
  }
  void AddMirror(const Surface& surface) { Add(Square(100, kMirror, kWhite), surface); }

  // The part of a round spot that lies to the left of the wall's edge.
  static double WhiteShare(double x, double coneAngle) {
    const double radius = kWay * std::tan(coneAngle / 2 * pi / 180);
    const double edge = std::clamp(-x / radius, -1.0, 1.0);
    return 0.5 + (edge * std::sqrt(1 - edge * edge) + std::asin(edge)) / pi;
  }

  void ExpectEdgeOf(double coneAngle, double tolerance) {
    const Picture picture = Render();
    double sum = 0;
    for (int column = 0; column < kSize; ++column) {
      const double expected = 255 * WhiteShare(column - kSize / 2, coneAngle);
      const int grey = picture.At(column, kSize / 2).red;
      EXPECT_NEAR(grey, expected, tolerance) << "column " << column;
      sum += grey - expected;
    }
    EXPECT_NEAR(sum / kSize, 0, 4);  // half a pixel
  }

  static int CountDifferent(const Picture& a, const Picture& b, int tolerance) {
    EXPECT_EQ(a.pixels.size(), b.pixels.size());
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) {
      count += std::abs(a.pixels[i].red - b.pixels[i].red) > tolerance;
    }
    return count;
  }
};

}  // namespace

TEST_F(RoughMirror, BlursAnEdgeAsFarAsItsConeReaches) {
  const struct {
    const char* what;
    Roughness roughness;
    double tolerance;
    uint32_t filter = kNoAntialiasing;
    Placement whole = {};  // of all of the scene, with the camera
    double scale = 1;
  } cases[] = {
      {"few rays", {20, 4}, 35},
      {"usual rays", {20, 8}, 15},
      {"many rays", {20, 50}, 4},
      {"grainy", {20, 16, true}, 12},
      {"narrow", {6, 16}, 10},
      {"wide", {35, 16}, 10},
      {"antialiased", {20, 16}, 10, kBoxFilter},
      {"turned", {20, 16}, 10, kNoAntialiasing, TurnedAboutY(1) * TurnedAboutX(2)},
      {"turned back", {20, 16}, 10, kNoAntialiasing, TurnedAboutX(pi / 2)},
      {"small", {20, 16}, 10, kNoAntialiasing, {}, 0.01},
      {"large", {20, 16}, 10, kNoAntialiasing, {}, 100},
  };
  for (const auto& [what, roughness, tolerance, filter, whole, scale] : cases) {
    SCOPED_TRACE(what);
    frame.groups = {};
    AddWall();
    AddMirror(Brushed(roughness));
    for (Group& group : frame.groups) {
      group.placement = group.placement.value_or(Placement()) * Scaled(scale) * whole;
    }
    frame.camera.placement = whole;
    frame.camera.projection.scale = 1 / scale;
    frame.settings.format = k24Bits | filter;
    ExpectEdgeOf(roughness.coneAngle, tolerance);
  }
}

TEST_F(RoughMirror, TakesItsBlurFromAMap) {
  constexpr int kHalf = 128;
  folder.Write("half.tga", Targa(4, 4, [](int, int) { return Color{kHalf, kHalf, kHalf}; }));
  AddWall();
  AddMirror(Brushed({40, 20}));
  frame.groups.back().maps = {{.picture = {"half.tga", 4, 4},
                               .purpose = Map::reflectionBlur,
                               .blend = Map::multiply,
                               .placement = At({-50, -50, kMirror}),
                               .sizeX = 100,
                               .sizeY = 100}};
  ExpectEdgeOf(40 * kHalf / 255.0, 10);
}

// No ray is lost or counts twice: in a world of one colour all mirrors have that colour.
TEST_F(RoughMirror, IsInvisibleWhereAllIsOfOneColor) {
  frame.environment.background = {kGrey, kGrey, kGrey};
  frame.camera.projection.scale = 10;
  Surface clear = Brushed({30});
  clear.reflectivity = {128, 128, 128};
  clear.transparency = {127, 127, 127};
  const Mesh ball = shapes::Sphere(1.5, 16, kWhite);
  const struct {
    const char* what;
    Mesh mesh;
    Surface surface;
    uint32_t parts = 0;
    std::vector<Shader> shaders = {};
  } cases[] = {
      {"a ball", ball, Brushed({30}), kVertexNormals},
      {"with the widest cone", ball, Brushed({200}), kVertexNormals},
      {"half clear", ball, clear, kVertexNormals},
      {"with ripples", ball, Brushed({30}), kVertexNormals, {ShaderOf("BUMP", Placement())}},
      {"seen along its surface", Square(3, 0, kWhite, 89.9 * pi / 180), Brushed({30})},
  };
  for (const auto& [what, mesh, surface, parts, shaders] : cases) {
    frame.groups = {};
    Add(mesh, surface);
    frame.groups.back().placement = At({0, 0, kMirror});
    frame.groups.back().info |= parts;
    frame.groups.back().shaders = shaders;
    for (const uint32_t filter : {kNoAntialiasing, kBoxFilter, Format{}}) {
      frame.settings.format = k24Bits | filter;
      const Picture picture = Render();
      const auto wrong = std::ranges::count_if(
          picture.pixels, [](const ColorARGB& pixel) { return std::abs(pixel.red - int(kGrey)) > 1; });
      EXPECT_EQ(wrong, 0) << what << ", filter " << filter;
    }
  }
}

TEST_F(RoughMirror, WithoutRoughnessIsAMirror) {
  Mesh slope = Square(60, kWall, kWhite);
  slope.colors = {{0, 0, 0}, kWhite, kWhite, {0, 0, 0}};
  Add(slope, Surface{.luminosity = 255});
  frame.groups.back().info |= kVertexColors;
  frame.ambient = kWhite;
  for (const uint32_t filter : {kNoAntialiasing, kBoxFilter}) {
    frame.settings.format = k24Bits | filter;
    Surface surface = Brushed({});
    surface.roughness = std::nullopt;
    AddMirror(surface);
    const Picture sharp = Render();
    EXPECT_GT(sharp.At(kSize - 1, 0).red - sharp.At(0, 0).red, 100);
    for (const float angle : {0.01f, 0.5f, 0.75f}) {
      frame.groups.back().surface = Brushed({angle});
      EXPECT_EQ(CountDifferent(sharp, Render(), 2), 0) << angle;
    }
    frame.groups.pop_back();
  }
}

// Rays that follow from a cone are single ones, and end with the recursion.
TEST_F(RoughMirror, EndsBetweenMirrors) {
  frame.camera.projection.perspective = 1;
  frame.camera.projection.scale = kSize;
  Surface half = Brushed({1});
  half.reflectivity = {128, 128, 128};
  for (const double place : {kMirror, -kMirror}) Add(Square(20, place, kWhite), half);
  for (const uint32_t recursion : {1u, 2u, 3u}) {
    rayRecursion = recursion;
    EXPECT_NEAR(MiddleGrey(), 255 * std::pow(128 / 255.0, recursion + 1), 0.6) << recursion;
  }
}

TEST_F(RoughMirror, LooksTheSameEachTime) {
  AddWall();
  AddMirror(Brushed({20, 8, true}));
  frame.settings.format = k24Bits;
  const Picture first = Render();
  EXPECT_EQ(CountDifferent(first, Render(), 0), 0);
  EXPECT_NE(first.At(kSize / 2, 3).red, first.At(kSize / 2, 20).red) << "grain";
}
