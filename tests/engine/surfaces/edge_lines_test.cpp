#include "engine/surfaces/edge_lines.h"

#include <cmath>
#include <ctime>
#include <functional>
#include <random>
#include <string>

#include "engine/runtime/vector_math.h"
#include "tests/engine/surfaces/facets_for_tests.h"

namespace engine {
namespace {

class EdgeLines : public GroupSurfacesTest {
 protected:
  // Lines of each kind have a colour and a width of their own.
  void BeginOutlined(uint32_t outline, bool rayTracing = false) {
    Begin(rayTracing);
    group.flags |= kGroupEdgeLines;
    group.outline = {outline, {{{1}, 1}, {{2}, 2}, {{3}, 3}}};
  }

  void AddMesh(const std::vector<Point>& points, const std::vector<std::vector<int>>& facets,
               uint32_t flags = 0) {
    std::vector<VertexRec*> vertices;
    for (const Point& point : points) vertices.push_back(AddVertex(point));
    for (const std::vector<int>& facet : facets) {
      std::vector<VertexRec*> corners;
      for (const int corner : facet) corners.push_back(vertices[size_t(corner)]);
      Add(corners, flags);
    }
  }

  std::vector<FacetRec> Lines() {
    RunPasses();
    ClcsBuildEdgeList(&group);
    std::vector<FacetRec> lines;
    ForEachRecord<FacetRec>(group.facets, [&](const FacetRec& facet) {
      if (facet.flags & kFacetPlain) lines.push_back(CopyOfFacet(facet));
      return true;
    });
    EXPECT_EQ(frame.counters.lines, lines.size());
    return lines;
  }

  std::pair<uint32_t, uint32_t> Ends(const FacetRec& line) {
    return std::minmax({ClcsVertexIndex(&group, line.vertex[0]), ClcsVertexIndex(&group, line.vertex[1])});
  }

