#pragma once

#include <utility>

#include "examples/scene_writer/bytes.h"
#include "examples/scene_writer/placement.h"

namespace scene_writer {

// Row by row; the last row holds the origin.
inline void AddMatrix(Bytes& out, const Placement& p) {
  for (const auto& [row, last] : {std::pair{p.x, 0.0}, {p.y, 0.0}, {p.z, 0.0}, {p.origin, 1.0}}) {
    out.Add(row.x, row.y, row.z, last);
  }
}

}  // namespace scene_writer
