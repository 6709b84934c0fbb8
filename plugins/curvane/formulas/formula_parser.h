#pragma once

#include "plugins/curvane/formulas/formula.h"

// Formulas are written by people. A text has four kinds of sections; lines like these follow their headings:
//
//   [general]  name = Shell; comments = What it is; a1_min = 0; a1_max = 360; a1_steps = 60;  (a2 as well)
//   [param]    name = r; title = Radius; min = 0; max = 2; default = 1; slider = 1; channel = 1;
//   [preset]   name = Wide; comments = For beaches; r = 2; a1_steps = 90; pictID = 20000;
//   [formula]  h = r * U; X = h * cos(A1); Y = h * sin(A1); Z = h;   or   built_in = SuperFormula;
//
// "param", "preset" and "formula" may come several times, and refer to what stands above them.
namespace plugins {

bool ParseFormula(std::string_view text, CFormula& formula);

}  // namespace plugins
