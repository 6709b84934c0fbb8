#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <numbers>
#include <thread>

#include "tests/plugins/curvane/modeller.h"
#include "tests/support/pages.h"

using namespace plugin_protocol;
using test_support::Modeller;
using test_support::PluginMesh;

namespace {

using Vector = std::array<double, 3>;

constexpr const char* kSphereOfStatements = R"(
[param] name = r; default = 1;
[formula]
  turn = A1 * pi / 180;  rise = A2 * pi / 180;
  X = r * cos(turn) * cos(rise);
  Y = r * sin(turn) * cos(rise);
  Z = r * sin(rise);)";

const std::map<std::string, double> kSphereSteps{{"Longtitude(A1)/Steps", 36}, {"Lattitude(A2)/Steps", 18}};

std::map<std::string, double> Steps(double a1, double a2) {
  return {{"Longtitude(A1)/Steps", a1}, {"Lattitude(A2)/Steps", a2}};
}

Vector ToVector(const double (&from)[3]) { return {from[0], from[1], from[2]}; }
Vector operator-(const Vector& a, const Vector& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
Vector Cross(const Vector& a, const Vector& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
double Dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
double Length(const Vector& a) { return std::sqrt(Dot(a, a)); }

struct Body {
  double area = 0, volume = 0;
  size_t outwards = 0;  // facets that look away from the origin
};

Body Measure(const PluginMesh& mesh) {
  Body body;
  for (const AddFacetBlock& facet : mesh.facets) {
    const auto corner = [&](int i) { return ToVector(mesh.vertices.at(facet.vertices[i] - 1).position); };
    double volume = 0;
    for (int i = 2; i < facet.vertexCount; ++i) {
      const Vector across = Cross(corner(i - 1) - corner(0), corner(i) - corner(0));
      body.area += Length(across) / 2;
      volume += Dot(corner(0), across) / 6;
    }
    body.volume += volume;
    body.outwards += volume > 0;
  }
  return body;
}

void ExpectUnitSphere(const PluginMesh& mesh, size_t facets) {
  EXPECT_EQ(mesh.vertices.size(), 37 * 19);
  for (const AddVertexBlock& vertex : mesh.vertices) {
    EXPECT_NEAR(Length(ToVector(vertex.position)), 1, 1e-12);
    EXPECT_GT(Dot(ToVector(vertex.position), ToVector(vertex.normal)), 0.999);
  }
  const Body body = Measure(mesh);
  EXPECT_EQ(mesh.facets.size(), facets);
  EXPECT_EQ(body.outwards, facets);
  EXPECT_NEAR(body.volume, 4.1359, 5e-5);
  EXPECT_NEAR(body.area, 12.4868, 5e-5);
}

}  // namespace

TEST(CurvaneSurface, IsASphereAtFirst) {
  Modeller host({});
  ASSERT_EQ(host.Build(kSphereSteps), kDone);
  ExpectUnitSphere(host.built, 648);
  EXPECT_EQ(host.built.vertices.front().texture[0], -0.5);
  EXPECT_EQ(host.built.vertices.back().texture[1], 0.5);
}

TEST(CurvaneSurface, IsTheSameSphereFromStatements) {
  const PluginMesh expected = [] {
    Modeller host({});
    EXPECT_EQ(host.Build(kSphereSteps), kDone);
    return host.built;
  }();
  Modeller host({kSphereOfStatements});
  ASSERT_EQ(host.Build(kSphereSteps), kDone);
  ExpectUnitSphere(host.built, 648);
  for (size_t i = 0; i < expected.vertices.size(); ++i) {
    EXPECT_LT(Length(ToVector(host.built.vertices[i].position) - ToVector(expected.vertices[i].position)),
              1e-14);
  }
}

TEST(CurvaneSurface, TurnsInsideOutAndIntoTriangles) {
  Modeller host({kSphereOfStatements});
  std::string settings = host.Parameters();
  settings[19] = settings[23] = 1;  // inside out; triangles
  ASSERT_EQ(host.Call("FINI"), kDone);
  host.SetParameters(settings);
  ASSERT_EQ(host.Call("INIT"), kDone);
  host.FindServer();
  ASSERT_EQ(host.Build(kSphereSteps), kDone);
  for (AddVertexBlock& vertex : host.built.vertices) {
    for (double& part : vertex.normal) part = -part;
  }
  for (AddFacetBlock& facet : host.built.facets) std::reverse(facet.vertices, facet.vertices + 3);
  ExpectUnitSphere(host.built, 1296);
}

TEST(CurvaneSurface, GoesToTheHostRowByRow) {
  Modeller host({kSphereOfStatements});
  host.requests.clear();
  ASSERT_EQ(host.Build(Steps(2, 3)), kDone);
  std::string order;
  for (const uint32_t request : host.requests) {
    if (request == Code("ADDV")) order += 'v';
    if (request == Code("ADDF")) order += 'f';
  }
  EXPECT_EQ(order, "vvvvvvvvfffvvvvfff");
  const uint32_t expected[] = {5, 6, 2, 1};
  EXPECT_TRUE(std::ranges::equal(host.built.facets[0].vertices, expected));
}

TEST(CurvaneSurface, IsALineWhereAnAngleHasNoSteps) {
  Modeller host({"[formula] X = A1; Y = U; Z = A2 + V;"});
  for (const bool isAlongA1 : {true, false}) {
    std::map<std::string, double> channels = isAlongA1 ? Steps(4, 0) : Steps(0, 4);
    channels.insert({{"Scale", 2}, {"Longtitude(A1)/From", 0}, {"Longtitude(A1)/To", 8}});
    channels.insert({{"Lattitude(A2)/From", 0}, {"Lattitude(A2)/To", 8}});
    ASSERT_EQ(host.Build(channels), kDone);
    ASSERT_EQ(host.built.vertices.size(), 5);
    ASSERT_EQ(host.built.facets.size(), 4);
    for (int i = 0; i < 5; ++i) {
      const AddVertexBlock& vertex = host.built.vertices[i];
      const Vector place = isAlongA1 ? Vector{4.0 * i, i / 2.0, 0} : Vector{0, 0, 4.5 * i};
      EXPECT_EQ(ToVector(vertex.position), place);
      EXPECT_EQ(vertex.texture[isAlongA1 ? 0 : 1], i / 4.0 - 0.5);
      EXPECT_EQ(vertex.texture[isAlongA1 ? 1 : 0], -0.5);
      const Vector normal = isAlongA1 ? Vector{0, 0, 1} : Vector{0, -1, 0};
      EXPECT_EQ(ToVector(vertex.normal), normal);
    }
    for (uint32_t i = 0; i < 4; ++i) {
      EXPECT_EQ(host.built.facets[i].vertexCount, 2);
      EXPECT_EQ(host.built.facets[i].vertices[0], i + 1);
      EXPECT_EQ(host.built.facets[i].vertices[1], i + 2);
    }
  }
  ASSERT_EQ(host.Build(Steps(0, 0)), kDone);
  EXPECT_TRUE(host.built.vertices.empty());
}

TEST(CurvaneSurface, IsTheMeanOfItsFormulas) {
  const std::string first = "[general] name = First; [formula] X = A1; Y = A2; Z = 4;";
  const std::string second = "[general] name = Second; [formula] X = A1; Y = A2; Z = 8;";
  Modeller host({first, second});
  struct Case {
    double first, second, height, share;
  };
  for (const Case& c : {Case{1, 3, 7, 1}, {1, 0, 4, 1}, {0, 1, 8, 1}, {1, -1, 0, 0}}) {
    for (const auto& [a1, a2] : {std::pair{2, 2}, {2, 0}}) {
      std::map<std::string, double> channels = Steps(a1, a2);
      channels["First/Morph Weight"] = c.first;
      channels["Second/Morph Weight"] = c.second;
      ASSERT_EQ(host.Build(channels), kDone);
      EXPECT_EQ(ToVector(host.built.vertices.back().position)[2], c.height);
      EXPECT_EQ(host.built.vertices.back().position[0], 180 * c.share);
    }
  }
}

// Weights and parameters can depend on the place. The first formula fades into the second.
TEST(CurvaneSurface, ChangesItsParametersOnTheWay) {
  std::vector<plugins::CFormula> formulas = Modeller::Parse(
      {"[param] name = p; default = 1; [formula] X = U; Y = V; Z = p;", "[formula] X = U; Y = V; Z = 0;"});
  formulas[0].parameters[0].expression = formulas[0].parameterPool.Add("10 + U");
  formulas[0].weight.expression = formulas[0].parameterPool.Add("1 - V");
  formulas[1].weight.expression = formulas[1].parameterPool.Add("V");
  Modeller host({});
  host.SetFormulas(std::move(formulas));
  host.FindServer();

  ASSERT_EQ(host.Build(Steps(4, 4)), kDone);
  ASSERT_EQ(host.built.vertices.size(), 25);
  for (const AddVertexBlock& vertex : host.built.vertices) {
    const double u = vertex.texture[0] + 0.5, v = vertex.texture[1] + 0.5;
    EXPECT_DOUBLE_EQ(vertex.position[2], (10 + u) * (1 - v));
  }
}

TEST(CurvaneSurface, IsBuiltFromTheFormulaThatThePageShows) {
  Modeller host({test_support::ExamplesIn("plugins/README.md", "ini").at(0)});
  ASSERT_EQ(host.Build(Steps(4, 4)), kDone);
  EXPECT_EQ(host.built.vertices.size(), 25);
}

// The same pillar with flutes that wind around it, once with their depth in the formula and once as a
// parameter's.
TEST(CurvaneSurface, ShowsAParameterLikeWhatTheFormulaSays) {
  const std::string pillar = "X = r * cos(A1 * pi / 180); Y = r * sin(A1 * pi / 180); Z = A2;";
  const std::string flutes = "1 + 0.3 * sin((6 * A1 + A2) * pi / 180)";
  std::vector<plugins::CFormula> written = Modeller::Parse({"[formula] r = " + flutes + "; " + pillar}),
                                 set =
                                     Modeller::Parse({"[param] name = r; default = 1; [formula] " + pillar});
  set[0].parameters[0].expression = set[0].parameterPool.Add(flutes);
  for (const auto& steps : {Steps(60, 6), Steps(60, 0), Steps(0, 6)}) {
    std::vector<AddVertexBlock> vertices[2];
    for (const auto* formulas : {&written, &set}) {
      Modeller host({});
      host.SetFormulas(*formulas);
      host.FindServer();
      ASSERT_EQ(host.Build(steps), kDone);
      vertices[formulas == &set] = host.built.vertices;
    }
    ASSERT_EQ(vertices[0].size(), vertices[1].size());
    for (size_t i = 0; i < vertices[0].size(); ++i) {
      const AddVertexBlock &a = vertices[0][i], &b = vertices[1][i];
      EXPECT_LT(Length(ToVector(a.position) - ToVector(b.position)), 1e-9) << i;
      EXPECT_LT(Length(ToVector(a.normal) - ToVector(b.normal)), 1e-6) << i;
    }
  }
}

TEST(CurvaneSurface, NeedsNoMoreMemoryForMoreRows) {
  Modeller host({});
  ASSERT_EQ(host.Build(Steps(20, 10)), kDone);
  const size_t needed = std::exchange(host.peakMemory, 0);
  EXPECT_GT(needed, 0);
  ASSERT_EQ(host.Build(Steps(2000, 10)), kDone);
  EXPECT_EQ(host.peakMemory, needed);
}

TEST(CurvaneSurface, EndsWhereThePersonCancels) {
  Modeller host({kSphereOfStatements});
  host.services[Code("ADDF")] = [](void*) {
    std::this_thread::sleep_for(std::chrono::milliseconds(700));  // until the progress shows
    return kDone;
  };
  host.services[Code("STAT")] = [](void*) { return kCanceled; };
  EXPECT_EQ(host.Build(Steps(20, 1)), kCanceled);
  EXPECT_EQ(host.built.vertices.size(), 4);
}

TEST(CurvaneSurface, LeavesNothingBehindWhenTheHostRefuses) {
  Modeller host({kSphereOfStatements});
  ASSERT_EQ(host.Build(Steps(2, 2)), kDone);
  host.requests.clear();
  ASSERT_EQ(host.Generate(), kDone);
  const std::vector<uint32_t> requests = host.requests;
  ASSERT_GT(requests.size(), 13);
  for (size_t i = 0; i < requests.size(); ++i) {
    if (requests[i] == Code("MFRE")) continue;
    host.requests.clear();
    host.refusedRequest = i;
    host.refusal = 77;
    EXPECT_EQ(host.Generate(), requests[i] == Code("MMAL") ? kNoMemory : 77);
    EXPECT_TRUE(host.server.handles.empty());
    EXPECT_EQ(host.usedMemory, 0);
  }
}

TEST(CurvaneSurface, SaysWhatTheServerCannotDo) {
  Modeller host({kSphereOfStatements});
  ASSERT_EQ(host.Build(Steps(1, 1)), kDone);
  const std::vector<std::string> calls = host.server.calls;
  for (const bool throws : {false, true}) {
    for (size_t i = 0; i < calls.size(); ++i) {
      host.server.calls.clear();
      host.server.failingCall = i;
      host.server.throws = throws;
      const int32_t result = host.Generate();
      const bool isRelease = calls[i].starts_with("release"), isRead = calls[i].starts_with("read");
      if (!isRelease && (throws || !isRead)) {
        EXPECT_EQ(result, plugins::kPluginMessage) << calls[i];
        EXPECT_TRUE(host.Describe(result).starts_with("The expression server") ||
                    host.Describe(result).starts_with("An expression can't be calculated"))
            << host.Describe(result);
      }
      EXPECT_TRUE(host.server.handles.empty()) << calls[i];
    }
  }
}

TEST(CurvaneSurface, NeedsFiniteNumbers) {
  Modeller host({"[formula] q = 1 / (A1 + 180); X = A1 + 0 * A2; Y = A2; Z = 1 / (A2 - 90);"});
  EXPECT_EQ(host.Build(Steps(2, 2)), plugins::kPluginMessage);
  EXPECT_EQ(host.built.vertices.size(), 2);  // q does not matter
}
