#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "tests/plugins/edgrel/shader_host.h"

using namespace plugin_protocol;
using namespace test_support;
using namespace scene_writer;

namespace {

constexpr float kWidth = EdgrelSettings().edgeWidth;

// From -1 to 1 on each axis. The first facet is the front, at z = -1.
ShadedMesh Cube() {
  ShadedMesh cube;
  cube.AddFlat({{-1, -1, -1}, {-1, 1, -1}, {1, 1, -1}, {1, -1, -1}});
  cube.AddFlat({{-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}});
  cube.AddFlat({{-1, -1, -1}, {-1, -1, 1}, {-1, 1, 1}, {-1, 1, -1}});
  cube.AddFlat({{1, -1, -1}, {1, 1, -1}, {1, 1, 1}, {1, -1, 1}});
  cube.AddFlat({{-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1}});
  cube.AddFlat({{-1, 1, -1}, {-1, 1, 1}, {1, 1, 1}, {1, 1, -1}});
  return cube;
}

// The facets keep their first corners, and so what lies on them keeps its number; the other halves follow.
ShadedMesh InTriangles(ShadedMesh mesh) {
  for (size_t i = 0, count = mesh.facets.size(); i < count; ++i) {
    const std::vector<uint32_t> quad = mesh.facets[i];
    mesh.facets[i] = {quad[0], quad[1], quad[2]};
    mesh.facets.push_back({quad[0], quad[2], quad[3]});
  }
  return mesh;
}

ShadedMesh Ball() {
  constexpr uint32_t kRows = 8, kColumns = 12;
  ShadedMesh ball;
  for (uint32_t row = 0; row <= kRows; ++row) {
    for (uint32_t column = 0; column < kColumns; ++column) {
      const double height = std::numbers::pi * row / kRows, turn = 2 * std::numbers::pi * column / kColumns;
      const Vector at{std::sin(height) * std::cos(turn), std::sin(height) * std::sin(turn), std::cos(height)};
      ball.vertices.push_back(at);
      ball.normals.push_back(at);
      if (row == 0) continue;
      const uint32_t next = (column + 1) % kColumns, below = row * kColumns, above = below - kColumns;
      ball.facets.push_back({above + column, above + next, below + next, below + column});
    }
  }
  return ball;
}

void ExpectNear(const Vector& a, const Vector& b, double tolerance = 1e-5) {
  EXPECT_LT(Length(a - b), tolerance)
      << a.x << ' ' << a.y << ' ' << a.z << ", not " << b.x << ' ' << b.y << ' ' << b.z;
}

float ShareAt(double distance, double width = kWidth) { return float(std::max(0.0, 1 - distance / width)); }

}  // namespace

TEST(Edgrel, ColorsAFacetTowardsItsHardEdges) {
  for (const bool hasTriangles : {false, true}) {
    ShaderHost host(hasTriangles ? InTriangles(Cube()) : Cube());
    ASSERT_EQ(host.Initialize(EdgrelSettings().Store()), 0);
    for (double x = -1; x <= 1; x += 0.125) {
      for (double y = -1; y <= 1; y += 0.125) {
        const uint32_t facet = hasTriangles && x > y ? 6 : 0;
        const auto result = host.Shade(facet, {x, y, -1});
        const float share = ShareAt(1 - std::max(std::abs(x), std::abs(y)));
        EXPECT_NEAR(result.amount, share, 1e-6) << x << ", " << y;
        EXPECT_EQ(result.color[1], share > 0 ? 128 / 255.0f : 0);
      }
    }
    const int queries = host.queries;
    host.Shade(1, {0.9, 0, 1});
    EXPECT_EQ(host.queries, queries) << "the mesh is read once";
  }
}

// In any frame of the shader, and from both sides.
TEST(Edgrel, BendsNormalsAsIfEdgesWereRound) {
  ShaderHost host(Cube());
  host.frame = TurnedAboutX(0.7) * TurnedAboutY(0.4);
  host.Initialize(EdgrelSettings().Store());
  const double half = std::sqrt(0.5);
  ExpectNear(host.Shade(0, {1, 0, -1}).normal, {half, 0, -half});
  ExpectNear(host.Shade(3, {1, 0, -1}).normal, {half, 0, -half});
  ExpectNear(host.Shade(3, {1, 0, -1}, true).normal, {-half, 0, half});
  ExpectNear(host.Shade(0, {0, 0, -1}).normal, {0, 0, -1});
  const double share = 0.6;  // of the edge's normal
  ExpectNear(host.Shade(0, {0, -0.8, -1}).normal, Unit({0, -share * half, -share * half - (1 - share)}));
  host.Initialize(EdgrelSettings{.strength = 0.5f}.Store());
  ExpectNear(host.Shade(0, {1, 0, -1}).normal, Unit({half / 2, 0, -half / 2 - 0.5}));
}

