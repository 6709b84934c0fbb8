#include <algorithm>

#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/engine/pictures/tessmo_group.h"

// Flat facets look the same whole and in the pieces that Tessmo cuts them into.
namespace {

class TessmoPicture : public PictureOf {
 protected:
  // A tilted triangle and a quadrangle, with a map or with colours of their vertices.
  void AddFlatShapes(bool areMapped) {
    Mesh mesh;
    mesh.vertices = {{-1.5, -1, 4}, {0, -1, 5},  {-1, 1.5, 4.5}, {0.1, -1, 4},
                     {1.5, -1, 4},  {1.5, 1, 5}, {0.1, 1, 5}};
    for (const Vector& vertex : mesh.vertices) {
      mesh.normals.push_back(Unit({vertex.x / 4, vertex.y / 4, -1}));
      if (areMapped) {
        mesh.textures.push_back({vertex.x / 3 + 0.5, vertex.y / 3 + 0.5, 0});
      } else {
        mesh.colors.push_back({uint8_t(130 + 80 * vertex.x), uint8_t(130 + 80 * vertex.y), 200});
      }
    }
    mesh.facets = {{{250, 180, 90}, {1, 2, 3}}, {{90, 180, 250}, {4, 5, 6, 7}}};
    Add(mesh, Surface{.specular = {90, 90, 90}, .specularExponent = 20});
    Group& group = frame.groups.back();
    group.info |= kVertexNormals | (areMapped ? kVertexTextures : kVertexColors);
    if (!areMapped) return;
    folder.Write("stripes.tga", Targa(16, 16, [](int column, int row) {
                   return Color{uint8_t(16 * column), 200, uint8_t(16 * row)};
                 }));
    group.maps = {
        {.picture = {"stripes.tga", 16, 16}, .placement = At({-1.5, -1.5, 4}), .sizeX = 3, .sizeY = 3}};
  }

  // That differ by more than rounding; those on an edge may take another sample.
  static int CountDifferent(const Picture& a, const Picture& b, int tolerance = 3) {
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) {
      const ColorARGB &first = a.pixels[i], &second = b.pixels.at(i);
      const auto differs = [=](int one, int other) { return std::abs(one - other) > tolerance; };
      count += differs(first.red, second.red) || differs(first.green, second.green) ||
               differs(first.blue, second.blue);
    }
    return count;
  }

  const SocketsFolder home;
};

}  // namespace

TEST_F(TessmoPicture, ShowsLightColorsAndMapsAsOnWholeFacets) {
  frame.lights = {{.kind = Light::point, .placement = At({1, 2, 0}), .range = 30}};
  const struct {
    const char* name;
    std::vector<Group> around;
  } kCases[] = {{"cut", {TessmoGroup(0.3f)}},
                {"cut twice", {TessmoGroup(0.2f, 1, 2), TessmoGroup(0.7f)}},
                {"not cut", {TessmoGroup(9)}}};
  for (const bool areMapped : {false, true}) {
    frame.groups.clear();
    AddFlatShapes(areMapped);
    const Picture whole = Render();
    const auto isLit = [](const ColorARGB& pixel) { return pixel.green > 40; };
    EXPECT_GT(std::ranges::count_if(whole.pixels, isLit), 200);
    const Group shapes = frame.groups[0];
    for (const auto& test : kCases) {
      frame.groups = test.around;
      frame.groups.push_back(shapes);
      EXPECT_EQ(CountDifferent(Render(), whole), 0) << test.name << (areMapped ? ", with a map" : "");
    }
  }
}

TEST_F(TessmoPicture, SmearsMovingGroupsAsWhole) {
  frame.settings.format = k32Bits | kBoxFilter;
  frame.settings.quality |= kMotionBlur;
  frame.camera.motionProjection = frame.camera.projection;
  AddFlatShapes(true);
  const auto move = [](Group& group) {
    group.placement = At({0.2, 0, 0.5});
    group.placementBefore = TurnedAboutY(0.1) * At({-0.6, 0.2, 0.5});
    group.isSmeared = true;
  };
  move(frame.groups[0]);
  const Picture whole = Render();
  frame.groups.insert(frame.groups.begin(), TessmoGroup(0.3f));
  move(frame.groups[0]);
  constexpr int kTolerance = 6;  // pieces take their own steps on the way
  EXPECT_EQ(CountDifferent(Render(), whole, kTolerance), 0);
}

// Which bends the pieces, where it can only tilt what is whole.
TEST_F(TessmoPicture, DeformsItsPieces) {
  constexpr double kSize = 3;
  constexpr int kPieces = 16;
  const Deformation bend = {
      .regions = {{{-kSize / 2, -kSize / 2, -1},
                   {kSize / 2, kSize / 2, 1},
                   {{.shape = Bend(), .amount = 90, .axis = Deformer::alongX, .movesY = false}},
                   At({0, 0, 5})}}};
  Mesh pieces;
  for (int row = 0; row <= kPieces; ++row) {
    for (int column = 0; column <= kPieces; ++column) {
      pieces.vertices.push_back({kSize * column / kPieces - kSize / 2, kSize * row / kPieces - kSize / 2, 5});
      const auto corner = uint32_t(pieces.vertices.size()), above = corner + kPieces + 1;
      if (row < kPieces && column < kPieces)
        pieces.facets.push_back({kWhite, {corner, corner + 1, above + 1, above}});
    }
  }
  Add(pieces);
  frame.groups[0].deformation = bend;
  const Picture expected = Render();

  frame.groups = {TessmoGroup(1.01f * kSize / kPieces)};
  frame.groups[0].deformation = bend;
  Add(Square(kSize, 5, kWhite));
  EXPECT_EQ(CountDifferent(Render(), expected), 0);
}
