#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"

// What rays find on surfaces. A mirror shows them as they are, seen from where it puts the eye.
namespace {

constexpr double kMirror = 1, kSheet = -4;  // on the z axis

// A bent sheet across the view, with all that vertices can carry. Its own z axis points at the viewer.
Mesh Sheet(bool withColors) {
  constexpr int kSteps = 3;
  Mesh mesh;
  for (int row = 0; row <= kSteps; ++row) {
    for (int column = 0; column <= kSteps; ++column) {
      const double u = double(column) / kSteps, v = double(row) / kSteps;
      const double x = 4 * (u - 0.5), y = 4 * (v - 0.5);
      mesh.vertices.push_back({x, y, -0.1 * (x * x + y * y)});
      mesh.normals.push_back(Unit({0.2 * x, 0.2 * y, 1}));
      mesh.textures.push_back({u, v, 0});
      if (withColors) mesh.colors.push_back({uint8_t(255 * u), uint8_t(255 * v), 128});
    }
  }
  for (uint32_t row = 0; row < kSteps; ++row) {
    for (uint32_t column = 0; column < kSteps; ++column) {
      const uint32_t corner = row * (kSteps + 1) + column + 1, above = corner + kSteps + 1;
      const Color color{uint8_t(80 * row + 60), uint8_t(80 * column + 60), 200};
      mesh.facets.push_back({.color = color, .corners = {corner, corner + 1, above + 1}});
      mesh.facets.push_back({.color = color, .corners = {corner, above + 1, above}});
    }
  }
  return mesh;
}

class Mirror : public PictureOf {
 protected:
  Mirror() {
    frame.camera.projection.y = -1;
    frame.settings.quality = kRayTraced | kTransparency;
    frame.lights = {{.kind = Light::point, .placement = At({2, 3, 1.5})}};
  }

  void AddSheet(uint32_t parts) {
    Add(Sheet(parts & kVertexColors), Surface{.specularExponent = 20});
    frame.groups.back().info = kPlainGroup | parts;
    frame.groups.back().placement = TurnedAboutY(0.3) * At({0, 0, kSheet});
  }

  PictureFile Paint(const char* name, int width, int height, const std::function<Color(int, int)>& colorAt) {
    folder.Write(name, Targa(width, height, colorAt));
    return {name, uint16_t(width), uint16_t(height)};
  }
  PictureFile Checks() {
    return Paint("checks.tga", 4, 4, [](int column, int row) {
      return Color{uint8_t(60 * column + 20), uint8_t(60 * row + 20), uint8_t((column ^ row) & 1 ? 255 : 0)};
    });
  }
  PictureFile Slope() {
    return Paint("slope.tga", 64, 64, [](int column, int row) {
      return Color{uint8_t(4 * column), uint8_t(4 * row), uint8_t(255 - 4 * column)};
    });
  }

