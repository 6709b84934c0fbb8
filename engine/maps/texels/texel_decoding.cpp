#include "engine/maps/texels/texel_decoding.h"

#include <cmath>

namespace engine {

const float* WordDecodeTable() {
  static struct {
    float logarithmScale = 0;
    float values[65536] = {};
  } table;
  if (table.logarithmScale != gammaTables.logarithmScale) {
    table.logarithmScale = gammaTables.logarithmScale;
    for (int i = 1; i < 65536; ++i) {
      table.values[i] = float(std::pow(10.0, std::log(i / 65535.0) * table.logarithmScale));
    }
  }
  return table.values;
}

}  // namespace engine
