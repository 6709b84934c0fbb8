#pragma once

#include <string>
#include <utility>
#include <vector>

namespace plugin_host {

struct Formula {
  std::string name;
  std::vector<std::pair<std::string, double>> parameters;
  std::vector<std::string> statements;  // that assign X, Y and Z, and what they need for it
};

// A formula as Curvane stores it in scenes.
std::string CurvaneParameters(const Formula& formula);

}  // namespace plugin_host
