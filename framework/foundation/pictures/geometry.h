#pragma once

#include <cstdint>

// The plane of windows: 16-bit coordinates from the top left corner, in window pixels divided by the display
// scale. Results are cut to 16 bits.

struct FWRect;

struct FWPoint {
  int16_t v = 0, h = 0;

  void Set(int32_t newH, int32_t newV);
  void Offset(int32_t dh, int32_t dv);
  void Pin(const FWRect& rect);  // into it, its edges included
  bool operator==(const FWPoint&) const = default;
};

struct FWRect {
  int16_t top = 0, left = 0, bottom = 0, right = 0;

  FWRect() = default;
  FWRect(int32_t left, int32_t top, int32_t right, int32_t bottom) { Set(left, top, right, bottom); }
  void Set(int32_t newLeft, int32_t newTop, int32_t newRight, int32_t newBottom);

  int32_t Width() const { return right - left; }
  int32_t Height() const { return bottom - top; }
  bool IsEmpty() const { return right <= left || bottom <= top; }
  bool operator==(const FWRect&) const = default;

  void Offset(int32_t dh, int32_t dv);
  void Expand(int32_t distance);
  void Scale(float factor);
  void MoveToOrigin();
  void Normalize();
  void CenterIn(const FWRect& outer);

  bool Contains(const FWPoint& point) const;  // strictly inside
  bool Contains(int32_t h, int32_t v) const;
  bool Contains(float h, float v) const;
  bool ContainsRect(const FWRect& rect) const;
  bool HitTest(const FWPoint& point) const;  // near by, where there is no inside

  bool Intersect(const FWRect& other, FWRect* out) const;  // all 0 when they don't
  bool Intersects(const FWRect& other) const { return Intersect(other, nullptr); }
  void Union(const FWRect& other, FWRect* out) const;
  void UnionWith(const FWRect& other);  // leaves out what is empty
  void GetCenter(FWPoint* out) const;
  void BottomRight(FWPoint* out) const;
  bool SameSize(const FWRect& other) const;
  bool IsSmallerThan(const FWRect& other) const;

  // Keeps the proportions of one of the two:
  //   0  this one's, centred inside the outer rectangle    2  the same at its top left corner
  //   1  the outer one's, grown around this rectangle
  void FitInto(const FWRect& outer, int16_t mode);

  // Carries the distances of a rectangle's sides from `from` over to `to`, and back.
  static void MapInsets(const FWRect& from, const FWRect& to, const FWRect& rect, FWRect* out);
  static void UnmapInsets(const FWRect& from, const FWRect& to, const FWRect& rect, FWRect* out);
};

struct FWFloatRect {
  float top = 0, left = 0, bottom = 0, right = 0;

  FWFloatRect() = default;
  explicit FWFloatRect(const FWRect& rect);
  void Set(float newLeft, float newTop, float newRight, float newBottom);
};
