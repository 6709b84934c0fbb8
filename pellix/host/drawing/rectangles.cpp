#include <algorithm>

#include "engine/plugins/protocol/host_interface.h"

// They wrap around instead of overflowing.
static int32_t Add(int32_t a, int32_t b) { return int32_t(uint32_t(a) + uint32_t(b)); }
static int32_t Subtract(int32_t a, int32_t b) { return int32_t(uint32_t(a) - uint32_t(b)); }

static bool IsEmpty(const ZqRect& rect) { return rect.left >= rect.right || rect.top >= rect.bottom; }

int32_t Zq_GetRectWidth(const ZqRect* rect) { return rect ? Subtract(rect->right, rect->left) : 0; }
int32_t Zq_GetRectHeight(const ZqRect* rect) { return rect ? Subtract(rect->bottom, rect->top) : 0; }

void Zq_SetRect(ZqRect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  if (rect) *rect = {left, top, right, bottom};
}

int32_t Zq_IsRectEmpty(const ZqRect* rect) { return !rect || IsEmpty(*rect); }

int32_t Zq_IsPtInRect(const ZqRect* rect, int32_t x, int32_t y) {
  return rect && rect->left <= x && x < rect->right && rect->top <= y && y < rect->bottom;
}

void Zq_UnionRects(const ZqRect* a, const ZqRect* b, ZqRect* out) {
  if (!a || !b || !out) return;
  *out = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
          std::max(a->bottom, b->bottom)};
}

int32_t Zq_IntersectRects(const ZqRect* a, const ZqRect* b, ZqRect* out) {
  ZqRect common{};
  if (a && b) {
    common = {std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
              std::min(a->bottom, b->bottom)};
  }
  if (out) *out = common;
  return !IsEmpty(common);
}

void Zq_InsetRect(ZqRect* rect, int32_t dx, int32_t dy) {
  if (!rect) return;
  *rect = {Add(rect->left, dx), Add(rect->top, dy), Subtract(rect->right, dx), Subtract(rect->bottom, dy)};
}

void Zq_OffsetRect(ZqRect* rect, int32_t dx, int32_t dy) {
  if (!rect) return;
  *rect = {Add(rect->left, dx), Add(rect->top, dy), Add(rect->right, dx), Add(rect->bottom, dy)};
}

int32_t Zq_AreRectsEqual(const ZqRect* a, const ZqRect* b) {
  return a && b && a->left == b->left && a->top == b->top && a->right == b->right && a->bottom == b->bottom;
}