// What the eye sees of a normal changes by no more than the limit's factor, here 1.5 - 0.25.
TEST(Edgrel, BendsNormalsNoFurtherThanItsLimit) {
  ShaderHost host(Cube());
  host.Initialize(EdgrelSettings{.limit = -0.25f}.Store());
  const Vector bent = host.Shade(0, {1, 0, -1}).normal;
  EXPECT_NEAR(-bent.z, 1 / 1.25, 2e-3);
  EXPECT_NEAR(Length(bent), 1, 1e-5);
  EXPECT_GT(bent.x, 0);
}

TEST(Edgrel, RoundsCornersInAllDirections) {
  ShaderHost host(Cube());
  host.Initialize(EdgrelSettings{.edgeWidth = 0, .cornerWidth = 0, .cornerRadius = 0.5f}.Store());
  const auto corner = host.Shade(0, {1, -1, -1});
  EXPECT_EQ(corner.amount, 1);
  ExpectNear(corner.normal, Unit({1, -1, -1}));
  EXPECT_NEAR(host.Shade(0, {0.7, -0.6, -1}).amount, ShareAt(0.5, 0.5), 1e-6);
  EXPECT_NEAR(host.Shade(0, {0.7, -1, -1}).amount, ShareAt(0.3, 0.5), 1e-6);

  // Edges are as wide as at corners there, and pass into their own width.
  host.Initialize(EdgrelSettings{.edgeWidth = 0.2f, .cornerWidth = 0.8f, .cornerBlendRadius = 0.5f}.Store());
  EXPECT_NEAR(host.Shade(0, {0.9, 0, -1}).amount, ShareAt(0.1, 0.2), 1e-5);
  const double near = 1 - std::hypot(0.1, 0.1) / 0.5, share = (3 - 2 * near) * near * near;
  EXPECT_NEAR(host.Shade(0, {0.9, -0.9, -1}).amount, ShareAt(0.1, 0.2 + 0.6 * share), 1e-5);
}

TEST(Edgrel, LeavesASmoothBallAlone) {
  ShaderHost host(Ball());
  host.Initialize(EdgrelSettings{.edgeWidth = 10}.Store());
  for (uint32_t i = 0; i < host.mesh.facets.size(); ++i) {
    const auto& corners = host.mesh.facets[i];
    const auto result =
        host.Shade(i, 0.5 * (host.mesh.vertices[corners[0]] + host.mesh.vertices[corners[2]]));
    EXPECT_EQ(result.amount, 0);
    ExpectNear(result.normal, host.mesh.normals[corners[0]], 1e-9);
  }
}

// Meshes as others build them: open ones, edges of three facets, and quadrangles with two corners in one
// place.
TEST(Edgrel, FindsHardEdgesOfAnyMesh) {
  ShadedMesh mesh;  // three wings on the z axis
  for (const double turn : {0.0, 1.0, 2.5}) {
    const Vector out = {std::cos(turn), std::sin(turn), 0};
    mesh.AddFlat({{0, 0, 0}, {0, 0, 3}, out + Vector{0, 0, 3}, out});
  }
  mesh.facets.push_back({0, 1});  // a line
  mesh.facets.push_back({0});
  mesh.AddFlat({{9, 0, 0}, {9, 1, 0}, {8, 1, 0}, {9, 0, 0}});  // two that meet in one point
  mesh.AddFlat({{9, 0, 0}, {9, 0, 1}, {9, -1, 1}, {9, 0, 0}});
  ShaderHost host(mesh);
  host.Initialize(EdgrelSettings().Store());
  for (uint32_t wing = 0; wing < 3; ++wing) {
    const Vector out = mesh.vertices[mesh.facets[wing][3]];
    EXPECT_NEAR(host.Shade(wing, 0.2 * out + Vector{0, 0, 1}).amount, ShareAt(0.2), 1e-6) << wing;
    EXPECT_EQ(host.Shade(wing, 0.9 * out + Vector{0, 0, 1}).amount, 0) << "a border is no hard edge";
  }
  EXPECT_EQ(host.Shade(3, {0, 0, 1}).amount, 0);
  EXPECT_EQ(host.Shade(4, {0, 0, 0}).amount, 0);
  EXPECT_NEAR(host.Shade(5, {8.9, 0.1, 0}).amount, ShareAt(std::hypot(0.1, 0.1)), 1e-5);
}