  // From where a mirror at its plane puts the eye, and then in the mirror, where left and right change
  // places.
  void ExpectSameInMirror(int edgePixels = 8) {
    frame.camera.placement = TurnedAboutY(std::numbers::pi) * At({0, 0, 2 * kMirror});
    const Picture direct = Render();
    frame.camera.placement = std::nullopt;
    Add(Square(4, kMirror, {}),
        Surface{.specular = {}, .reflectivity = kWhite, .diffuse = {}, .tracesReflections = true});
    const Picture mirrored = Render();

    int count = 0, wrong = 0;
    for (int row = 0; row < kSize; ++row) {
      for (int column = 0; column < kSize; ++column) {
        const ColorARGB &a = direct.At(column, row), &b = mirrored.At(kSize - 1 - column, row);
        if (a.alpha == 0) continue;
        ++count;
        wrong +=
            std::abs(a.red - b.red) > 2 || std::abs(a.green - b.green) > 2 || std::abs(a.blue - b.blue) > 2;
      }
    }
    EXPECT_GT(count, 150);
    EXPECT_LE(wrong, edgePixels);
  }
};

TEST_F(Mirror, ShowsASurfaceInItsColors) {
  const PictureFile checks = Checks();
  const Placement corner = At({-2, -2, 0});
  const PictureFile hills = Paint("hills.tga", 16, 16, [](int column, int row) {
    const auto height = uint8_t(127 * (1 + std::sin(column * 0.8) * std::cos(row * 0.8)));
    return Color{height, height, height};
  });
  const Map inObject = {.picture = checks, .placement = corner, .sizeX = 4, .sizeY = 4};
  Map around = inObject, bumps = inObject;
  around.projection = Map::cube;
  around.placement = TurnedAboutY(std::numbers::pi / 4);  // its parts face different sides
  bumps.picture = hills;
  bumps.purpose = Map::height;
  bumps.bumpHeight = 0.3;
  Map waves = bumps;
  waves.displacement = 0.3f;
  Shader reflected = ShaderOf("COLR");
  reflected.purpose = Map::reflection;
  const struct {
    const char* what;
    uint32_t parts = 0;
    std::vector<Map> maps = {};
    std::optional<Reflection> surroundings = std::nullopt;
    std::vector<Shader> shaders = {};
  } cases[] = {
      {"facet colours"},
      {"smooth normals", kVertexNormals},
      {"vertex colours", kVertexNormals | kVertexColors},
      {"a texture in the object", kVertexNormals, {inObject}},
      {"a texture around it", kVertexNormals, {around}},
      {"a texture by coordinates", kVertexNormals | kVertexTextures, {{.picture = checks}}},
      {"bumps in the object", kVertexNormals, {bumps}},
      {"bumps by coordinates",
       kVertexNormals | kVertexTextures,
       {{.picture = hills, .purpose = Map::height, .bumpHeight = 0.3}}},
      {"displaced", 0, {waves}},
      {"displaced and smooth", kVertexNormals, {waves}},
      {"displaced by coordinates",
       kVertexNormals | kVertexTextures,
       {{.picture = hills, .purpose = Map::height, .bumpHeight = 0.3, .displacement = 0.3f}}},
      {"surroundings", kVertexNormals, {}, Reflection{checks}},
      {"a shader in the object", kVertexNormals, {}, {}, {ShaderOf("COLR", corner)}},
      {"a shader by coordinates", kVertexNormals | kVertexTextures, {}, {}, {ShaderOf("COLR")}},
      {"ripples in the object", kVertexNormals, {}, {}, {ShaderOf("BUMP", corner)}},
      {"ripples by coordinates", kVertexNormals | kVertexTextures, {}, {}, {ShaderOf("BUMP")}},
      {"light of a shader", kVertexNormals, {}, {}, {ShaderOf("LITE")}},
      {"a shader in its reflections", kVertexNormals, {}, {}, {reflected}},
  };
  const Frame empty = frame;
  for (const auto& [what, parts, maps, surroundings, shaders] : cases) {
    SCOPED_TRACE(what);
    frame = empty;
    AddSheet(parts);
    frame.groups.back().maps = maps;
    frame.groups.back().reflection = surroundings;
    frame.groups.back().shaders = shaders;
    if (surroundings || !shaders.empty()) frame.groups.back().surface->reflectivity = kWhite;
    ExpectSameInMirror();
  }
}

// A board that the viewer sees from one side and the mirror from the other, where the map on it runs the
// other way.
TEST_F(Mirror, ShowsTheOtherSideOfASurface) {
  Add(Square(4, 0, kWhite), Surface{});
  frame.groups.back().placement = TurnedAboutY(std::atan2(4.5, 3)) * At({2, 0, -2.5});
  frame.groups.back().maps = {
      {.picture = Slope(), .projection = Map::cube, .placement = At({-2, -2, 0}), .sizeX = 4, .sizeY = 4}};
  ExpectSameInMirror();
}

TEST_F(Mirror, ShowsWhatALightProjects) {
  AddSheet(kVertexNormals);
  frame.lights = {{.kind = Light::point,
                   .placement = TurnedAboutY(std::numbers::pi) * At({1, 0, 2}),
                   .slide = Slide{Slope(), 2}}};
  ExpectSameInMirror();
}

TEST_F(Mirror, ShowsWhatLiesBehindThinSurfaces) {
  AddSheet(kVertexNormals);
  frame.groups.back().surface->opacity = 128;
  frame.groups.back().surface->transparency = {255, 64, 0};
  const PictureFile hole = Paint("hole.tga", 64, 64, [](int column, int row) {
    return std::abs(column - 40) + std::abs(row - 30) < 12 ? Color{} : kWhite;
  });
  frame.groups.back().maps = {
      {.picture = hole, .purpose = Map::holes, .placement = At({-2, -2, 0}), .sizeX = 4, .sizeY = 4}};
  Add(Square(30, -8, {90, 160, 250}));
  ExpectSameInMirror(24);  // around the hole
}

// A black board whose left half is a hole, before a white wall. The light comes from the right, so that the
// shadow is seen through the hole.
TEST_F(PictureOf, LightFallsThroughTheHolesOfTextures) {
  constexpr double kBoard = 4, kWall = 8;
  folder.Write("hole.tga", Targa(64, 1, [](int column, int) { return column < 32 ? Color{} : kWhite; }));
  frame.settings.quality = kRayTraced | kTransparency;
  frame.lights = {{.placement = Facing({}, {-0.5, 0, 1}), .rayShadows = RayShadows{}}};
  Add(Square(20, kWall, kWhite), Surface{.specular = {}});
  Add(Square(2, kBoard, {}), Surface{.specular = {}});
  frame.groups.back().maps = {{.picture = {"hole.tga", 64, 1},
                               .purpose = Map::holes,
                               .placement = At({-1, -1, kBoard}),
                               .sizeX = 2,
                               .sizeY = 2}};
  const Picture picture = Render();
  const auto greyAt = [&](double x, double z) {
    return picture.At(int(std::lround(kSize / 2 + x * kSize / z)), kSize / 2).red;
  };
  EXPECT_EQ(greyAt(0.5, kBoard), 0);
  EXPECT_EQ(greyAt(-1.5, kWall), 0);
  for (const double x : {-3.5, -2.5, -0.5, 3.0}) EXPECT_GT(greyAt(x, kWall), 200) << x;
}

}  // namespace
