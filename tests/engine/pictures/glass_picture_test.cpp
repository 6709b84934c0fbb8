#include <cmath>
#include <numbers>

#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// What glass and mirrors do to light, measured against what optics says.
namespace {

using std::numbers::pi;

constexpr Surface kMirror = {
    .specular = {}, .reflectivity = kWhite, .diffuse = {}, .tracesReflections = true};
constexpr Surface kGlass = {.specular = {},
                            .opacity = 0,
                            .glazed = true,
                            .tracesReflections = true,
                            .tracesRefractions = true,
                            .refractionIndex = 1.5f,
                            .fresnel = true};

Mesh Placed(Mesh mesh, const Placement& place) {
  for (Vector& vertex : mesh.vertices) vertex = place.Apply(vertex);
  return mesh;
}

// A box of that width and height across the view.
Mesh Plate(double size, double thickness, const Placement& place) {
  return Placed(shapes::Block({size, size, thickness}, kWhite), place);
}

Mesh Ball(double radius, const Vector& center, int segments) {
  return Placed(shapes::Sphere(radius, segments, kWhite), At(center));
}

class Glass : public PictureOf {
 protected:
  Glass() {
    frame.settings.format = k24Bits | kNoAntialiasing;
    frame.settings.quality = kRayTraced | kTransparency;
    frame.camera.projection.perspective = 0;
    frame.camera.projection.scale = 10;
    frame.lights = {};
    frame.environment.background = kWhite;
  }
};

}  // namespace

TEST_F(Glass, DividesTheLightAtItsSurface) {
  const struct { double degrees, mirrored; } cases[] = {{0, 0.03994}, {45, 0.05018}, {80, 0.3879}};
  for (const auto& [degrees, mirrored] : cases) {
    frame.groups = {};
    geometry = {};
    Surface black = kGlass;
    black.opacity = 255;
    black.glazed = false;
    black.diffuse = {};
    black.tracesRefractions = false;
    Add(Square(20, 20, kWhite, degrees * pi / 180), black);
    EXPECT_NEAR(MiddleGrey(), 255 * mirrored, 0.6) << degrees;
  }
}

// It moves what lies behind it by sin(a - b) / cos(b) of its thickness: light comes in at a and goes on at b.
TEST_F(Glass, MovesWhatAPlateCovers) {
  frame.settings.width = frame.settings.height = 201;
  frame.camera.projection.scale = 20;
  const auto edge = [&] {
    const Picture picture = Render();
    int column = 50;  // beyond the plate's own edges
    while (column < 200 && picture.At(column, 100).red > 128) ++column;
    return column;
  };
  Add(Square(20, 100, {}));
  frame.groups[0].placement = At({10, 0, 0});
  EXPECT_NEAR(edge(), 100, 1);

  struct Layer {
    double thickness, place;
  };
  const std::pair<const char*, std::vector<Layer>> plates[] = {
      {"one plate", {{4, 0}}},
      {"touching plates", {{2, -1}, {2, 1}}},
      {"a plate in another", {{4, 0}, {2, 0}}},
      {"overlapping plates", {{3, -0.5}, {3, 0.5}}},
  };
  for (const auto& [what, layers] : plates) {
    for (const double turn : {1, -1}) {
      frame.groups.erase(frame.groups.begin() + 1, frame.groups.end());
      for (const Layer& layer : layers) {
        const Placement place = At({0, 0, layer.place}) * TurnedAboutY(turn * pi / 4) * At({0, 0, 20});
        Add(Plate(8, layer.thickness, place), kGlass);
      }
      EXPECT_NEAR(edge(), 100 - turn * 20 * 0.3290 * 4, 1) << what;
    }
  }
}

TEST_F(Glass, ShowsWhatItStandsOn) {
  frame.lights = {{}};
  const Mesh plate = Plate(2, 2, At({0, 0, 20})), table = Square(20, 21, {255, 0, 0});
  Surface clear = kGlass;
  clear.fresnel = false;
  for (const bool glassFirst : {false, true}) {
    frame.groups = {};
    if (glassFirst) Add(plate, clear);
    Add(table);
    if (!glassFirst) Add(plate, clear);
    EXPECT_EQ(Middle(), (ColorARGB{255, 255, 0, 0})) << glassFirst;
  }
}

TEST_F(Glass, TakesHalfOfTheLightOverItsHalfDistance) {
  Surface surface = kGlass;
  surface.fresnel = false;
  for (const double thickness : {1, 2, 4}) {
    frame.groups = {};
    surface.absorptionThickness = 2;
    Add(Plate(20, thickness, At({0, 0, 20})), surface);
    EXPECT_NEAR(MiddleGrey(), 255 * std::exp2(-thickness / 2), 0.6) << thickness;
  }
}

