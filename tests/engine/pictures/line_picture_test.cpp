// Points and lines in whole pictures: they show wherever they lie, on surfaces too, and whatever comes first.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

namespace {

constexpr int kSide = 120;
constexpr double kScale = 100;
constexpr Color kLine{255, 255, 255}, kWall{90, 0, 0};
constexpr uint32_t kWorldWidths = kPlainGroup | 1 << 24;  // of points and lines

struct Part {
  Mesh mesh;
  std::optional<Outline> outline = std::nullopt;
  std::optional<Surface> surface = std::nullopt;
  uint32_t info = kPlainGroup;
};

class LinePictures : public PictureOf {
 protected:
  LinePictures() {
    frame.settings.width = frame.settings.height = kSide;
    frame.settings.format = k24Bits | kNoAntialiasing;
    frame.settings.quality = kSmooth | kTransparency | kEdgeLines;
    frame.camera.projection.scale = frame.camera.motionProjection.scale = kScale;
    frame.lights = {{.intensity = 0}};
    frame.ambient = {255, 255, 255};
  }

  Picture Render(const std::vector<Part>& parts, std::optional<Box> box = std::nullopt) {
    geometry = GeometryFile();
    frame.groups.clear();
    for (const Part& part : parts) {
      Add(part.mesh, part.surface);
      Group& group = frame.groups.back();
      group.box = box.value_or(group.box);
      group.info = part.info;
      group.outline = part.outline;
    }
    return PictureOf::Render();
  }
};

int CountLinePixels(const Picture& picture) {
  return int(std::count_if(picture.pixels.begin(), picture.pixels.end(),
                           [](const engine::ColorARGB& pixel) { return pixel.green > 128; }));
}

// ---- Culling ----

// A group that is never out of view, for its box is huge, shows the same.
TEST_F(LinePictures, ShowEveryStrokeThatReachesThePicture) {
  constexpr double kBorder = 0.6 * 5;  // at the distance of the strokes
  struct Case {
    const char* name;
    std::vector<Vector> ends;
    int fewestPixels;
  };
  const Case cases[] = {
      {"point", {{0.3, 0.2, 5}}, 16},
      {"horizontal", {{-1, 0.2, 5}, {1, 0.2, 5}}, 160},
      {"vertical", {{0.2, -1, 5}, {0.2, 1, 5}}, 160},
      {"slanted", {{-1, -1, 5}, {1, 1, 5}}, 160},
      {"away from the eye", {{0.5, 0.5, 4}, {0.5, 0.5, 8}}, 16},
      {"point at the left", {{-kBorder - 0.05, 0, 5}}, 4},
      {"point in a corner", {{kBorder + 0.05, kBorder + 0.05, 5}}, 1},
      {"along the top", {{-1, -kBorder - 0.05, 5}, {1, -kBorder - 0.05, 5}}, 40},
      {"along the right", {{kBorder + 0.05, -1, 5}, {kBorder + 0.05, 1, 5}}, 40},
      {"through the eye's plane", {{0.2, 0.2, -3}, {0.2, 0.2, 5}}, 16},
  };
  frame.settings.lineWidth = 4;
  for (const Case& c : cases) {
    Mesh mesh;
    mesh.vertices = c.ends;
    mesh.facets = {{.color = kLine, .corners = {1, c.ends.size() > 1 ? 2u : 0}}};
    const Picture picture = Render({{mesh}});
    EXPECT_GE(CountLinePixels(picture), c.fewestPixels) << c.name;
    EXPECT_EQ(picture.pixels, Render({{mesh}}, Box{{-99, -99, -99}, {99, 99, 99}}).pixels) << c.name;
  }
}

// ---- Width ----

TEST_F(LinePictures, TaperLinesOfTheWorldWithTheirDistance) {
  constexpr float kWidth = 0.4f;
  const Vector start{-1, -0.1, 2}, end{4, 0.1, 8};
  Mesh line;
  line.vertices = {start, end};
  line.facets = {{kLine, {1, 2}}};
  const Picture picture =
      Render({{.mesh = line, .surface = Surface{.lineWidth = kWidth}, .info = kWorldWidths}});
  for (double t = 0; t <= 1; t += 0.05) {
    const Vector at = start + t * (end - start);
    const int column = int(std::lround(at.x / at.z * kScale)) + kSide / 2;
    int rows = 0;
    for (int row = 0; row < kSide; ++row) rows += picture.At(column, row).green == 255;
    EXPECT_NEAR(rows, kWidth / at.z * kScale, 1.5) << t;
  }
}

// ---- Lines on surfaces ----

// The middle half of the line's width must be there along all of the edge.
void ExpectWholeEdge(const Picture& picture, const Vector& from, const Vector& to, double width) {
  const auto project = [](const Vector& p) { return Vector{p.x / p.z * kScale, p.y / p.z * kScale}; };
  constexpr int kSteps = 400;
  for (int i = 0; i <= kSteps; ++i) {
    const Vector at = from + double(i) / kSteps * (to - from);
    if (at.z < 0.15) continue;
    const Vector here = project(at), ahead = project(at + 1e-4 * (to - from));
    if (Length(ahead - here) < 1e-9) continue;
    const Vector along = Unit(ahead - here);
    for (const double offset : {-width / 4, 0.0, width / 4}) {
      const int column = int(std::lround(here.x - offset * along.y)) + kSide / 2;
      const int row = int(std::lround(here.y + offset * along.x)) + kSide / 2;
      if (column < 0 || row < 0 || column >= kSide || row >= kSide) continue;
      ASSERT_EQ(picture.At(column, row).green, 255) << column << ' ' << row;
    }
  }
}

TEST_F(LinePictures, ShowAllEdgesOfARoom) {
  constexpr float kWidth = 6;
  struct View {
    Vector eye, target;
    bool isOpen;  // the wall in front is missing
  };
  const View views[] = {{{0, 0, 0}, {0, 0, 1}, false},        {{0, 0, 0}, {1, 0, 1}, false},
                        {{0, 0, 0}, {1, 0.8, 1}, false},      {{-0.7, 0.4, -1}, {1, 0, 1}, false},
                        {{0, 0, -4}, {0, 0, 1}, true},        {{0.4, 0.3, -4}, {0, 0, 1}, true},
                        {{-0.5, 0.4, -5}, {0.5, 0, 1}, true}, {{0, 0, 0}, {0, 1, 0.1}, false}};
  for (const View& view : views) {
    SCOPED_TRACE(testing::Message() << "view " << &view - views);
    Mesh room = shapes::Block({3, 2, 4}, kWall);
    if (view.isOpen) {
      std::erase_if(room.facets, [&](const Mesh::Facet& facet) {
        return std::ranges::all_of(facet.corners, [&](uint32_t c) { return room.vertices[c - 1].z < 0; });
      });
      ASSERT_EQ(room.facets.size(), 5u);
    }
    const Placement toEye = Inverse(Facing(view.eye, view.target));
    for (Vector& vertex : room.vertices) vertex = toEye.Apply(vertex);
    const Picture picture = Render({{room, Outline{.edges = Outline::Line{kLine, kWidth}}}});
    for (const Mesh::Facet& facet : room.facets) {
      for (int i = 0; i < 4; ++i) {
        ExpectWholeEdge(picture, room.vertices[facet.corners[size_t(i)] - 1],
                        room.vertices[facet.corners[size_t(i + 1) % 4] - 1], kWidth);
        if (HasFatalFailure()) return;
      }
    }
  }
}

// Vertices that were stored as floats lie a little beside their plane.
TEST_F(LinePictures, ShowTheEdgesOfASheetInSpiteOfRounding) {
  constexpr uint32_t kCells = 8;
  std::mt19937 random(1);
  std::uniform_real_distribution<double> noise(-2e-7, 2e-7);
  for (const double slope : {0.0, 0.5}) {
    int pixels[2];
    for (const bool isNoisy : {false, true}) {
      Mesh sheet;
      for (uint32_t row = 0; row <= kCells; ++row) {
        for (uint32_t column = 0; column <= kCells; ++column) {
          const double x = column / 8.0 - 0.5, y = row / 8.0 - 0.5;
          sheet.vertices.push_back({x, y, 1.25 + slope * (x + y) + (isNoisy ? noise(random) : 0)});
          const uint32_t here = row * (kCells + 1) + column + 1;
          if (row == kCells || column == kCells) continue;
          sheet.facets.push_back({kWall, {here, here + 1, here + kCells + 2, here + kCells + 1}});
        }
      }
      pixels[isNoisy] = CountLinePixels(Render({{sheet, Outline{.edges = Outline::Line{kLine, 3}}}}));
    }
    EXPECT_NEAR(pixels[1], pixels[0], pixels[0] / 200) << slope;
  }
}

// ---- Order ----

Mesh Square(double left, double top, double side, double z, double slope, const Color& color) {
  Mesh mesh;
  for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}})
    mesh.vertices.push_back({left + x * side, top + y * side, z + slope * x});
  mesh.facets = {{color, {1, 2, 3, 4}}};
  return mesh;
}

