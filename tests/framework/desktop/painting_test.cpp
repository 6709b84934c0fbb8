#include "framework/desktop/painting.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <functional>
#include <random>

namespace desktop {
namespace {

constexpr Rect kWhole{0, 0, 40, 40};
constexpr FWColor kRed(255, 200, 40, 30);

struct Chance {
  std::mt19937 bits{7};

  int32_t From(int32_t least, int32_t most) { return std::uniform_int_distribution(least, most)(bits); }
  Point Place() { return {From(-10, 50), From(-10, 50)}; }
  Rect Area(int32_t largest) {
    const Point at = Place();
    return {at.x, at.y, at.x + From(1, largest), at.y + From(1, largest)};
  }
};

struct Sheet : ImageBuffer {
  explicit Sheet(int32_t depth = 32, const FWColor& color = kFWWhite)
      : ImageBuffer(FWRect(0, 0, kWhole.right, kWhole.bottom), depth) {
    FillRect({*this, kWhole}, kWhole, color);
  }

  void Speckle(uint32_t seed) {  // all bits, but opaque
    std::mt19937 random(seed);
    for (int32_t y = 0; y < GetHeight(); ++y) {
      for (int32_t x = 0; x < GetWidth(); ++x) Set(x, y, random() | 0xFF000000);
    }
  }
  void Set(int32_t x, int32_t y, uint32_t color) {
    FillRect({*this, kWhole}, {x, y, x + 1, y + 1}, std::bit_cast<FWColor>(color));
  }
  std::vector<uint8_t> Bytes() const {
    return {GetBaseAddress(), GetBaseAddress() + GetRowBytes() * GetHeight()};
  }
};

uint32_t At(const ImageBuffer& picture, int32_t x, int32_t y) { return picture.Row<uint32_t>(y)[x]; }

// Everything that can be drawn with a colour, at random places.
using Shape = std::function<void(const Canvas&, const FWColor&, Mix)>;
std::vector<Shape> Shapes(uint32_t seed) {
  Chance chance{std::mt19937(seed)};
  const Rect area = chance.Area(40);
  const Rect inner = area.GrownBy(-chance.From(1, 4));
  const std::vector<Point> corners{chance.Place(), chance.Place(), chance.Place(), chance.Place()};
  return {
      [=](const Canvas& c, const FWColor& color, Mix mix) { FillRect(c, area, color, mix); },
      [=](const Canvas& c, const FWColor& color, Mix mix) { FillBetween(c, area, inner, color, mix); },
      [=](const Canvas& c, const FWColor& color, Mix mix) {
        DrawLine(c, corners[0], corners[1], color, mix);
      },
      [=](const Canvas& c, const FWColor& color, Mix mix) { FrameEllipse(c, area, color, mix); },
      [=](const Canvas& c, const FWColor& color, Mix mix) { PaintEllipse(c, area, color, mix); },
      [=](const Canvas& c, const FWColor& color, Mix mix) { FramePolygon(c, corners, color, mix); },
      [=](const Canvas& c, const FWColor& color, Mix mix) { PaintPolygon(c, corners, color, mix); },
  };
}

// What a clip lets through is what the whole shape has there. To invert twice changes nothing, and to invert
// once changes all that the shape covers.
TEST(Painting, ClipsAndInvertsEveryShapeInEveryDepth) {
  for (uint32_t seed = 0; seed < 300; ++seed) {
    Chance chance{std::mt19937(seed + 1000)};
    const Rect clip = chance.Area(30);
    for (size_t i = 0; i < Shapes(seed).size(); ++i) {
      SCOPED_TRACE(testing::Message() << "seed " << seed << ", shape " << i);
      const Shape shape = Shapes(seed)[i];
      Sheet whole, cut;
      shape({whole, kWhole}, kFWBlack, Mix::replace);
      shape({cut, clip}, kFWBlack, Mix::replace);
      for (int32_t depth : {32, 8, 1}) {
        Sheet inverted(depth);
        shape({inverted, kWhole}, kFWBlack, Mix::invert);
        Sheet replaced(depth);
        shape({replaced, kWhole}, kFWBlack, Mix::replace);
        ASSERT_EQ(inverted.Bytes(), replaced.Bytes()) << depth;

        Sheet picture(depth);
        picture.Speckle(seed);
        const auto before = picture.Bytes();
        shape({picture, clip}, kRed, Mix::invert);
        shape({picture, clip}, kRed, Mix::invert);
        ASSERT_EQ(picture.Bytes(), before) << depth;
      }
      for (int32_t y = 0; y < kWhole.bottom; ++y) {
        for (int32_t x = 0; x < kWhole.right; ++x) {
          ASSERT_EQ(At(cut, x, y), clip.Contains({x, y}) ? At(whole, x, y) : ~0u) << x << ", " << y;
        }
      }
    }
  }
}

TEST(Painting, DrawsLinesThroughTheNearestPixels) {
  Chance chance;
  for (int32_t i = 0; i < 500; ++i) {
    const Point from{chance.From(0, 39), chance.From(0, 39)}, to{chance.From(0, 39), chance.From(0, 39)};
    Sheet sheet;
    DrawLine({sheet, kWhole}, from, to, kFWBlack, Mix::replace);
    const int32_t length = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y));
    int32_t found = 0;
    for (int32_t y = 0; y < 40; ++y) {
      for (int32_t x = 0; x < 40; ++x) {
        if (At(sheet, x, y) == ~0u) continue;
        ++found;
        const double cross = double(to.x - from.x) * (y - from.y) - double(to.y - from.y) * (x - from.x);
        EXPECT_LE(std::abs(cross / length), 0.5);
      }
    }
    EXPECT_EQ(found, length);
    if (length > 0) {
      EXPECT_EQ(At(sheet, from.x, from.y), 0xFF000000);
      EXPECT_EQ(At(sheet, to.x, to.y), ~0u);
    }
  }
}