// Points that are a little apart in one place, whatever lies between them in any order.
TEST(Edgrel, JoinsPointsWithinItsTolerance) {
  ShadedMesh cube = Cube();
  for (size_t i = 0; i < cube.vertices.size(); ++i) {
    const double apart = 4e-6 * double(i % 3);
    cube.vertices[i] = cube.vertices[i] + Vector{apart, -apart, apart};
  }
  ShaderHost host(cube);
  host.Initialize(EdgrelSettings().Store());
  for (const Vector& at : {Vector{0.9, 0, -1}, {-0.9, 0, -1}, {0, 0.9, -1}, {0, -0.9, -1}}) {
    EXPECT_NEAR(host.Shade(0, at).amount, ShareAt(0.1), 1e-4);
  }
}

TEST(Edgrel, WeakensBevelsByTheColorOfTheSurface) {
  ShaderHost host(Cube());
  host.surface.color = {0.5f, 0.25f, 0.125f};
  constexpr float kGrey = 0.3f * 0.5f + 0.59f * 0.25f + 0.11f * 0.125f;
  const float weights[] = {1, kGrey, 1 - kGrey, 0.5f, 0.5f, 0.25f, 0.75f, 0.125f, 0.875f, 1};
  for (int32_t source = 0; source < 10; ++source) {
    host.Initialize(EdgrelSettings{.weightSource = source, .exponent = 2}.Store());
    EXPECT_NEAR(host.Shade(0, {0.75, 0, -1}).amount, weights[source] * 0.25f, 1e-6) << source;
  }
}

TEST(Edgrel, TellsWhatItNeeds) {
  for (const auto& [parameters, needs] :
       {std::pair{EdgrelSettings().Store(), kShaderKeepsChannel | kShaderBumps},
        {EdgrelSettings{.bendsNormals = 0}.Store(), 0u | kShaderKeepsChannel},
        {EdgrelSettings().Store() + ' ', 0u | kShaderKeepsChannel}}) {
    ShaderInformationRecord record = {uint32_t(parameters.size()), parameters.data(), 0x100, 0x4, 0};
    EXPECT_EQ(ZqShaderInformation(&record), 0);
    EXPECT_EQ(record.needFlags, needs | 0x4);
    EXPECT_EQ(record.outputFlags, 0x120u);
  }
}

TEST(Edgrel, WorksInTheRendererOnly) {
  for (const auto& [creator, version, isOlder] :
       {std::tuple{Code("UNKN"), 3u, false}, {kEngineCreator, 2u, true}}) {
    ShaderHost host(Cube(), creator, version);
    host.Initialize(EdgrelSettings().Store());
    const auto result = host.Shade(0, {1, 0, -1});
    EXPECT_EQ(result.amount, 0);
    ExpectNear(result.normal, {0, 0, -1});
    EXPECT_EQ(host.surface.addedColor.z, isOlder ? 1 : 0);
    EXPECT_EQ(host.queries, 0);
  }
}

TEST(Edgrel, ForgetsMeshesWithEachUse) {
  ShaderHost host(Cube());
  host.Initialize(EdgrelSettings().Store());
  EXPECT_EQ(host.Shade(0, {1, 0, -1}).amount, 1);
  for (Vector& vertex : host.mesh.vertices) vertex.x *= 2;  // the next frame
  host.Initialize(EdgrelSettings().Store());
  EXPECT_EQ(host.Shade(0, {1, 0, -1}).amount, 0);
  EXPECT_EQ(host.Shade(0, {2, 0, -1}).amount, 1);
}

// What was allocated before goes back to where it came from.
TEST(Edgrel, TakesMemoryFromTheHostOfItsLastUse) {
  static int blocks;
  blocks = 0;
  ShaderHost host(Cube());
  host.Initialize(EdgrelSettings().Store());
  host.Shade(0, {1, 0, -1});

  const std::string parameters = EdgrelSettings().Store();
  ShaderInitializeRecord other = {};
  other.allocate = [](uint32_t size) {
    ++blocks;
    return std::malloc(size);
  };
  other.release = [](void* block) {
    --blocks;
    std::free(block);
  };
  other.parameterSize = uint32_t(parameters.size());
  other.parameters = parameters.data();
  EXPECT_EQ(ZqShaderInitialize(&other), 0);
  EXPECT_EQ(host.blocks, 1);
  EXPECT_EQ(host.Shade(0, {1, 0, -1}).amount, 1);
  EXPECT_EQ(host.blocks, 1);
  EXPECT_GT(blocks, 1);

  ShaderFinishRecord finish{other.instance, other.allocate, other.release};
  ZqShaderFinish(&finish);
  EXPECT_EQ(blocks, 0);
}

// ---- What goes wrong ----

TEST(Edgrel, TakesNoForeignParameters) {
  ShaderHost host(Cube());
  const std::string parameters = EdgrelSettings().Store();
  std::string newer = parameters, foreign = parameters;
  newer[7] = 2;
  foreign[0] = 'F';
  std::vector<std::string> refused = {newer, foreign, parameters + '\0'};
  for (size_t size = 0; size < parameters.size(); ++size) {
    refused.emplace_back(parameters, 0, size).shrink_to_fit();  // so that sanitizers see its end
  }
  for (const std::string& block : refused) {
    EXPECT_EQ(host.Initialize(block), 0);
    EXPECT_EQ(host.instance, nullptr);
  }
}

