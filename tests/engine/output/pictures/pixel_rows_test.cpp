#include "engine/output/pictures/pixel_rows.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "engine/runtime/color_word.h"

namespace engine {
namespace {

using Bytes = std::vector<std::vector<int>>;

Bytes BytesOf(const std::vector<uint32_t>& row) {
  Bytes bytes;
  for (const uint32_t word : row) {
    const ColorARGB color = ColorOfWord(word);
    bytes.push_back({color.alpha, color.red, color.green, color.blue});
  }
  return bytes;
}

std::vector<uint32_t> RowOf(const std::vector<ColorARGB>& colors) {
  std::vector<uint32_t> row;
  for (const ColorARGB color : colors) row.push_back(WordOfColor(color));
  return row;
}

TEST(PixelRows, ColorsLieOverTheBackground) {
  std::vector<uint32_t> row = RowOf({{128, 255, 0, 0}, {128, 255, 0, 0}, {0, 9, 9, 9}, {255, 1, 2, 3}});
  CompositeOverBackground(row.data(), 3, kOpaqueBlack);
  EXPECT_EQ(BytesOf(row), Bytes({{255, 127, 0, 0}, {255, 127, 0, 0}, {255, 0, 0, 0}, {255, 1, 2, 3}}));
  row = RowOf({{64, 100, 200, 0}});
  CompositeOverBackground(row.data(), 1, {255, 0, 200, 100});
  EXPECT_EQ(BytesOf(row), Bytes({{255, 25, 200, 75}}));
}

TEST(PixelRows, GreysLieOverTheBackground) {
  std::vector<uint32_t> row =
      RowOf({{255, 0, 255, 0}, {255, 0, 0, 255}, {255, 255, 0, 0}, {0, 5, 5, 5}, {128, 255, 255, 255}});
  GreyOverBackground(row.data(), 5, 10);
  EXPECT_EQ(BytesOf(row), Bytes({{255, 149, 149, 149},
                                 {255, 29, 29, 29},
                                 {255, 76, 76, 76},
                                 {255, 10, 10, 10},
                                 {255, 132, 132, 132}}));
}

TEST(PixelRows, NearDepthsAreLight) {
  std::vector<uint32_t> row;
  for (const float depth : {0.0f, -1.0f, 5.0f, 10.0f, std::numeric_limits<float>::infinity(),
                            std::numeric_limits<float>::quiet_NaN()}) {
    row.push_back(std::bit_cast<uint32_t>(depth));
  }
  DepthToGrey(row.data(), 6, 0, 10);
  const std::vector<int> white = {255, 255, 255, 255}, black = {255, 0, 0, 0};
  EXPECT_EQ(BytesOf(row), Bytes({white, white, {255, 128, 128, 128}, black, black, black}));
  // Two neighbouring numbers, whose distance has no reciprocal.
  constexpr float kLeast = std::numeric_limits<float>::denorm_min();
  row = {std::bit_cast<uint32_t>(0.0f), std::bit_cast<uint32_t>(kLeast), std::bit_cast<uint32_t>(2 * kLeast)};
  DepthToGrey(row.data(), 3, 0, 2 * kLeast);
  EXPECT_EQ(BytesOf(row), Bytes({white, black, black}));
}

}  // namespace
}  // namespace engine
