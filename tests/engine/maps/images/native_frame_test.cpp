#include "engine/maps/images/native_frame.h"

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/color_word.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

class NativeFrames : public EngineFiles {
 protected:
  // A row of three pixels with alpha, without runs, behind a palette of one colour.
  std::vector<ColorARGB> Row(uint16_t backgroundIndex, bool overBackground) {
    test_support::StoredBytes stored;
    stored.Put(0.f, uint64_t(0), uint8_t(24), uint8_t(0), uint16_t(0), uint16_t(0), uint16_t(1), uint16_t(3));
    stored.Put(uint8_t(0), uint8_t(8), uint32_t(12), uint16_t(1), backgroundIndex).Raw("\x64\xC8\x14");
    folder.Write("frame", stored.Raw(std::string("\0abc\x40\x80\x40\xFF\xFFxyz", 12)).bytes);
    FileSpec* file = Spec("frame");
    BfioOpenRead(file);
    const NativeFrame picture = ReadNativeFrame(file);
    uint32_t row[3];
    ReadNativeRow(file, picture, overBackground, row);
    EXPECT_EQ(BfioTell(file), picture.end);
    BfioCloseRead(file);
    return {ColorOfWord(row[0]), ColorOfWord(row[1]), ColorOfWord(row[2])};
  }
};

TEST_F(NativeFrames, LieOverTheirBackground) {
  using Colors = std::vector<ColorARGB>;
  constexpr ColorARGB kQuarter{64, 128, 64, 255}, kOpaque{255, 'x', 'y', 'z'};
  EXPECT_EQ(Row(0, false), (Colors{{0, 'a', 'b', 'c'}, kQuarter, kOpaque}));
  EXPECT_EQ(Row(0, true), (Colors{{255, 100, 200, 20}, {255, 107, 166, 78}, kOpaque}));
  EXPECT_EQ(Row(1, true), (Colors{{}, {255, 32, 16, 63}, kOpaque}));  // a colour that does not exist
}

}  // namespace
}  // namespace engine
