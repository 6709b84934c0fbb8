#include "framework/controls/outline/outline_rows.h"

#include <gtest/gtest.h>

#include "tests/framework/controls/outline_items.h"

using test_support::OutlineItem;

static std::string Show(const OutlineRow& row) { return row.lines + std::string(row.item->GetName().View()); }

TEST(OutlineRows, AreTheSameBothWays) {
  OutlineItem forest("");
  test_support::Fill(forest, {"a", " b", "  c", "   d", "  e", " f", "  g", "h", " i", "j"});
  forest.Get(1)->isExpanded = false;
  const std::vector<std::string> expected{"a", "Tb", "ITc", "IILd", "ILe", "Lf", " Lg", "h", "j"};

  OutlineRow row(forest.Get(0), 0), last;
  for (const std::string& each : expected) {
    ASSERT_TRUE(row.item);
    EXPECT_EQ(Show(row), each);
    last = row;
    row = NextOutlineRow(row);
  }
  EXPECT_FALSE(row.item);
  for (auto each = expected.rbegin(); each != expected.rend(); ++each) {
    ASSERT_TRUE(last.item);
    EXPECT_EQ(Show(last), *each);
    last = PreviousOutlineRow(last, forest.Get(0));
  }
  EXPECT_FALSE(last.item);
}

TEST(OutlineRows, GoDeeperThanTheirLines) {
  OutlineItem forest("");
  OutlineItem* container = &forest;
  for (int32_t level = 0; level < 150; ++level) container = &container->Add("x");
  OutlineRow row(forest.Get(0), 0);
  for (int32_t depth = 0; depth < 150; ++depth, row = NextOutlineRow(row)) {
    ASSERT_TRUE(row.item);
    EXPECT_EQ(row.depth, depth);
    EXPECT_EQ(row.lines.size(), size_t(std::min(depth, 99)));
  }
  EXPECT_FALSE(row.item);
}