TEST_F(LinePictures, DoNotDependOnTheOrderOfTheGroups) {
  const Outline outline{.edges = Outline::Line{kLine, 4}};
  Mesh rail;  // on the wall behind
  rail.vertices = {{-2, 0.5, 6}, {2, 0.5, 6}, {1, 1, 6}};
  rail.facets = {{{0, 0, 255}, {1, 2}}, {{0, 255, 255}, {3}}};
  const std::vector<Part> parts = {
      {Square(-3, -3, 6, 6, 0, kWall)},
      {rail},
      {Square(-1, -1, 2, 4, 1, {0, 200, 0}), outline, Surface{.opacity = 128}},
      {Square(-0.5, -0.5, 1.5, 3, 0, {0, 0, 200}), outline, Surface{.opacity = 90}},
  };
  frame.settings.lineWidth = 4;
  std::vector<size_t> order = {0, 1, 2, 3};
  const Picture expected = Render(parts);
  EXPECT_GT(CountLinePixels(expected), 500);
  do {
    std::vector<Part> ordered;
    for (const size_t i : order) ordered.push_back(parts[i]);
    ASSERT_EQ(Render(ordered).pixels, expected.pixels) << testing::PrintToString(order);
  } while (std::ranges::next_permutation(order).found);
}

TEST_F(LinePictures, LightLinesTheSameFromBothEnds) {
  constexpr uint32_t kSolidLines = 1 << 15;
  frame.lights = {{}};
  frame.ambient = {};
  frame.settings.lineWidth = 4;
  const std::vector<Vector> normals[] = {
      {{0, 0, -1}, {0, 0, -1}}, {{0, 0, 1}, {0.8, 0, -0.6}}, {{0.6, 0, -0.8}, {-0.6, 0, 0.8}}, {{}, {}}};
  for (const uint32_t widths : {uint32_t(kPlainGroup), kWorldWidths}) {
    for (const std::vector<Vector>& ends : normals) {
      Mesh line;
      line.vertices = {{-1, 0.1, 4}, {1.2, 0.3, 6}};
      line.normals = ends;
      Picture pictures[2];
      for (const uint32_t first : {1u, 2u}) {
        line.facets = {{kLine, {first, 3 - first}}};
        const uint32_t info = widths | kVertexNormals | kSolidLines;
        const Surface wide{.lineWidth = widths == kWorldWidths ? 0.2f : 4};
        pictures[first - 1] = Render({{.mesh = line, .surface = wide, .info = info}});
      }
      EXPECT_EQ(pictures[0].pixels, pictures[1].pixels);
      EXPECT_GT(CountLinePixels(pictures[0]), 100);
    }
  }
}

}  // namespace
