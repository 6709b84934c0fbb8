#pragma once

#include <cstdint>
#include <span>

namespace engine {

// Point i of a set that covers the square from -0.5 to 0.5 evenly.
struct PlanePoint {
  double x, y;
};
PlanePoint HammersleyPoint(int64_t i, int64_t count);

struct NodeCell {
  double x, y;  // the point that it was made for, which only guides its making
  double left, right, bottom, top;
};

// Divides a rectangle around the origin into cells of the same size. Neighbours stand close to each other.
void StratifyCells(std::span<NodeCell> cells, double width, double height);

}  // namespace engine
