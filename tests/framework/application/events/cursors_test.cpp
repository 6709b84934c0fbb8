#include <gtest/gtest.h>

#include <fstream>

#include "common/four_char_code.h"
#include "framework/application/events/input.h"
#include "framework/foundation/resources/resource_icons.h"
#include "framework/foundation/streams/stream.h"
#include "tests/support/fixtures.h"
#include "tests/support/opened_resources.h"

namespace {

const std::string kListing = test_support::FixturePath("../../../resources/cursors.txt");

struct Cursors : testing::Test {
  const test_support::OpenedResources resources{resource_builder::MakeResources({kListing})};
};

std::string Show(const ImageBuffer& picture, int32_t row) {
  std::string text;
  for (int32_t x = 0; x < picture.GetWidth(); ++x) {
    const uint32_t pixel = picture.Row<uint32_t>(row)[x];
    text += pixel == 0xFF000000 ? 'x' : pixel == 0xFFFFFFFF ? 'o' : pixel >> 24 == 0 ? '.' : '?';
  }
  return text;
}

TEST_F(Cursors, LookAsTheyAreListed) {
  std::ifstream listing(kListing);
  FWCursorHandle cursor = nullptr;
  int32_t row = 0, rowCount = 0;
  for (std::string line; std::getline(listing, line);) {
    int id, h, v;
    if (std::sscanf(line.c_str(), "crsr %d", &id) == 1) {
      FWDestroyCursor(cursor);
      cursor = FWLoadColorCursor(id);
      ASSERT_TRUE(cursor) << line;
      row = 0;
    } else if (std::sscanf(line.c_str(), " hot spot = %d %d", &h, &v) == 2) {
      EXPECT_EQ(cursor->hotSpot, (desktop::Point{h, v}));
    } else if (line.size() == 18 && line.find_first_not_of(" .xo") == line.npos) {
      EXPECT_EQ(Show(cursor->picture, row), line.substr(2)) << id;
      ++row, ++rowCount;
    }
  }
  FWDestroyCursor(cursor);
  EXPECT_GE(rowCount, 16 * 3);
}

TEST_F(Cursors, AreNullWhenMissingOrDamaged) {
  EXPECT_EQ(FWLoadColorCursor(999), nullptr);
  FWSetCursorHandle(nullptr);
  FWDestroyCursor(nullptr);

  const FWResourceBuffer sound(FourCC("crsr"), 1000);
  ASSERT_GT(sound.GetSize(), 0);
  for (int32_t size = 0; size < sound.GetSize(); ++size) {
    const std::vector<uint8_t> cut(sound.GetData(), sound.GetData() + size);
    ImageBuffer picture;
    EXPECT_THROW(ReadColorCursor(cut, picture), FWReadFailedException) << size;
  }
}

}  // namespace