  // Such as "01e 12b 02s": the vertices of each line, the lower one first, and its kind.
  std::string Text(const std::vector<FacetRec>& lines) {
    std::string text;
    for (const FacetRec& line : lines) {
      const auto [low, high] = Ends(line);
      const int kind = line.color.alpha;
      EXPECT_EQ(line.line.width[0], float(kind));
      EXPECT_EQ(line.line.width[1], float(kind));
      EXPECT_EQ((line.flags & kFacetOneSided) != 0, kind == 3);
      text += (text.empty() ? "" : " ") + std::to_string(low) + std::to_string(high) + " ebs"[kind];
    }
    return text;
  }
};

constexpr uint32_t kAll = OutlineRec::kAllEdges, kBorders = OutlineRec::kBorders;
constexpr uint32_t kSilhouette = OutlineRec::kSilhouette;
const std::vector<std::vector<int>> kCubeFacets = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                                   {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};

std::vector<Point> Cube(const Matrix4d& place) {
  std::vector<Point> corners;
  for (int i = 0; i < 8; ++i) {
    Point corner{i & 1 ? 1. : -1, i & 2 ? 1. : -1, i & 4 ? 1. : -1};
    TransformPoint4d(corner.x, corner.y, corner.z, place);
    corners.push_back(corner);
  }
  return corners;
}

Matrix4d Ahead(double x, double y, double z) {
  Matrix4d matrix;
  return MatrixTranslate4d(matrix, x, y, z);
}

TEST_F(EdgeLines, FollowTheFacetsThatShareAnEdge) {
  const std::vector<Point> flat = {{0, 0, 5}, {1, 0, 5}, {0, 1, 5}, {1, 1, 5}, {2, 2, 6}};
  const std::vector<Point> folded = {{0, 0, 5}, {1, 0, 5}, {0, 1, 5}, {-1, -1, 6}};
  const std::vector<std::vector<int>> one = {{0, 1, 2}}, two = {{0, 1, 2}, {1, 3, 2}},
                                      three = {{0, 1, 2}, {1, 3, 2}, {2, 1, 4}}, quad = {{0, 1, 3, 2}},
                                      seam = {{0, 1, 2, 2}};
  struct Case {
    const char* name;
    const std::vector<Point>& points;
    const std::vector<std::vector<int>>& facets;
    uint32_t outline, facetFlags;
    const char* lines;
  };
  const Case cases[] = {
      {"triangle", flat, one, kBorders, 0, "01b 02b 12b"},
      {"triangle's silhouette", flat, one, kSilhouette, 0, ""},
      {"quadrangle", flat, quad, kAll, 0, "01e 02e 13e 23e"},
      {"corner given twice", flat, seam, kBorders, 0, "01b 02b 12b"},
      {"neighbours", flat, two, kBorders, 0, "01b 02b 13b 23b"},
      {"neighbours that both face the eye", flat, two, kSilhouette, 0, ""},
      {"neighbours with all edges", flat, two, kAll | kBorders, 0, "01b 02b 12e 13b 23b"},
      {"one turns away", folded, two, kSilhouette, 0, "12s"},
      {"one turns away, all edges", folded, two, kAll | kSilhouette, 0, "01e 02e 12s 13e 23e"},
      {"three at an edge", flat, three, kBorders | kSilhouette, 0, "01b 02b 12b 13b 14b 23b 24b"},
      {"parts of a polygon", flat, two, kAll, 1u << kFacetElementShift, ""},
      {"borders of a polygon", flat, two, kAll | kBorders, 1u << kFacetElementShift, "01b 02b 13b 23b"},
  };
  for (const Case& c : cases) {
    for (const bool rayTracing : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << ", ray tracing: " << rayTracing);
      BeginOutlined(c.outline, rayTracing);
      AddMesh(c.points, c.facets, c.facetFlags);
      EXPECT_EQ(Text(Lines()), c.lines);
    }
  }
}

TEST_F(EdgeLines, ACubeHasAsManyAsItsViewShows) {
  struct Case {
    Matrix4d place;
    uint32_t outline;
    size_t count;
  };
  const Case cases[] = {
      {Ahead(0, 0, 5), kBorders, 0}, {Ahead(0, 0, 5), kAll, 12},       {Ahead(0, 0, 5), kSilhouette, 4},
      {Ahead(2, 0, 5), kAll, 12},    {Ahead(2, 0, 5), kSilhouette, 6}, {Ahead(3, 3, 6), kSilhouette, 6},
  };
  for (const Case& c : cases) {
    for (const SeenSides sides : {SeenSides::both, SeenSides::facing, SeenSides::averted}) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << " sides " << int32_t(sides));
      BeginOutlined(c.outline);
      group.seenSides = sides;
      AddMesh(Cube(c.place), kCubeFacets);
      EXPECT_EQ(Lines().size(), c.count);
      ForEachRecord<FacetRec>(group.facets, [](const FacetRec& facet) {
        EXPECT_FALSE(facet.flags & kFacetRemoved);
        return true;
      });
    }
  }
}

using Draw = std::function<double()>;  // from -1 to 1

Matrix4d AnyPlace(const Draw& draw) {
  Matrix3f turn;
  for (auto& row : turn.m) {
    for (float& value : row) value = float(draw());
  }
  Orthonormalize3f(turn);
  Matrix4d place;
  for (int i = 0; i < 9; ++i) place[i / 3][i % 3] = turn[i / 3][i % 3];
  return MatrixTranslate4d(place, draw(), draw(), 8);
}

