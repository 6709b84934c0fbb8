#pragma once

#include <unordered_map>
#include <variant>

#include "pellix/host/curves/curves.h"

// All curves that there are. Their handles fit into 32 bits, as shaders have room for no more.
class CurveTable {
 public:
  uint32_t Add(std::variant<Gradient, Graph> curve) {
    do {
      ++lastHandle;
    } while (lastHandle == 0 || curves.contains(lastHandle));
    curves.emplace(lastHandle, std::move(curve));
    return lastHandle;
  }

  template <class Curve>
  Curve* Find(ZqCurve handle) {  // null for what is no curve of this kind
    const auto found = curves.find(handle);
    return found == curves.end() ? nullptr : std::get_if<Curve>(&found->second);
  }

  void Remove(ZqCurve handle) { curves.erase(handle); }

 private:
  std::unordered_map<ZqCurve, std::variant<Gradient, Graph>> curves;
  uint32_t lastHandle = 0;
};
inline CurveTable curveTable;
