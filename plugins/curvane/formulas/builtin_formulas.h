#pragma once

#include <span>
#include <string>
#include <string_view>

#include "plugins/sdk/matrices.h"

// Formulas that Curvane computes itself. A formula's text names one with "built_in", and has its parameters.
namespace plugins {

class CFormula;
struct CFormulaParam;

struct Sample {           // of the surface
  double a1 = 0, a2 = 0;  // degrees
  double u = 0, v = 0;    // from 0 to 1
};
using PointRoutine = void (*)(const Sample& sample, std::span<const CFormulaParam> parameters, Point3& point);

// Null when there is no such formula, or a parameter is missing: then `message` says so. Else the formula's
// parameters are put into the order in which the routine wants them.
PointRoutine SetUpBuiltinFormula(std::string_view name, CFormula& formula, std::string& message);

void SuperFormulaPoint(const Sample& sample, std::span<const CFormulaParam> parameters, Point3& point);

}  // namespace plugins