// The silhouette of a convex body has the whole body on one side, however its parts are numbered.
TEST_F(EdgeLines, SilhouettesLieBesideTheBody) {
  std::mt19937 random(1);
  const Draw draw = [&] { return std::uniform_real_distribution<double>(-1, 1)(random); };
  for (int i = 0; i < 400; ++i) {
    SCOPED_TRACE(i);
    BeginOutlined(kSilhouette, i % 2);
    if (i == 200) {
      UseOrthographicCamera();
      SetScale(frame.camera.projection, 10);
    }
    const bool isAligned = i % 20 < 4;  // two facets are seen from their edge
    const std::vector<Point> cube = Cube(isAligned ? Ahead(1, 1, 8) : AnyPlace(draw));

    std::vector<int> numbers = {0, 1, 2, 3, 4, 5, 6, 7};
    std::ranges::shuffle(numbers, random);
    std::vector<Point> points(8);
    for (size_t k = 0; k < 8; ++k) points[size_t(numbers[k])] = cube[k];
    std::vector<std::vector<int>> facets = kCubeFacets;
    std::ranges::shuffle(facets, random);
    for (std::vector<int>& facet : facets) {
      for (int& corner : facet) corner = numbers[size_t(corner)];
      if (i % 3 == 0) std::ranges::reverse(facet);  // inside out
    }
    AddMesh(points, facets);

    const std::vector<FacetRec> lines = Lines();
    Point sum;
    for (const FacetRec& line : lines) {
      Point way;
      const Point& start = line.vertex[0]->position;
      PointSubtract(way, line.vertex[1]->position, start);
      sum = {sum.x + way.x, sum.y + way.y, 0};
      for (uint32_t k = 0; k < 8; ++k) {
        const Point& corner = ClcsVertexAt(&group, k)->position;
        EXPECT_LE(way.y * (corner.x - start.x) - way.x * (corner.y - start.y), 1e-9);
      }
    }
    EXPECT_GE(lines.size(), 4u);
    EXPECT_NEAR(isAligned ? 0 : std::hypot(sum.x, sum.y), 0, 1e-9) << "the silhouette is not closed";
  }
}

TEST_F(EdgeLines, EndWhereTheViewBegins) {
  BeginOutlined(kBorders);
  AddMesh({{-1, 1, -1}, {1, 1, -1}, {1, 1, 9}, {-1, 1, 9}}, {{0, 1, 2, 3}});
  EXPECT_EQ(Text(Lines()), "03b 12b 23b");  // the one behind the eye is gone
}

// Any number of edges may meet in a vertex. To look through them all for each facet takes thirty times as
// long.
TEST_F(EdgeLines, OfAFanTakeNoLongerWhenItsHubComesFirst) {
  constexpr int kRim = 100'000;
  const auto draw = [this](int hub, int firstOfRim) {
    std::vector<Point> points(kRim + 1);
    std::vector<std::vector<int>> facets;
    points[size_t(hub)] = {0, 0, 5};
    for (int i = 0; i < kRim; ++i) {
      const double angle = 2 * M_PI * i / kRim;
      points[size_t(firstOfRim + i)] = {std::cos(angle), std::sin(angle), 5};
      facets.push_back({hub, firstOfRim + i, firstOfRim + (i + 1) % kRim});
    }
    BeginOutlined(kAll);
    AddMesh(points, facets);
    const std::clock_t start = std::clock();
    const std::vector<FacetRec> lines = Lines();
    const std::clock_t end = std::clock();
    EXPECT_EQ(lines.size(), 2 * kRim);
    uint32_t spoke = 0;  // in the order of the facets
    for (const FacetRec& line : lines) {
      const auto [low, high] = Ends(line);
      if (hub == 0 && low == 0) {
        EXPECT_EQ(high, ++spoke);
      }
    }
    return end - start;
  };
  const std::clock_t hubLast = draw(kRim, 0);
  EXPECT_LT(draw(0, 1), 5 * hubLast);
}

TEST_F(EdgeLines, GiveBackTheirMemory) {
  BeginOutlined(kAll);
  AddMesh(Cube(Ahead(0, 0, 5)), kCubeFacets);
  RunPasses();
  const uint64_t left = HeapFreeBudget();
  ASSERT_TRUE(HeapReserve(int64_t(left)));
  const uint64_t blocks = HeapGetStats().blockCount;
  ClcsBuildEdgeList(&group);
  EXPECT_EQ(errors.kind, kOutOfMemory);
  EXPECT_EQ(errors.number, 7);
  EXPECT_EQ(group.facets.count, 6u);
  EXPECT_EQ(HeapGetStats().blockCount, blocks);
}

}  // namespace
}  // namespace engine
