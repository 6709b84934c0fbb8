#include "framework/foundation/pictures/geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "common/saturated.h"
#include "framework/foundation/streams/stream.h"

static constexpr int32_t kHitDistance = 3;

static int16_t Rounded(double value) { return Saturated<int16_t>(std::floor(value + 0.5)); }

// ---- Points ----

void FWPoint::Set(int32_t newH, int32_t newV) {
  h = int16_t(newH);
  v = int16_t(newV);
}

void FWPoint::Offset(int32_t dh, int32_t dv) {
  h = int16_t(int64_t(h) + dh);
  v = int16_t(int64_t(v) + dv);
}

void FWPoint::Pin(const FWRect& rect) {
  h = std::min(std::max(h, rect.left), rect.right);
  v = std::min(std::max(v, rect.top), rect.bottom);
}

// ---- Sides ----

void FWRect::Set(int32_t newLeft, int32_t newTop, int32_t newRight, int32_t newBottom) {
  left = int16_t(newLeft);
  top = int16_t(newTop);
  right = int16_t(newRight);
  bottom = int16_t(newBottom);
}

void FWRect::Offset(int32_t dh, int32_t dv) {
  left = int16_t(int64_t(left) + dh);
  top = int16_t(int64_t(top) + dv);
  right = int16_t(int64_t(right) + dh);
  bottom = int16_t(int64_t(bottom) + dv);
}

void FWRect::Expand(int32_t distance) {
  left = int16_t(int64_t(left) - distance);
  top = int16_t(int64_t(top) - distance);
  right = int16_t(int64_t(right) + distance);
  bottom = int16_t(int64_t(bottom) + distance);
}

void FWRect::Scale(float factor) {
  for (int16_t* side : {&top, &left, &bottom, &right}) *side = Saturated<int16_t>(*side * factor);
}

void FWRect::MoveToOrigin() { Set(0, 0, Width(), Height()); }

void FWRect::Normalize() {
  if (right < left) std::swap(left, right);
  if (bottom < top) std::swap(top, bottom);
}

void FWRect::CenterIn(const FWRect& outer) {
  const int32_t newLeft = outer.left + (outer.Width() - Width()) / 2;
  const int32_t newTop = outer.top + (outer.Height() - Height()) / 2;
  Set(newLeft, newTop, newLeft + Width(), newTop + Height());
}

// ---- Hits ----

bool FWRect::Contains(const FWPoint& point) const { return Contains(int32_t(point.h), int32_t(point.v)); }
bool FWRect::Contains(int32_t h, int32_t v) const { return left < h && h < right && top < v && v < bottom; }
bool FWRect::Contains(float h, float v) const { return left < h && h < right && top < v && v < bottom; }

bool FWRect::ContainsRect(const FWRect& rect) const {
  return Contains(int32_t(rect.left), int32_t(rect.top)) &&
         Contains(int32_t(rect.right), int32_t(rect.bottom));
}

bool FWRect::HitTest(const FWPoint& point) const {
  if (Width() != 0 && Height() != 0) return Contains(point);
  const bool nearLeft = std::abs(point.h - left) <= kHitDistance;
  const bool nearTop = std::abs(point.v - top) <= kHitDistance;
  if (Width() != 0) return left <= point.h && point.h <= right && nearTop;
  if (Height() != 0) return top <= point.v && point.v <= bottom && nearLeft;
  return nearLeft && nearTop;
}

// ---- Two rectangles ----

bool FWRect::Intersect(const FWRect& other, FWRect* out) const {
  const bool overlap = left < other.right && top < other.bottom && other.left < right && other.top < bottom;
  if (out) {
    *out = overlap ? FWRect(std::max(left, other.left), std::max(top, other.top),
                            std::min(right, other.right), std::min(bottom, other.bottom))
                   : FWRect();
  }
  return overlap;
}

void FWRect::Union(const FWRect& other, FWRect* out) const {
  *out = FWRect(std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom));
}

