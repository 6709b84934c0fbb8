#include <algorithm>

#include "common/four_char_code.h"
#include "examples/scene_writer/targa.h"
#include "tests/engine/control/picture_of.h"
#include "zavuv/home_directory.h"

// Flat facets look the same whole and in the pieces that Tessmo cuts them into.
namespace {

class TessmoPicture : public PictureOf {
 protected:
  TessmoPicture() { SetHomeDirectory(&home); }

  static Zavuv::FS_Path Sockets() {
    Zavuv::FS_Path path;
    path.SetFromString(PROGRAM_FOLDER "/Zq Sockets");
    return path;
  }

  static Group Tessmo(float segmentLength, uint32_t children = 1, uint32_t descendants = 1) {
    constexpr int32_t kSteps = 6, kUniform = 1, kBrightness = 1, kAlways = 1;
    ByteWriter parameters;
    parameters.Add(uint32_t{0}, FourCC("TSMO"), uint32_t{0x10000}, segmentLength, kSteps, int32_t{0},
                   kUniform, kBrightness, kAlways, int32_t{0});
    return {.geometry = {PROGRAM_FOLDER "/Zq Sockets/Tessmo.plm", FileName::plugin},
            .box = {},
            .plugin = GeometryPlugin{std::move(parameters).Content(), children, descendants}};
  }

  // A tilted triangle and a quadrangle with all that vertices can have.
  void AddFlatShapes() {
    folder.Write("stripes.tga", Targa(16, 16, [](int column, int row) {
                   return Color{uint8_t(16 * column), 200, uint8_t(16 * row)};
                 }));
    Mesh mesh;
    mesh.vertices = {{-1.5, -1, 4}, {0, -1, 5},  {-1, 1.5, 4.5}, {0.1, -1, 4},
                     {1.5, -1, 4},  {1.5, 1, 5}, {0.1, 1, 5}};
    for (const Vector& vertex : mesh.vertices) {
      mesh.normals.push_back(Unit({vertex.x / 4, vertex.y / 4, -1}));
      mesh.textures.push_back({vertex.x / 3 + 0.5, vertex.y / 3 + 0.5, 0});
    }
    mesh.facets = {{{250, 180, 90}, {1, 2, 3}}, {{90, 180, 250}, {4, 5, 6, 7}}};
    Add(mesh, Surface{.specular = {90, 90, 90}, .specularExponent = 20});
    Group& group = frame.groups.back();
    group.info |= kVertexNormals | kVertexTextures;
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

  HomeDirectory home{Sockets()};
};

}  // namespace

TEST_F(TessmoPicture, ShowsLightColorsAndMapsAsOnWholeFacets) {
  frame.lights = {{.kind = Light::point, .placement = At({1, 2, 0}), .range = 30}};
  AddFlatShapes();
  const Picture whole = Render();
  EXPECT_GT(std::ranges::count_if(whole.pixels, [](const ColorARGB& pixel) { return pixel.green > 40; }),
            200);

  const std::vector<Group> plain = frame.groups;
  const struct {
    const char* name;
    std::vector<Group> around;
  } kCases[] = {{"cut", {Tessmo(0.3f)}},
                {"cut twice", {Tessmo(0.2f, 1, 2), Tessmo(0.7f)}},
                {"hardly cut", {Tessmo(9)}}};
  for (const auto& test : kCases) {
    frame.groups = test.around;
    frame.groups.insert(frame.groups.end(), plain.begin(), plain.end());
    EXPECT_EQ(CountDifferent(Render(), whole), 0) << test.name;
  }
}

TEST_F(TessmoPicture, SmearsMovingGroupsAsWhole) {
  frame.settings.format = k32Bits | kBoxFilter;
  frame.settings.quality |= kMotionBlur;
  frame.camera.motionProjection = frame.camera.projection;
  AddFlatShapes();
  const auto move = [](Group& group) {
    group.placement = At({0.2, 0, 0.5});
    group.placementBefore = TurnedAboutY(0.1) * At({-0.6, 0.2, 0.5});
    group.isSmeared = true;
  };
  move(frame.groups[0]);
  const Picture whole = Render();
  frame.groups.insert(frame.groups.begin(), Tessmo(0.3f));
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

  frame.groups = {Tessmo(1.01f * kSize / kPieces)};
  frame.groups[0].deformation = bend;
  Add(Square(kSize, 5, kWhite));
  EXPECT_EQ(CountDifferent(Render(), expected), 0);
}
