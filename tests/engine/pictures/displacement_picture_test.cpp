#include <cmath>
#include <numbers>

#include "examples/scene_writer/targa.h"
#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// A mesh with a map that displaces it looks like the mesh that it should become, built by hand.
namespace {

constexpr double kDistance = 5;

class Displaced : public PictureOf {
 protected:
  Displaced() {
    frame.camera.projection.y = -1;
    frame.settings.quality = kSmooth | kTransparency;
    frame.settings.format = k32Bits;
    frame.lights = {{.placement = Facing({}, {1, 0.5, 2})}};
  }

  PictureFile Paint(const std::function<Color(int, int)>& colorAt, int width = 256, int height = 4) {
    folder.Write("height.tga", Targa(width, height, colorAt));
    return {"height.tga", uint16_t(width), uint16_t(height)};
  }
  PictureFile Plain(uint8_t shade) {
    return Paint([=](int, int) { return Color{shade, shade, shade}; }, 4, 4);
  }

  void AddGroup(const Mesh& mesh) {
    Add(mesh, Surface{.specular = {}});
    frame.groups.back().placement = placement;
    if (!mesh.normals.empty()) frame.groups.back().info |= kVertexNormals;
    if (!mesh.textures.empty()) frame.groups.back().info |= kVertexTextures;
  }
  void AddGroup(const Mesh& mesh, const Map& map) {
    AddGroup(mesh);
    frame.groups.back().maps = {map};
  }
  void AddGroup(const Mesh& mesh, const Shader& shader) {
    AddGroup(mesh);
    frame.groups.back().shaders = {shader};
  }

  template <class Source>
  void ExpectBecomes(const Mesh& mesh, const Source& source, const Mesh& expected, int mostDifferences = 3) {
    const std::vector<Group> others = frame.groups;
    AddGroup(mesh, source);
    const Picture displaced = Render();
    frame.groups = others;
    AddGroup(mesh);
    const Picture plain = Render();
    frame.groups = others;
    AddGroup(expected);
    const Picture built = Render();
    frame.groups = others;
    EXPECT_LE(Differences(displaced, built), mostDifferences);
    EXPECT_GT(Differences(plain, built), 40);  // or else the picture would not tell
  }

  Placement placement = TurnedAboutY(0.4) * At({0, 0, kDistance});

 private:
  static int Differences(const Picture& a, const Picture& b) {
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) {
      const ColorARGB &left = a.pixels[i], &right = b.pixels[i];
      count += std::abs(left.red - right.red) > 8 || std::abs(left.alpha - right.alpha) > 3;
    }
    return count;
  }
};

// In the object a map pushes against its own z axis, and by coordinates to where they read the right way
// round.
TEST_F(Displaced, ASquareUnderARampIsTilted) {
  constexpr double kMapSize = 4, kHeight = 2;
  const PictureFile ramp = Paint([](int column, int) {
    const auto shade = uint8_t(column);
    return Color{shade, shade, shade};
  });
  const Mesh square = Square(2, 0, kWhite);
  Mesh tilted = square;
  for (Vector& vertex : tilted.vertices) {
    const double texel = (vertex.x / kMapSize + 0.5) * 256 - 0.5;  // shades are those of texels' middles
    vertex.z -= kHeight * (texel / 255 - 0.25);
  }
  const Map map = {.picture = ramp,
                   .purpose = Map::height,
                   .placement = At({-kMapSize / 2, -kMapSize / 2, 0}),
                   .sizeX = kMapSize,
                   .sizeY = kMapSize,
                   .displacement = kHeight,
                   .restLevel = 0.25f};
  Mesh withCoordinates = square;
  for (const Vector& vertex : square.vertices) {
    withCoordinates.textures.push_back({vertex.x / kMapSize + 0.5, vertex.y / kMapSize + 0.5, 0});
  }
  Map byCoordinates = map;
  byCoordinates.placement = std::nullopt;
  byCoordinates.sizeX = byCoordinates.sizeY = 1;
  for (const uint32_t level : {kSmooth, kRayTraced}) {
    for (const double up : {1, -1}) {
      SCOPED_TRACE(testing::Message() << level << ", " << up);
      frame.settings.quality = level | kTransparency;
      frame.camera.projection.y = up;
      ExpectBecomes(square, map, tilted);
      ExpectBecomes(withCoordinates, byCoordinates, tilted);
    }
  }
}

