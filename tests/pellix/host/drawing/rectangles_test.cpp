#include <gtest/gtest.h>

#include <array>
#include <climits>

#include "engine/plugins/protocol/host_interface.h"

static std::array<int32_t, 4> Edges(const ZqRect& rect) {
  return {rect.left, rect.top, rect.right, rect.bottom};
}

TEST(ZqRects, MeetAndJoin) {
  using Rect = std::array<int32_t, 4>;
  const struct {
    ZqRect a, b;
    bool doMeet;
    Rect common, box;
  } cases[] = {
      {{0, 0, 10, 10}, {5, 5, 20, 20}, true, {5, 5, 10, 10}, {0, 0, 20, 20}},
      {{0, 0, 10, 10}, {20, 20, 30, 30}, false, {20, 20, 10, 10}, {0, 0, 30, 30}},
      {{0, 0, 10, 10}, {10, 0, 20, 10}, false, {10, 0, 10, 10}, {0, 0, 20, 10}},
      {{0, 0, 10, 10}, {50, 50, 50, 50}, false, {50, 50, 10, 10}, {0, 0, 50, 50}},
      {{INT_MIN, 0, INT_MAX, 1}, {3, -9, 4, 9}, true, {3, 0, 4, 1}, {INT_MIN, -9, INT_MAX, 9}},
  };
  for (const auto& test : cases) {
    ZqRect out;
    EXPECT_EQ(Zq_IntersectRects(&test.a, &test.b, &out), test.doMeet);
    EXPECT_EQ(Edges(out), test.common);
    EXPECT_EQ(Zq_IntersectRects(&test.b, &test.a, nullptr), test.doMeet);
    EXPECT_EQ(Zq_IsRectEmpty(&out), !test.doMeet);
    EXPECT_EQ(Zq_IsPtInRect(&test.a, out.left, out.top), test.doMeet);
    Zq_UnionRects(&test.a, &test.b, &out);
    EXPECT_EQ(Edges(out), test.box);
  }

  ZqRect rect{INT_MIN, 5, INT_MAX, 7};
  EXPECT_EQ(Zq_GetRectWidth(&rect), -1);  // wraps around
  Zq_InsetRect(&rect, -1, 1);
  Zq_OffsetRect(&rect, 1, 100);
  EXPECT_EQ(Edges(rect), (Rect{INT_MIN, 106, INT_MIN + 1, 106}));
  EXPECT_EQ(Zq_IntersectRects(&rect, nullptr, &rect), 0);
  EXPECT_EQ(Edges(rect), Rect{});
}
