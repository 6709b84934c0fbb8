#include "tests/slave/strips/strips_fixture.h"
#include "tests/support/stored_bytes.h"

namespace {

struct Window {
  int16_t left = 0, right = 9, bottom = 0, top = 0;
};

// An image of some rows, counted from the bottom one. They differ in what they hold and in their lengths.
std::string Image(const Window& window, int firstRow) {
  test_support::StoredBytes header, table;
  for (int i = 0; i < 2; ++i) header.Put(window.left, window.right, window.bottom, window.top);
  header.Raw(std::string(724, 'h'));
  std::string rows;
  const int height = window.top - window.bottom + 1;
  for (int row = firstRow; row < firstRow + height; ++row) {
    table.Put(uint32_t(740 + 4 * height + int(rows.size())));
    rows += std::string(size_t(row % 16), char(row));
  }
  return header.bytes + table.bytes + rows;
}

class RpfStrips : public StripsFixture {
 protected:
  RpfStrips() {
    folder.Write("img_0.rpf", Image({.top = 2}, 8));
    folder.Write("img_1.rpf", Image({.top = 4}, 3));
    folder.Write("img_2.rpf", Image({.top = 1}, 1));
  }
  const std::vector<std::string> strips = {"img_0.rpf", "img_1.rpf", "img_2.rpf"};
};

TEST_F(RpfStrips, JoinToTheWholeImage) {
  EXPECT_EQ(JoinOrWhyNot(strips), "");
  EXPECT_EQ(folder.Read("joined/img.rpf"), Image({.top = 9}, 1));
}

TEST_F(RpfStrips, ThatDontFitAreRefused) {
  const std::string unreadable = "Error Stitching RPF: can't read img_1.rpf";
  const std::string sound = folder.Read("img_1.rpf");
  std::string strayRow = sound;
  strayRow[740 + 4] = 1;
  const std::pair<std::string, std::string> cases[] = {
      {Image({.right = 8, .top = 4}, 3), "Error Stitching RPF: all fragments should have same width"},
      {Image({.left = 1, .top = 4}, 3), "Error Stitching RPF: all fragments should have same width"},
      {Image({.top = 32765}, 0), unreadable},  // one row too many
      {Image({.bottom = 1}, 3), unreadable},
      {strayRow, unreadable},
      {sound.substr(0, 759), unreadable},
      {sound.substr(0, 5), unreadable},
      {"", unreadable},
  };
  for (const auto& [strip, message] : cases) {
    folder.Write("img_1.rpf", strip);
    EXPECT_EQ(JoinOrWhyNot(strips), message);
  }
}

}  // namespace