// Sunk by a quarter or blown up by three, in the object and by coordinates, which are its own places when the
// file brings none.
TEST_F(Displaced, ASphereGrows) {
  for (const bool isInObject : {true, false}) {
    for (const uint8_t shade : {0, 255}) {
      SCOPED_TRACE(testing::Message() << isInObject << ", " << int(shade));
      const Map map = {.picture = Plain(shade),
                       .purpose = Map::height,
                       .projection = Map::sphere,
                       .placement = isInObject ? std::optional(At({})) : std::nullopt,
                       .displacement = 1,
                       .restLevel = 0.25f};
      ExpectBecomes(shapes::Sphere(1, 24, kWhite), map, shapes::Sphere(shade / 255.0 + 0.75, 24, kWhite));
    }
  }
}

// Pushed along one axis, a sphere's flanks fold over. What was outside stays outside, and the slopes of the
// map tilt the old normals to the new ones, for the eye and for rays.
TEST_F(Displaced, AFoldedSphereKeepsItsOutside) {
  constexpr double kHeight = 0.8, kMapSize = 3, kWave = 8;
  constexpr int kTexels = 256;
  const PictureFile waves = Paint(
      [](int column, int) {
        const double x = kMapSize * ((column + 0.5) / kTexels - 0.5);
        const auto shade = uint8_t(std::lround(127.5 + 127.5 * std::sin(kWave * x)));
        return Color{shade, shade, shade};
      },
      kTexels, 1);
  const Mesh sphere = shapes::Sphere(1, 128, kWhite);
  Mesh folded = sphere;
  for (size_t i = 0; i < folded.vertices.size(); ++i) {
    Vector &at = folded.vertices[i], &normal = folded.normals[i];
    const double slope = kHeight / 2 * kWave * std::cos(kWave * at.x);
    at.z -= kHeight / 2 * (1 + std::sin(kWave * at.x));
    normal = Unit({normal.x + slope * normal.z, normal.y, normal.z});
  }
  const Map map = {.picture = waves,
                   .purpose = Map::height,
                   .placement = At({-kMapSize / 2, -kMapSize / 2, 0}),
                   .sizeX = kMapSize,
                   .sizeY = kMapSize,
                   .bumpHeight = kHeight,
                   .displacement = kHeight};
  frame.settings.width = frame.settings.height = 200;
  frame.camera.projection.scale = 300;
  frame.lights = {{.kind = Light::point, .placement = At({-4, 5, 0})}};
  placement = TurnedAboutY(0.6) * At({0, 0, kDistance});
  ExpectBecomes(sphere, map, folded, 800);

  frame.settings.quality = kRayTraced | kTransparency;
  Add(Square(4, 1, {}), Surface{.specular = {}, .reflectivity = kWhite, .tracesReflections = true});
  placement = TurnedAboutY(0.6 + std::numbers::pi) * At({0, 0, 2 - kDistance});
  ExpectBecomes(sphere, map, folded, 800);
}

// Each side has corners of its own, with normals straight out of it.
Mesh Cube(double size) {
  Mesh cube;
  const Placement sides[] = {TurnedAboutY(0),
                             TurnedAboutY(std::numbers::pi / 2),
                             TurnedAboutY(std::numbers::pi),
                             TurnedAboutY(-std::numbers::pi / 2),
                             TurnedAboutX(std::numbers::pi / 2),
                             TurnedAboutX(-std::numbers::pi / 2)};
  for (const Placement& side : sides) {
    const auto first = uint32_t(cube.vertices.size()) + 1;
    for (const Vector& corner : Square(size, size / 2, kWhite).vertices) {
      cube.vertices.push_back(side.Apply(corner));
      cube.normals.push_back(side.z);
    }
    cube.facets.push_back({.color = kWhite, .corners = {first, first + 1, first + 2, first + 3}});
  }
  return cube;
}

