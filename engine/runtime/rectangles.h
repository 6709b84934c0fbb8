#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

inline void SetRect(Rect& rect, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  rect = {top, left, bottom, right, right - left, bottom - top};
}

inline Rect RectFromRect16(const Rect16& stored) {
  Rect rect;
  SetRect(rect, stored.left, stored.top, stored.right, stored.bottom);
  return rect;
}

inline void OffsetRect(Rect& rect, int32_t dx, int32_t dy) {
  SetRect(rect, rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy);
}

// An empty rectangle adds nothing, wherever it lies.
inline Rect UnionRect(const Rect& a, const Rect& b) {
  const auto isEmpty = [](const Rect& rect) { return rect.right <= rect.left || rect.bottom <= rect.top; };
  if (isEmpty(a)) return isEmpty(b) ? Rect() : b;
  if (isEmpty(b)) return a;
  Rect both;
  SetRect(both, std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom));
  return both;
}

}  // namespace engine
