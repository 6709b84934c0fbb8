#pragma once

#include <cmath>
#include <compare>

namespace plugins {

struct Vector3 {
  float x = 0, y = 0, z = 0;
};

inline Vector3 operator+(const Vector3& a, const Vector3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Vector3 operator-(const Vector3& a, const Vector3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Vector3 operator-(const Vector3& a) { return {-a.x, -a.y, -a.z}; }
inline Vector3 operator*(const Vector3& a, float factor) {
  return {a.x * factor, a.y * factor, a.z * factor};
}
inline float Dot(const Vector3& a, const Vector3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline float Length(const Vector3& a) { return std::sqrt(Dot(a, a)); }
inline Vector3 Cross(const Vector3& a, const Vector3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// By x, then y, then z. What is no number has a place in the order, too.
inline std::weak_ordering Compare(const Vector3& a, const Vector3& b) {
  for (const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
    const std::weak_ordering order = std::weak_order(a.*axis, b.*axis);
    if (order != 0) return order;
  }
  return std::weak_ordering::equivalent;
}

}  // namespace plugins