TEST(Painting, BroadLinesCoverAllLinesBetweenTheirEnds) {
  Chance chance;
  for (int32_t i = 0; i < 1000; ++i) {
    const Rect from = chance.Area(3), to = chance.Area(3), clip = chance.Area(60);
    Sheet broad, many;
    DrawBroadLine({broad, clip}, from, to, kFWBlack);
    for (const Rect& end : {from, to}) FillRect({many, clip}, end, kFWBlack);
    for (int32_t y = from.top; y < from.bottom; ++y) {
      for (int32_t x = from.left; x < from.right; ++x) {
        for (int32_t endY = to.top; endY < to.bottom; ++endY) {
          for (int32_t endX = to.left; endX < to.right; ++endX) {
            DrawLine({many, clip}, {x, y}, {endX, endY}, kFWBlack, Mix::replace);
          }
        }
      }
    }
    ASSERT_EQ(broad.Bytes(), many.Bytes()) << i;
  }
}

TEST(Painting, EllipsesAreSymmetricalAndFillTheirRectangle) {
  Chance chance;
  for (int32_t i = 0; i < 200; ++i) {
    const Rect rect{3, 5, 3 + chance.From(1, 36), 5 + chance.From(1, 34)};
    Sheet framed, painted;
    FrameEllipse({framed, kWhole}, rect, kFWBlack, Mix::replace);
    PaintEllipse({painted, kWhole}, rect, kFWBlack, Mix::replace);
    Rect box;
    double area = 0;
    for (int32_t y = 0; y < 40; ++y) {
      for (int32_t x = 0; x < 40; ++x) {
        if (At(painted, x, y) == ~0u) {
          EXPECT_EQ(At(framed, x, y), ~0u);
          continue;
        }
        ++area;
        box = box.JoinedWith({x, y, x + 1, y + 1});
        EXPECT_EQ(At(painted, rect.left + rect.right - 1 - x, rect.top + rect.bottom - 1 - y), 0xFF000000);

        // The outline is what has an outside neighbour.
        const bool isEdge = At(painted, x - 1, y) == ~0u || At(painted, x + 1, y) == ~0u ||
                            At(painted, x, y - 1) == ~0u || At(painted, x, y + 1) == ~0u;
        EXPECT_EQ(At(framed, x, y) == 0xFF000000, isEdge) << x << ", " << y;
      }
    }
    EXPECT_EQ(box, rect);
    EXPECT_NEAR(area, M_PI / 4 * rect.Width() * rect.Height(), 0.6 * (rect.Width() + rect.Height()));
  }
}

// Each pixel of the destination takes the mean of as many samples as both areas together have steps.
TEST(Painting, AnEllipseWithoutASizeHasNoPixels) {
  Sheet sheet;
  const std::vector<uint8_t> before = sheet.Bytes();
  for (const Rect& rect : {Rect{10, 10, 10, 20}, {10, 10, 9, 20}, {13, 10, 10, 20}, {10, 20, 20, 19}}) {
    FrameEllipse({sheet, kWhole}, rect, kRed, Mix::replace);
    PaintEllipse({sheet, kWhole}, rect, kRed, Mix::replace);
  }
  EXPECT_EQ(sheet.Bytes(), before);
}

