#pragma once

#include <optional>
#include <string>
#include <utility>

#include "common/byte_writer.h"
#include "examples/scene_writer/mesh.h"
#include "examples/scene_writer/placement.h"

namespace scene_writer {

// Row by row; the last row holds the origin.
template <class Real = double>
void AddMatrix(ByteWriter& out, const Placement& p) {
  for (const auto& [row, last] : {std::pair{p.x, 0.0}, {p.y, 0.0}, {p.z, 0.0}, {p.origin, 1.0}}) {
    out.Add(Real(row.x), Real(row.y), Real(row.z), Real(last));
  }
}

// As a record that stands for its place now and at the previous point in time; nothing means the origin.
inline std::string StoredPlacement(const std::optional<Placement>& placement) {
  ByteWriter out;
  if (placement) AddMatrix(out, *placement);
  return out.Content();
}

inline void AddVector(ByteWriter& out, const Vector& vector) {
  out.Add(float(vector.x), float(vector.y), float(vector.z));
}

// The byte before the colour belongs to something else.
inline void AddColor(ByteWriter& out, const Color& color, uint8_t first = 0) {
  out.Add(first, color.red, color.green, color.blue);
}

}  // namespace scene_writer
