#pragma once

#include "plugins/curvane/formulas/formula.h"

// How formulas are stored in scenes. Blocks may come from anywhere, so every count and place is checked.
namespace plugins {

bool ReadFormula(CStream& stream, CFormula& formula);
void WriteFormula(CStream& stream, const CFormula& formula);

}  // namespace plugins
