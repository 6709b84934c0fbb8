#pragma once

#include <string>

#include "plugins/curvane/formulas/formula.h"

namespace plugins {

// Says why a formula can't be used. False when the person wants to see no more of these.
bool ShowLoadError(const std::string& title, const std::string& problem, const std::string& detail);
bool ShowFormulaError(const std::string& title, const CFormula& formula);  // that it found itself

}  // namespace plugins
