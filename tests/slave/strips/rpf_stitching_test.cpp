#include "tests/slave/strips/strips_fixture.h"
#include "tests/support/stored_bytes.h"

namespace {

using test_support::StoredBytes;

struct Window {
  int16_t left = 0, right = 9, bottom = 0, top = 0;
};

// An image of some rows, counted from the bottom one. They differ in what they hold and in their lengths.
std::string Image(const Window& window, int firstRow) {
  StoredBytes header, table;
  for (int i = 0; i < 2; ++i) header.Put(window.left, window.right, window.bottom, window.top);
  header.Put(0, uint16_t(2), uint16_t(1), uint16_t(0)).Raw(std::string(714, 'h'));  // two colours, one matte
  std::string rows;
  const int height = window.top - window.bottom + 1;
  for (int row = firstRow; row < firstRow + height; ++row) {
    table.Put(uint32_t(740 + 4 * height + int(rows.size())));
    const std::string channel(size_t(row % 16), char(row));
    for (int i = 0; i < 3; ++i) rows += StoredBytes().Put(uint16_t(channel.size())).Raw(channel).bytes;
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
  };
  for (const auto& [strip, message] : cases) {
    folder.Write("img_1.rpf", strip);
    EXPECT_EQ(JoinOrWhyNot(strips), message);
  }
  for (size_t length = 0; length < sound.size(); ++length) {
    folder.Write("img_1.rpf", sound.substr(0, length));
    ASSERT_EQ(JoinOrWhyNot(strips), unreadable) << length;
  }
  for (size_t place = 0; place < sound.size(); place += place == 25 ? 715 : 1) {  // nobody reads these
    std::string damaged = sound;
    damaged[place] = char(~damaged[place]);
    folder.Write("img_1.rpf", damaged);
    if (JoinOrWhyNot(strips).empty()) std::filesystem::remove(folder / "joined/img.rpf");
  }
}

}  // namespace
