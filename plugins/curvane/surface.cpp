#include "plugins/curvane/surface.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "plugins/curvane/dialogs/surface_error.h"
#include "plugins/sdk/host.h"
#include "plugins/sdk/plugin.h"
#include "plugins/sdk/plugin_array.h"
#include "plugins/sdk/progress.h"

// Functions here answer 0, a FormulaError, or what the host has answered to a request that it refused.
namespace plugins {
namespace {

using namespace plugin_protocol;

struct SurfaceSample {
  uint32_t vertex = 0;  // its number in the host
  Point3 position = {};
  Point3 normal = {0, 0, -1};
  double u = 0, v = 0;
};
using SampleRow = PluginArray<SurfaceSample>;

// ---- Vectors ----

void Add(Point3& sum, const Point3& point, double weight) {
  for (int i = 0; i < 3; ++i) sum[i] += point[i] * weight;
}

// At right angles to both. False when it has too little length, or none.
bool CrossToUnit(const Point3& a, const Point3& b, double leastLength, Point3& out) {
  const Point3 cross = {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
  const double length = std::hypot(cross[0], cross[1], cross[2]);
  if (!std::isfinite(length) || length == 0 || length < leastLength) return false;
  for (int i = 0; i < 3; ++i) out[i] = cross[i] / length;
  return true;
}

// ---- To the host ----

int32_t CurvaneEmitVertex(SurfaceSample& sample, bool flip, double scale) {
  const SetMatricesRecord& matrices = GetHostEnvironment().matrices;
  AddVertexBlock vertex;
  vertex.color = UINT32_MAX;
  for (int i = 0; i < 3; ++i) {
    vertex.position[i] = vertex.motion[i] = sample.position[i] * scale;
    vertex.normal[i] = flip ? -sample.normal[i] : sample.normal[i];
  }
  TransformPoint(vertex.position, matrices.object);
  TransformPoint(vertex.normal, matrices.objectNormals);
  TransformPoint(vertex.motion, matrices.previousObject);
  vertex.texture[0] = sample.u - 0.5;
  vertex.texture[1] = sample.v - 0.5;
  PluginCallHost(Code("ADDV"), vertex);
  sample.vertex = vertex.number;
  return CurrentCall().status;
}

int32_t EmitFacet(uint16_t vertexCount, const std::array<uint32_t, 4>& vertices) {
  AddFacetBlock facet;
  facet.color = UINT32_MAX;
  facet.vertexCount = vertexCount;
  std::ranges::copy(vertices, facet.vertices);
  PluginCallHost(Code("ADDF"), facet);
  return CurrentCall().status;
}

int32_t CurvaneEmitQuadStrip(const SampleRow& previous, const SampleRow& current, bool triangles, bool flip) {
  for (size_t i = 1; i < current.size(); ++i) {
    uint32_t a = current[i - 1].vertex, b = current[i].vertex, c = previous[i].vertex,
             d = previous[i - 1].vertex;
    if (flip) std::swap(a, d), std::swap(b, c);
    int32_t error = EmitFacet(triangles ? 3 : 4, {a, b, c, d});
    if (!error && triangles) error = EmitFacet(3, {a, c, d, d});
    if (error) return error;
  }
  return 0;
}

// ---- Samples ----

// The active formulas that count, with their weights. Answers their first error.
template <class Evaluate>
int32_t ForEachFormula(CurvaneInstance& instance, const Evaluate& evaluate) {
  for (CFormula& formula : instance.formulas.formulas) {
    const double weight = formula.weight.value;
    if (!formula.IsActive() || weight == 0) continue;
    if (const int32_t error = evaluate(formula, weight)) return error;
  }
  return 0;
}

int32_t CurvaneSamplePosition(CurvaneInstance& instance, const Sample& sample, Point3& position) {
  Point3 sum = {};
  double weights = 0;
  const int32_t error = ForEachFormula(instance, [&](CFormula& formula, double weight) {
    Point3 point;
    const int32_t failure = formula.EvaluatePoint(instance.server, sample, point);
    if (!failure) Add(sum, point, weight);
    weights += weight;
    return failure;
  });
  for (int i = 0; i < 3; ++i) position[i] = weights == 0 ? 0 : sum[i] / weights;
  return error;
}

// The normal comes from two more points, a little further along each angle. Parameters that depend on the
// angles change there too.
int32_t CurvaneSamplePoint(CurvaneInstance& instance, const Sample& at, double d1, double d2,
                           SurfaceSample& out) {
  const Sample samples[3] = {at, {at.a1 + d1, at.a2, at.u, at.v}, {at.a1, at.a2 + d2, at.u, at.v}};
  Point3 sums[3] = {};
  double weights = 0;
  const int32_t error = ForEachFormula(instance, [&](CFormula& formula, double weight) {
    const auto set = [&](FormulaVariable variable, double value) {
      return formula.compiled.SetVariable(instance.server, variable, value);
    };
    const CompiledFormula::Statements& parameters = formula.compiled.parameterStatements;
    constexpr uint32_t kUsesAngles = kUsesA1 | kUsesA2;
    for (const int i : {1, 2, 0}) {  // so the parameters are those of the sample itself in the end
      Point3 point;
      int32_t failure = set(kA1, samples[i].a1);
      if (!failure) failure = set(kA2, samples[i].a2);
      if (!failure && parameters.usedVariables & kUsesAngles) {
        failure =
            formula.compiled.Evaluate(formula, instance.server, parameters, samples[i], point, kUsesAngles);
      }
      if (!failure) failure = formula.EvaluatePoint(instance.server, samples[i], point);
      if (failure) return failure;
      Add(sums[i], point, weight);
    }
    weights += weight;
    return 0;
  });
  out = {.u = at.u, .v = at.v};
  if (error || weights == 0) return error;
  for (int i = 0; i < 3; ++i) {
    out.position[i] = sums[0][i] / weights;
    sums[1][i] = sums[1][i] / weights - out.position[i];
    sums[2][i] = sums[2][i] / weights - out.position[i];
  }
  CrossToUnit(sums[1], sums[2], 0, out.normal);
  return 0;
}

// ---- Surfaces and lines ----

// Over which an angle goes, in so many steps.
struct Way {
  explicit Way(const CFormulaRange& range)
      : steps(std::max(range.steps, 0)),
        from(range.from),
        step(steps == 0 ? 0 : (range.to - range.from) / double(steps)) {}
  double At(int64_t i) const { return from + double(i) * step; }
  double ShareAt(int64_t i) const { return double(i) / double(steps); }

  const int64_t steps;
  const double from, step;
};

int32_t Advance() { return PluginProgressStep(1) ? 0 : int32_t(kCanceled); }

int32_t CurvaneComputeGrid(CurvaneInstance& instance, const Way& way1, const Way& way2) {
  constexpr double kToNeighbor = 0.005;  // steps
  SampleRow rows[2] = {SampleRow(size_t(way2.steps) + 1), SampleRow(size_t(way2.steps) + 1)};
  PluginProgressStart("Calculating Surface", uint32_t(way1.steps + 1), kPlugin.title);
  for (int64_t i = 0; i <= way1.steps; ++i) {
    SampleRow &row = rows[i % 2], &previous = rows[(i + 1) % 2];
    Sample sample{way1.At(i), way2.from, way1.ShareAt(i), 0};
    if (const int32_t error = instance.formulas.EvaluateA1Pass(instance.server, sample)) return error;
    for (int64_t j = 0; j <= way2.steps; ++j) {
      sample.a2 = way2.At(j);
      sample.v = way2.ShareAt(j);
      int32_t error = instance.formulas.EvaluateA2Pass(instance.server, sample);
      if (!error)
        error =
            CurvaneSamplePoint(instance, sample, kToNeighbor * way1.step, kToNeighbor * way2.step, row[j]);
      if (!error) error = CurvaneEmitVertex(row[j], instance.flip, instance.scale);
      if (error) return error;
    }
    if (i == 0) continue;
    int32_t error = CurvaneEmitQuadStrip(previous, row, instance.triangles, instance.flip);
    if (!error) error = Advance();
    if (error) return error;
  }
  return 0;
}

// At right angles to the line.
void SetLineNormal(const SurfaceSample& previous, SurfaceSample& sample) {
  constexpr double kLeast = 1e-05;
  Point3 way;
  for (int i = 0; i < 3; ++i) way[i] = sample.position[i] - previous.position[i];
  if (!CrossToUnit({1, 0, 0}, way, kLeast, sample.normal)) CrossToUnit({0, 1, 0}, way, kLeast, sample.normal);
}

int32_t CurvaneComputeLine(CurvaneInstance& instance, const Way& way1, const Way& way2) {
  CFormulaSet& formulas = instance.formulas;
  const bool isAlongA1 = way1.steps > 0;
  const auto passAngle = isAlongA1 ? &CFormulaSet::EvaluateA1Pass : &CFormulaSet::EvaluateA2Pass;
  const auto passOther = isAlongA1 ? &CFormulaSet::EvaluateA2Pass : &CFormulaSet::EvaluateA1Pass;
  if (const int32_t error = (formulas.*passOther)(instance.server, {way1.from, way2.from, 0, 0}))
    return error;

  const Way& way = isAlongA1 ? way1 : way2;
  PluginProgressStart("Calculating Line", uint32_t(way.steps + 1));
  SurfaceSample previous;
  for (int64_t i = 0; i <= way.steps; ++i) {
    const double share = way.ShareAt(i);
    const Sample at{way1.At(i), way2.At(i), share, share};
    SurfaceSample sample{.u = isAlongA1 ? share : 0, .v = isAlongA1 ? 0 : share};
    int32_t error = (formulas.*passAngle)(instance.server, at);
    // What depends on both angles belongs to the second pass.
    if (!error && isAlongA1) error = formulas.EvaluateA2Pass(instance.server, {at.a1, at.a2, share, 0});
    if (!error) error = CurvaneSamplePosition(instance, at, sample.position);
    if (error) return error;
    for (double& part : sample.position) part *= instance.scale;
    if (i > 0) {
      SetLineNormal(previous, sample);
      if (i == 1) {
        std::ranges::copy(sample.normal, previous.normal);
        error = CurvaneEmitVertex(previous, instance.flip, 1);
      }
      if (!error) error = CurvaneEmitVertex(sample, instance.flip, 1);
      if (!error) error = EmitFacet(2, {previous.vertex, sample.vertex});
      if (!error) error = Advance();
      if (error) return error;
    }
    previous = sample;
  }
  return 0;
}

// Takes the formulas back from the server, also when memory runs out on the way.
struct ReleasedAtEnd {
  ~ReleasedAtEnd() {
    for (CFormula& formula : instance.formulas.formulas) formula.ReleaseCompiled(instance.server);
  }
  CurvaneInstance& instance;
};

int32_t CompileAndCompute(CurvaneInstance& instance, const Way& way1, const Way& way2) {
  const bool withWeights = instance.formulas.CountActive() > 1;
  bool hasFormulas = false;
  for (CFormula& formula : instance.formulas.formulas) {
    if (!formula.IsActive()) continue;
    if (const int32_t error = formula.Compile(instance.server, withWeights)) return error;
    hasFormulas = true;
  }
  if (!hasFormulas) return 0;
  return way1.steps == 0 || way2.steps == 0 ? CurvaneComputeLine(instance, way1, way2)
                                            : CurvaneComputeGrid(instance, way1, way2);
}

}  // namespace

void CurvaneComputeSurface(CurvaneInstance& instance) {
  if (IsInRenderer()) return;  // it has got the facets from the program that made the scene
  if (!instance.server.IsOpen()) return CurvaneShowError(kNoServer);
  const Way way1(instance.formulas.a1), way2(instance.formulas.a2);
  if (way1.steps == 0 && way2.steps == 0) return;
  const ReleasedAtEnd released{instance};
  if (const int32_t error = CompileAndCompute(instance, way1, way2)) CurvaneShowError(error);
}

}  // namespace plugins