void FWRect::UnionWith(const FWRect& other) {
  if (IsEmpty()) {
    *this = other;
  } else if (!other.IsEmpty()) {
    Union(other, this);
  }
}

void FWRect::GetCenter(FWPoint* out) const { out->Set(left + Width() / 2, top + Height() / 2); }
void FWRect::BottomRight(FWPoint* out) const { out->Set(right, bottom); }

bool FWRect::SameSize(const FWRect& other) const {
  return Width() == other.Width() && Height() == other.Height();
}

bool FWRect::IsSmallerThan(const FWRect& other) const {
  return double(Width()) * Height() < double(other.Width()) * other.Height();
}

// ---- Proportions ----

void FWRect::FitInto(const FWRect& outer, int16_t mode) {
  const double width = Width(), height = Height();
  const double outerWidth = outer.Width(), outerHeight = outer.Height();
  const bool isOuterWider = outerWidth / outerHeight > width / height;

  const auto setWidth = [this](double center, double half) {
    left = Rounded(center - half);
    right = Rounded(center + half);
  };
  const auto setHeight = [this](double center, double half) {
    top = Rounded(center - half);
    bottom = Rounded(center + half);
  };

  if (mode == 0 || mode == 2) {
    *this = outer;
    if (isOuterWider) {
      setWidth(outer.left + outerWidth / 2, width * outerHeight / (2 * height));
    } else {
      setHeight(outer.top + outerHeight / 2, height * outerWidth / (2 * width));
    }
    if (mode == 2) Offset(outer.left - left, outer.top - top);
  } else if (mode == 1) {
    if (isOuterWider) {
      setWidth(left + width / 2, outerWidth * height / (2 * outerHeight));
    } else {
      setHeight(top + height / 2, outerHeight * width / (2 * outerWidth));
    }
  } else {
    *this = FWRect();
  }
}

static double LargerScale(const FWRect& from, const FWRect& to) {
  return std::max(double(to.Width()) / from.Width(), double(to.Height()) / from.Height());
}

void FWRect::MapInsets(const FWRect& from, const FWRect& to, const FWRect& rect, FWRect* out) {
  const double scale = LargerScale(from, to);
  *out = FWRect(std::max(to.left, Rounded(to.left + scale * std::abs(rect.left - from.left))),
                std::max(to.top, Rounded(to.top + scale * std::abs(rect.top - from.top))),
                std::min(to.right, Rounded(to.right - scale * std::abs(rect.right - from.right))),
                std::min(to.bottom, Rounded(to.bottom - scale * std::abs(rect.bottom - from.bottom))));
}

void FWRect::UnmapInsets(const FWRect& from, const FWRect& to, const FWRect& rect, FWRect* out) {
  const double scale = LargerScale(from, to);
  *out = FWRect(Rounded(from.left + std::abs(rect.left - to.left) / scale),
                Rounded(from.top + std::abs(rect.top - to.top) / scale),
                Rounded(from.right - std::abs(rect.right - to.right) / scale),
                Rounded(from.bottom - std::abs(rect.bottom - to.bottom) / scale));
}

// ---- Rectangles of floats ----

FWFloatRect::FWFloatRect(const FWRect& rect)
    : top(rect.top), left(rect.left), bottom(rect.bottom), right(rect.right) {}

void FWFloatRect::Set(float newLeft, float newTop, float newRight, float newBottom) {
  left = newLeft;
  top = newTop;
  right = newRight;
  bottom = newBottom;
}

// ---- In streams ----

void FWStream::WriteRect(FWStream& stream, const FWRect& rect) {
  for (const int16_t side : {rect.top, rect.left, rect.bottom, rect.right}) stream.WriteShort(side);
}

void FWStream::ReadRect(FWStream& stream, FWRect& rect) {
  for (int16_t* side : {&rect.top, &rect.left, &rect.bottom, &rect.right}) *side = stream.ReadShort();
}
