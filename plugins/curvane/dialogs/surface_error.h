#pragma once

#include <cstdint>

namespace plugins {

// Says why there is no surface: in a dialog while the settings are open, else by the result of the call. The
// code is a FormulaError, or an answer of the host.
void CurvaneShowError(int32_t code);

}  // namespace plugins
