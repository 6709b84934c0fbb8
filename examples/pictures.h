#pragma once

#include <functional>
#include <string>

// Pictures for the example scenes, worked out point by point.
namespace pictures {

struct Tint {
  double red = 0, green = 0, blue = 0;  // 0 to 1
};
inline Tint operator*(double factor, const Tint& t) {
  return {factor * t.red, factor * t.green, factor * t.blue};
}
inline Tint operator+(const Tint& a, const Tint& b) {
  return {a.red + b.red, a.green + b.green, a.blue + b.blue};
}
inline Tint Mix(const Tint& a, const Tint& b, double share) { return (1 - share) * a + share * b; }

// As a Targa file. The picture asks for the colour of each pixel by its place, from 0 to 1, x to the right
// and y upwards.
std::string Paint(int width, int height, const std::function<Tint(double x, double y)>& picture);

// Smooth random values from 0 to 1 that repeat after `period` units, with finer ones on top.
double Clouds(double x, double y, int period, int octaves);

}  // namespace pictures