TEST(Painting, AveragesColorsBetweenAreasOfDifferentSize) {
  Chance chance;
  Sheet source;
  source.Speckle(1);
  source.Row<uint32_t>(11)[12] = source.Row<uint32_t>(3)[3] = 0;
  source.MakeAlphaMask();
  for (int32_t i = 0; i < 100; ++i) {
    const Rect from = chance.Area(12), to = chance.Area(12), clip = chance.Area(60);
    const bool isMasked = i % 2;
    Sheet sheet(32, kRed);
    CopyPicture({sheet, clip}, source, from, to, isMasked ? source.GetMask() : nullptr);
    for (int32_t y = 0; y < 40; ++y) {
      for (int32_t x = 0; x < 40; ++x) {
        double red = 0, count = 0;
        for (int32_t v = 0; v < from.Height(); ++v) {
          for (int32_t h = 0; h < from.Width(); ++h, ++count) {
            const Point at{from.left + ((x - to.left) * from.Width() + h) / to.Width(),
                           from.top + ((y - to.top) * from.Height() + v) / to.Height()};
            const bool isShown = kWhole.Contains(at) && !(isMasked && At(source, at.x, at.y) == 0);
            red += isShown ? At(source, at.x, at.y) >> 16 & 0xFF : kRed.red;
          }
        }
        const bool isReached = to.Contains({x, y}) && clip.Contains({x, y});
        ASSERT_NEAR(At(sheet, x, y) >> 16 & 0xFF, isReached ? red / count : kRed.red, 0.5001)
            << i << ": " << x << ", " << y;
      }
    }
  }
}

TEST(Painting, CopiesBetweenDepths) {
  Sheet colors, back;
  FillRect({colors, kWhole}, {0, 0, 10, 40}, kFWBlack);
  FillRect({colors, kWhole}, {10, 0, 20, 40}, FWColor(255, 90, 100, 110));
  for (int32_t depth : {8, 1}) {
    Sheet other(depth);
    CopyPicture({other, kWhole}, colors, kWhole, kWhole);
    CopyPicture({back, kWhole}, other, kWhole, kWhole);
    EXPECT_EQ(At(back, 5, 5), 0xFF000000);
    EXPECT_EQ(At(back, 15, 5), depth == 8 ? 0xFF646464 : 0xFF000000);
    EXPECT_EQ(At(back, 25, 5), ~0u);
  }
}

TEST(Painting, MovesPixelsWithinTheirArea) {
  Chance chance;
  for (int32_t i = 0; i < 300; ++i) {
    Sheet sheet, before;
    sheet.Speckle(2);
    before.Speckle(2);
    const Rect area = chance.Area(30), clip = chance.Area(60);
    const Point way{chance.From(-12, 12), chance.From(-12, 12)};
    MovePixels({sheet, clip}, area, way);
    const Rect moving = area.CutTo(clip).CutTo(kWhole);
    for (int32_t y = 0; y < 40; ++y) {
      for (int32_t x = 0; x < 40; ++x) {
        const Point at{x, y};
        const Point source = moving.Contains(at) && moving.Contains(at - way) ? at - way : at;
        ASSERT_EQ(At(sheet, x, y), At(before, source.x, source.y)) << i << ": " << x << ", " << y;
      }
    }
  }
}

TEST(Painting, BlendsByCoverage) {
  Sheet sheet;
  const uint8_t coverage[] = {0, 51, 255, 99, 0, 255, 51, 99};  // a fourth column is padding
  BlendColor({sheet, {0, 0, 40, 2}}, {-1, 0, 2, 2}, coverage, 4, FWColor(0, 255, 0, 55));
  EXPECT_EQ(At(sheet, 0, 0), 0xFFFFCCD7);
  EXPECT_EQ(At(sheet, 1, 0), 0xFFFF0037);
  EXPECT_EQ(At(sheet, 0, 1), 0xFFFF0037);
  EXPECT_EQ(At(sheet, 2, 0), ~0u);
}

TEST(Painting, DrawsNothingWithoutABitmap) {
  ImageBuffer nowhere;
  Sheet sheet;
  for (const Shape& shape : Shapes(1)) shape({nowhere, kWhole}, kRed, Mix::invert);
  CopyPicture({nowhere, kWhole}, sheet, kWhole, {0, 0, 7, 7});
  CopyPicture({sheet, kWhole}, nowhere, kWhole, {0, 0, 7, 7});
  MovePixels({nowhere, kWhole}, kWhole, {1, 1});
  EXPECT_EQ(sheet.Bytes(), Sheet().Bytes());
}

}  // namespace
}  // namespace desktop
