#include "plugins/curvane/formulas/builtin_formulas.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "plugins/curvane/formulas/formula.h"
#include "plugins/sdk/texts.h"

namespace plugins {

// A shape between circle and star for each of the two angles: r = (|cos(m t / 4) / a|^n2 + |sin(m t / 4) /
// b|^n3) to the power of -1 / n1. The second one bends the first one's outline into a body.
void SuperFormulaPoint(const Sample& sample, std::span<const CFormulaParam> parameters, Point3& point) {
  const double n1 = parameters[0].value, n2 = parameters[1].value, n3 = parameters[2].value;
  const double m = parameters[3].value, a = parameters[4].value, b = parameters[5].value;
  const auto radiusAt = [=](double angle) {
    const double cosine = std::abs(std::cos(m * angle * 0.25) / a);
    const double sine = std::abs(std::sin(m * angle * 0.25) / b);
    return std::pow(std::pow(cosine, n2) + std::pow(sine, n3), -1 / n1);
  };
  constexpr double kToRadians = 1 / 180.0;
  const double t1 = std::numbers::pi * sample.a1 * kToRadians, t2 = std::numbers::pi * sample.a2 * kToRadians;
  const double r1 = radiusAt(t1), r2 = radiusAt(t2);
  point[0] = std::cos(t1) * r1 * r2 * std::cos(t2);
  point[1] = std::sin(t1) * r1 * r2 * std::cos(t2);
  point[2] = std::sin(t2) * r2;
}

namespace {

struct Builtin {
  std::string_view name;
  std::span<const std::string_view> parameters;
  PointRoutine routine;
};
constexpr std::string_view kSuperFormulaParameters[] = {"n1", "n2", "n3", "m", "a", "b"};
constexpr Builtin kBuiltins[] = {{"SuperFormula", kSuperFormulaParameters, SuperFormulaPoint}};

}  // namespace

PointRoutine SetUpBuiltinFormula(std::string_view name, CFormula& formula, std::string& message) {
  const auto* const builtin = std::ranges::find_if(
      kBuiltins, [&](const Builtin& candidate) { return EqualsIgnoringCase(candidate.name, name); });
  if (builtin == std::end(kBuiltins)) {
    message = PStrFormat("This formula (%s) is not built-in", name);
    return nullptr;
  }
  std::vector<CFormulaParam> ordered = formula.parameters;
  auto next = ordered.begin();
  for (const std::string_view wanted : builtin->parameters) {
    const auto found = std::find_if(next, ordered.end(), [&](const CFormulaParam& parameter) {
      return EqualsIgnoringCase(formula.NameOf(parameter), wanted);
    });
    if (found == ordered.end()) {
      message = PStrFormat("Missed parameter (%s)", wanted);
      return nullptr;
    }
    std::rotate(next, found, found + 1);
    ++next;
  }
  formula.parameters = std::move(ordered);
  return builtin->routine;
}

}  // namespace plugins
