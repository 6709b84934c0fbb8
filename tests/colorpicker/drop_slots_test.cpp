#include "colorpicker/drop_slots.h"

#include <gtest/gtest.h>

// Two pages of 100 x 80, side by side or one below the other.
TEST(DropSlotsTest, ThePlaceTellsOrderAndArrangement) {
  const std::vector<FWRect> row = {FWRect(7, 40, 107, 120), FWRect(109, 40, 209, 120)};
  const std::vector<FWRect> column = {FWRect(7, 40, 107, 120), FWRect(7, 122, 107, 202)};
  const struct {
    const char* place;
    FWPoint point;
    bool isRow;
    PickerDropSlot slot;
  } cases[] = {
      {"left half of the first", {80, 30}, true, {0, false, FWRect(0, 37, 12, 123)}},
      {"right half of the first", {80, 90}, true, {1, false, FWRect(102, 37, 114, 123)}},
      {"right half of the last", {80, 190}, true, {2, false, FWRect(204, 37, 216, 123)}},
      {"top of the second", {45, 159}, true, {1, true, FWRect(106, 33, 212, 45)}},
      {"bottom of the first", {118, 57}, true, {1, true, FWRect(4, 115, 110, 127)}},
      {"upper half of the first", {60, 57}, false, {0, true, FWRect(4, 33, 110, 45)}},
      {"lower half of the last", {190, 57}, false, {2, true, FWRect(4, 197, 110, 209)}},
      {"left edge of the second", {162, 10}, false, {1, false, FWRect(0, 119, 12, 205)}},
      {"right edge of the second", {162, 105}, false, {2, false, FWRect(102, 119, 114, 205)}},
  };
  for (const auto& each : cases)
    EXPECT_EQ(FindDropSlot(each.point, each.isRow ? row : column, each.isRow, 32), each.slot) << each.place;
  EXPECT_EQ(FindDropSlot({20, 30}, row, true, 32), std::nullopt);
  EXPECT_EQ(FindDropSlot({80, 30}, {}, true, 32), std::nullopt);
}