// Glass takes no light: in a room of one colour nothing of it shows.
TEST_F(Glass, IsInvisibleWhereAllIsOfOneColor) {
  frame.environment.background = {200, 200, 200};
  const auto ball = [&](double radius, double x) {
    Add(Ball(radius, {x, 0, 20}, 24), kGlass);
    frame.groups.back().info |= kVertexNormals;
  };
  const auto cube = [&](double size, double z) { Add(Plate(size, size, At({0, 0, z})), kGlass); };
  const struct {
    const char* what;
    std::function<void()> add;
  } scenes[] = {
      {"a ball", [&] { ball(1.5, 0); }},
      {"one in the other",
       [&] {
         ball(1.5, 0);
         ball(1, 0.2);
       }},
      {"overlapping",
       [&] {
         ball(1, -0.5);
         ball(1, 0.5);
       }},
      {"touching",
       [&] {
         cube(2, 20);
         cube(2, 22);
       }},
      {"in the same place",
       [&] {
         cube(2, 20);
         cube(2, 20);
       }},
      {"a hundred shells",
       [&] {
         for (int i = 0; i < 100; ++i) ball(1.5 - i * 0.01, 0);
       }},
  };
  for (const auto& [what, add] : scenes) {
    frame.groups = {};
    geometry = {};
    add();
    for (const auto& [filter, recursion] :
         {std::pair{kNoAntialiasing, 1u}, {kNoAntialiasing, 250u}, {kBoxFilter, 3u}}) {
      frame.settings.format = k24Bits | filter;
      rayRecursion = recursion;
      const Picture picture = Render();
      int wrong = 0;
      for (const ColorARGB& pixel : picture.pixels) wrong += std::abs(pixel.red - 200) > 2;
      EXPECT_EQ(wrong, 0) << what << ", " << recursion << " rays";
    }
  }
}

// Between two mirrors that take half of the light each, down to the background.
TEST_F(Glass, ThatMirrorsEndsWithTheRecursion) {
  frame.camera.projection.perspective = 1;
  Surface half = kMirror;
  half.reflectivity = {128, 128, 128};
  Add(Square(10, 20, kWhite), half);
  Add(Square(10, -20, kWhite), half);
  for (const uint32_t recursion : {1u, 2u, 3u}) {
    rayRecursion = recursion;
    EXPECT_NEAR(MiddleGrey(), 255 * std::pow(128 / 255.0, recursion + 1), 0.6) << recursion;
  }
}

// Blocks of samples send out rays from each of them, or fewer where that makes no difference.
TEST_F(Glass, LooksTheSameHoweverManySamplesAreShadedAsOne) {
  constexpr uint32_t kShadesEverySample = 2, kAllowsIt = kShadesEverySample << 11;
  frame.settings.format = k24Bits | kBoxFilter | kAllowsIt;
  frame.settings.width = frame.settings.height = 100;
  frame.camera.projection = {.scale = 200};
  for (int i = 0; i < 20; ++i) {
    Add(Square(3, i % 2 ? 12 : -12, {}));
    frame.groups.back().placement = At({i - 10.0, 9 * std::sin(i), 0});
  }
  for (const bool isMirror : {false, true}) {
    Add(Ball(0.9, {isMirror ? 1.0 : -1.0, 0, 8}, 32), isMirror ? kMirror : kGlass);
  }
  Picture pictures[2];
  for (const uint32_t coarseness : {0u, kShadesEverySample}) {
    for (Group& group : frame.groups) {
      if (group.surface) group.info = kPlainGroup | kVertexNormals | coarseness;
    }
    pictures[coarseness != 0] = Render();
  }
  int different = 0;
  for (size_t i = 0; i < pictures[0].pixels.size(); ++i) {
    different += std::abs(pictures[0].pixels[i].red - pictures[1].pixels[i].red) > 8;
  }
  EXPECT_LE(different, 80);
}

// Light that comes in almost along the surface of a thinner medium does not enter it. Elsewhere it does.
TEST_F(Glass, ReflectsBesideATotalReflection) {
  const Surface film = {.specular = {},
                        .opacity = 128,
                        .reflectivity = {128, 128, 128},
                        .diffuse = {},
                        .tracesReflections = true,
                        .tracesRefractions = true};
  frame.environment.background = {100, 100, 100};
  Mesh sheets = Square(1, 20, kWhite);
  Add(sheets, film);
  const int alone = MiddleGrey();
  EXPECT_NEAR(alone, 100 * (0.5 + 0.25), 1);

  frame.groups = {};
  for (const auto& [x, y] : {std::pair{-1.5, -1}, {-0.6, -1}, {-0.6, 1}, {-1.5, 1}}) {
    sheets.vertices.push_back({x, double(y), 20 + 100 * x});
  }
  sheets.facets.push_back({.color = kWhite, .corners = {5, 6, 7, 8}});
  Add(sheets, film);
  EXPECT_EQ(MiddleGrey(), alone);
}