TEST(Edgrel, SurvivesNumbersThatAreNone) {
  using Limits = std::numeric_limits<float>;
  ShaderHost host(Cube());
  const std::string usual = EdgrelSettings{.cornerRadius = 0.3f, .cornerBlendRadius = 0.4f}.Store();
  for (const size_t field : {24, 32, 36, 40, 44, 48, 52}) {
    for (const float value : {Limits::quiet_NaN(), Limits::infinity(), -Limits::infinity(), Limits::max(),
                              -1.0f, 0.0f, Limits::denorm_min()}) {
      ByteWriter stored;
      stored.Add(value);
      host.Initialize(std::string(usual).replace(field, 4, stored.Content()));
      for (double x = 0; x <= 1; x += 0.25) host.Shade(0, {x, 0.9, -1});
      host.Shade(0, {double(Limits::quiet_NaN()), 0, -1});
    }
  }
}

TEST(Edgrel, SurvivesMeshesThatAreNone) {
  constexpr double kNone = std::numeric_limits<double>::quiet_NaN(), kEndless = HUGE_VAL;
  ShadedMesh mesh = Ball();
  for (size_t i = 0; i < mesh.vertices.size(); ++i) {
    if (i % 3 == 0) mesh.vertices[i].x = i % 2 ? kNone : kEndless;
    if (i % 5 == 0) mesh.normals[i].y = i % 2 ? kEndless : kNone;
  }
  ShaderHost host(mesh);
  host.Initialize(EdgrelSettings().Store());
  for (uint32_t i = 0; i < mesh.facets.size(); ++i) host.Shade(i, {});
}

// It then writes nothing at all, and begins anew with the next use.
TEST(Edgrel, IsOffWhenItCannotReadTheMesh) {
  const auto expectOff = [](ShaderHost& host) {
    for (int i = 0; i < 2; ++i) {
      const auto result = host.Shade(0, {1, 0, -1});
      EXPECT_EQ(result.amount, 0);
      ExpectNear(result.normal, {0, 0, -1});
    }
    EXPECT_EQ(host.surface.addedColor.z, 0);
    host.refusedQuery = -1;
    host.parts = kHasNormals;
    host.mesh = Cube();
    host.Initialize(EdgrelSettings().Store());
    EXPECT_EQ(host.Shade(0, {1, 0, -1}).amount, 1);
  };
  ShaderHost host(Cube());
  host.Initialize(EdgrelSettings().Store());
  host.Shade(0, {1, 0, -1});
  const int queries = host.queries;
  EXPECT_EQ(queries, 3 + 6 + 24);

  for (int i = 0; i < queries; ++i) {
    SCOPED_TRACE(i);
    host.Initialize(EdgrelSettings().Store());
    host.refusedQuery = host.queries + i;
    expectOff(host);
  }
  for (const std::vector<uint32_t>& corners : {std::vector<uint32_t>{0, 1, 2, 3, 4}, {0, 1, 99}}) {
    host.Initialize(EdgrelSettings().Store());
    host.mesh.facets[3] = corners;
    expectOff(host);
  }
  host.Initialize(EdgrelSettings().Store());
  host.parts = 0;
  expectOff(host);
}

// Where it can do without the memory it may go on, but never with part of the edges.
TEST(Edgrel, IsOffWhenMemoryRunsOut) {
  ShaderHost host(Cube());
  host.refusedAllocation = 0;
  EXPECT_EQ(host.Initialize(EdgrelSettings().Store()), 1);
  EXPECT_EQ(host.instance, nullptr);

  host.Initialize(EdgrelSettings().Store());
  host.Shade(0, {1, 0, -1});
  const int allocations = host.allocations - 2;  // for the edges
  int refused = 0;
  for (int i = 0; i < allocations; ++i) {
    host.Initialize(EdgrelSettings().Store());
    host.refusedAllocation = host.allocations + i;
    const float amount = host.Shade(0, {1, 0, -1}).amount;
    refused += amount == 0;
    for (uint32_t facet = 0; facet < 6; ++facet) {
      const Vector middle = host.mesh.normals[facet * 4], corner = host.mesh.vertices[facet * 4];
      EXPECT_EQ(host.Shade(facet, 0.5 * (corner + host.mesh.vertices[facet * 4 + 1])).amount, amount) << i;
      EXPECT_EQ(host.Shade(facet, middle).amount, 0) << i;
    }
  }
  EXPECT_GT(refused, 10);
}