// Three sides pull at each corner along three axes, and it goes a third of the way with each.
TEST_F(Displaced, ACubeStaysClosed) {
  constexpr double kHeight = 0.9;
  placement = TurnedAboutX(0.5) * TurnedAboutY(0.6) * At({0, 0, kDistance});
  const Map map = {.picture = Plain(255),
                   .purpose = Map::height,
                   .projection = Map::cube,
                   .placement = At({}),
                   .displacement = kHeight};
  ExpectBecomes(Cube(1.5), map, Cube(1.5 + 2 * kHeight / 3));
}

// The waves run along the x axis of the shader and rise along its z axis, however the object stands.
TEST_F(Displaced, ASheetTakesTheShapeOfAShader) {
  constexpr int kSteps = 20;
  const Placement own = TurnedAboutY(0.5) * TurnedAboutX(0.3) * At({0.3, 0, 0});
  Mesh sheet;
  for (int row = 0; row <= kSteps; ++row) {
    for (int column = 0; column <= kSteps; ++column) {
      sheet.vertices.push_back({3.0 * column / kSteps - 1.5, 3.0 * row / kSteps - 1.5, 0});
      const auto corner = uint32_t(sheet.vertices.size()), below = corner - kSteps - 1;
      if (row == 0 || column == 0) continue;
      sheet.facets.push_back({.color = kWhite, .corners = {corner, corner - 1, below - 1}});
      sheet.facets.push_back({.color = kWhite, .corners = {corner, below - 1, below}});
    }
  }
  Mesh waves = sheet;
  for (Vector& at : waves.vertices) {
    const Vector way = at - own.origin;
    at = at + std::sin(Dot(way, own.x)) * own.z;
  }
  ExpectBecomes(sheet, ShaderOf("MOVE", own), waves);
}

// Groups that are seen through are drawn over those behind them, however late they get their shape.
TEST_F(Displaced, GlassKeepsItsPlaceBeforeTheWall) {
  const Map map = {.picture = Plain(255), .purpose = Map::height, .placement = At({}), .displacement = 1};
  const Mesh pane = Square(2, 0, {0, 0, 255});
  const auto add = [&](double distance, const auto&... heights) {
    placement = At({0, 0, distance});
    AddGroup(pane, heights...);
    frame.groups.back().surface->opacity = 128;
  };
  add(kDistance, map);
  add(kDistance - 2);
  Add(Square(30, 8, {255, 0, 0}));
  const Picture displaced = Render();
  frame.groups.erase(frame.groups.begin());
  add(kDistance - 1);
  const Picture built = Render();
  EXPECT_EQ(displaced.pixels, built.pixels);
  EXPECT_GT(displaced.At(kSize / 2, kSize / 2).red, 20);
}

// What displacement has moved out of the view goes before anything is drawn.
TEST_F(Displaced, AGroupMayLeaveTheView) {
  const Map map = {.picture = Plain(255), .purpose = Map::height, .placement = At({}), .displacement = 50};
  AddGroup(Square(2, 0, kWhite), map);
  Add(Square(1, 3, kWhite));
  for (const uint32_t level : {kSmooth, kRayTraced}) {
    frame.settings.quality = level | kTransparency;
    const Picture picture = Render();
    EXPECT_EQ(picture.At(kSize / 2, kSize / 2).alpha, 255);
    EXPECT_EQ(picture.At(kSize / 2 + 8, kSize / 2).alpha, 0);
  }
}

}  // namespace
