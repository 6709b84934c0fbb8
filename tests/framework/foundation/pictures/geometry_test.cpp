#include "framework/foundation/pictures/geometry.h"

#include <gtest/gtest.h>

#include <ostream>

static std::ostream& operator<<(std::ostream& out, const FWRect& rect) {
  return out << rect.left << ", " << rect.top << ", " << rect.right << ", " << rect.bottom;
}

namespace {

const FWRect kSquare(0, 0, 10, 10);

TEST(Geometry, PointsAreStrictlyInsideOrPinned) {
  EXPECT_TRUE(kSquare.Contains(1, 9));
  for (const auto& [h, v] : {std::pair{0, 5}, {10, 5}, {5, 0}, {5, 10}}) EXPECT_FALSE(kSquare.Contains(h, v));
  EXPECT_TRUE(kSquare.Contains(0.5f, 9.5f));
  EXPECT_TRUE(kSquare.ContainsRect(FWRect(1, 1, 9, 9)));
  EXPECT_FALSE(kSquare.ContainsRect(FWRect(1, 1, 10, 9)));

  FWPoint point{.v = -3, .h = 20};
  point.Pin(kSquare);
  EXPECT_EQ(point, (FWPoint{.v = 0, .h = 10}));
}

TEST(Geometry, WhatHasNoInsideIsHitNearby) {
  const FWRect line(10, 50, 100, 50), column(50, 10, 50, 100), dot(50, 50, 50, 50);
  const struct {
    FWRect rect;
    int16_t h, v;
    bool isHit;
  } cases[] = {
      {line, 30, 53, true},    {line, 30, 54, false},   {line, 101, 50, false},
      {column, 47, 100, true}, {column, 46, 50, false}, {dot, 53, 47, true},
      {dot, 54, 50, false},    {kSquare, 0, 5, false},  {kSquare, 1, 5, true},
  };
  for (const auto& [rect, h, v, isHit] : cases) {
    EXPECT_EQ(rect.HitTest({.v = v, .h = h}), isHit) << rect << " at " << h << ", " << v;
  }
}

TEST(Geometry, IntersectsAndUnites) {
  FWRect out(1, 2, 3, 4);
  EXPECT_FALSE(kSquare.Intersect(FWRect(10, 0, 20, 10), &out));
  EXPECT_EQ(out, FWRect());
  EXPECT_TRUE(kSquare.Intersect(FWRect(5, 6, 20, 20), &out));
  EXPECT_EQ(out, FWRect(5, 6, 10, 10));

  kSquare.Union(FWRect(-5, 50, -5, 50), &out);
  EXPECT_EQ(out, FWRect(-5, 0, 10, 50));
  out = kSquare;
  out.UnionWith(FWRect(-5, 50, -5, 50));  // empty
  EXPECT_EQ(out, kSquare);
  out.UnionWith(FWRect(8, -1, 12, 5));
  EXPECT_EQ(out, FWRect(0, -1, 12, 10));
  FWRect empty(7, 7, 7, 7);
  empty.UnionWith(FWRect(3, 3, 3, 9));
  EXPECT_EQ(empty, FWRect(3, 3, 3, 9));
}

TEST(Geometry, MovesAndScales) {
  FWRect rect(-3, 5, 8, 10);
  rect.Scale(1.5f);
  EXPECT_EQ(rect, FWRect(-4, 7, 12, 15));
  rect.Scale(1e6f);
  EXPECT_EQ(rect, FWRect(-32768, 32767, 32767, 32767));

  rect = FWRect(3, 3, 8, 6);
  rect.CenterIn(kSquare);
  EXPECT_EQ(rect, FWRect(2, 3, 7, 6));
  rect.MoveToOrigin();
  EXPECT_EQ(rect, FWRect(0, 0, 5, 3));
  rect.Expand(-1);
  EXPECT_EQ(rect, FWRect(1, 1, 4, 2));

  FWPoint center;
  FWRect(-5, 0, 0, 5).GetCenter(&center);
  EXPECT_EQ(center, (FWPoint{.v = 2, .h = -3}));
}

TEST(Geometry, FitsProportions) {
  const struct {
    FWRect rect, outer;
    int16_t mode;
    FWRect expected;
  } cases[] = {
      {{0, 0, 200, 100}, {0, 0, 100, 100}, 0, {0, 25, 100, 75}},
      {{0, 0, 100, 200}, {10, 10, 110, 110}, 0, {35, 10, 85, 110}},
      {{0, 0, 200, 100}, {0, 0, 100, 100}, 2, {0, 0, 100, 50}},
      {{0, 0, 100, 200}, {10, 10, 110, 110}, 2, {10, 10, 60, 110}},
      {{0, 0, 100, 100}, {0, 0, 200, 100}, 1, {-50, 0, 150, 100}},
      {{0, 0, 100, 100}, {0, 0, 100, 200}, 1, {0, -50, 100, 150}},
      {{0, 0, 100, 100}, {0, 0, 100, 200}, 3, {}},
  };
  for (const auto& [rect, outer, mode, expected] : cases) {
    FWRect result = rect;
    result.FitInto(outer, mode);
    EXPECT_EQ(result, expected) << rect << " into " << outer << ", mode " << mode;
  }
  FWRect empty;
  empty.FitInto(FWRect(), 0);
  EXPECT_EQ(empty, FWRect());
}

TEST(Geometry, CarriesInsetsOverAndBack) {
  const FWRect from(0, 0, 100, 100), to(1000, 1000, 1200, 1150), rect(10, 20, 70, 95);
  FWRect there, back;
  FWRect::MapInsets(from, to, rect, &there);
  EXPECT_EQ(there, FWRect(1020, 1040, 1140, 1140));
  FWRect::UnmapInsets(from, to, there, &back);
  EXPECT_EQ(back, rect);
}

}  // namespace
