#include <gtest/gtest.h>

#include <random>

#include "common/four_char_code.h"
#include "framework/foundation/pictures/mac_color_tables.h"
#include "framework/foundation/resources/resource_icons.h"
#include "framework/foundation/resources/resource_picture.h"
#include "framework/foundation/streams/stream.h"
#include "tests/support/fixtures.h"
#include "tests/support/recorded_alerts.h"
#include "tests/support/stored_bytes.h"

namespace {

using test_support::StoredBytes;
using Reader = void(Bytes, ImageBuffer&);

Bytes BytesOf(const std::string& text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// One letter for each pixel, a space for a transparent one; rows end with a bar.
std::string Show(const ImageBuffer& image) {
  std::string text;
  for (int32_t y = 0; y < image.GetHeight(); ++y) {
    for (int32_t x = 0; x < image.GetWidth(); ++x) {
      const uint32_t pixel = image.Row<uint32_t>(y)[x], color = pixel & 0xFFFFFF;
      const char letter = color == 0xFF0000   ? 'R'
                          : color == 0x00FF00 ? 'G'
                          : color == 0x0000FF ? 'B'
                          : color == 0        ? '#'
                          : color == 0xFFFFFF ? '.'
                                              : '?';
      text += pixel >> 24 == 0 ? ' ' : pixel >> 24 == 255 ? letter : '~';
    }
    text += '|';
  }
  return text;
}

std::string Show(Reader* read, const std::string& resource) {
  ImageBuffer image;
  try {
    read(BytesOf(resource), image);
  } catch (const FWReadFailedException&) {
    return "damaged";
  }
  return Show(image);
}

StoredBytes& PutRect(StoredBytes& bytes, int left, int top, int right, int bottom) {
  return bytes.Put(int16_t(top), int16_t(left), int16_t(bottom), int16_t(right));
}

// The header of a pixel map, without the address in front.
void PutMap(StoredBytes& bytes, int width, int height, int rowBytes, int pixelBits, int packType = 0,
            uint32_t tableOffset = 0) {
  bytes.Put(uint16_t(rowBytes | 0x8000));
  PutRect(bytes, 0, 0, width, height).Put(uint16_t(0), uint16_t(packType)).Put(0u, 0u, 0u, uint16_t(0));
  bytes.Put(uint16_t(pixelBits), uint16_t(3), uint16_t(8), 0u, tableOffset, 0u);
}

void PutColors(StoredBytes& bytes, const std::vector<std::pair<int, uint32_t>>& colors) {
  bytes.Put(0u, uint16_t(0), uint16_t(colors.size() - 1));
  for (const auto& [number, color] : colors) {
    bytes.Put(uint16_t(number), uint16_t(color >> 16 << 8), uint16_t(color & 0xFF00), uint16_t(color << 8));
  }
}

// ---- Pictures ----

StoredBytes Pict(int left, int top, int right, int bottom) {
  StoredBytes pict;
  pict.Put(uint16_t(0));
  return PutRect(pict, left, top, right, bottom).Put(0x001102FFu, uint16_t(0x0C00)).Repeat(6, 0u);
}

std::string ShowPict(StoredBytes& pict) { return Show(ReadPicture, pict.Put(uint16_t(0x00FF)).bytes); }

void PutTarget(StoredBytes& pict, int left, int top, int right, int bottom, int mode) {
  PutRect(PutRect(pict, 0, 0, 1, 1), left, top, right, bottom).Put(uint16_t(mode));
}

TEST(ResourcePicture, PixelsAreClippedToTheFrame) {
  // 5 x 3 pixels in a frame of 3 x 3, whose corner lies at 10, 20.
  const auto draw = [](int left, int top, int height, int mode) {
    StoredBytes pict = Pict(10, 20, 13, 23);
    pict.Put(uint16_t(0x0098));
    PutMap(pict, 5, 3, 8, 8);
    PutColors(pict, {{9, 0xFF0000}, {9, 0x00FF00}, {9, 0x0000FF}, {9, 0xFFFFFF}, {9, 0}});
    PutTarget(pict, left, top, left + 5, top + height, mode);
    for (int row = 0; row < 3; ++row) {
      pict.Put(uint8_t(8), int8_t(4), uint8_t(row), uint8_t(1), uint8_t(2), uint8_t(3), uint8_t(4),
               int8_t(-2));
      pict.Put(uint8_t(0));
    }
    if (pict.bytes.size() % 2 != 0) pict.Put(uint8_t(0));
    return ShowPict(pict);
  };
  EXPECT_EQ(draw(10, 20, 3, 0), "RGB|GGB|BGB|");
  EXPECT_EQ(draw(8, 19, 3, 64), "B.#|B.#|   |");
  EXPECT_EQ(draw(12, 22, 3, 0), "   |   |  R|");
  EXPECT_EQ(draw(10, 20, 1, 0), "RGB|   |   |");
  EXPECT_EQ(draw(-30000, 20, 3, 0), "   |   |   |");
  EXPECT_EQ(draw(10, 20, 3, 1), "   |   |   |");  // mixed with what is there
}

// A map far wider than the frame, and then one of colours in each way of storing them.
TEST(ResourcePicture, RowsOfEveryStorageAreRead) {
  StoredBytes wide = Pict(0, 0, 1, 1);
  wide.Put(uint16_t(0x0098));
  PutMap(wide, 5000, 1, 5000, 8);
  PutColors(wide, {{0, 0xFF0000}});
  PutTarget(wide, 0, 0, 5000, 1, 0);
  wide.Put(uint16_t(80));
  for (int i = 0; i < 40; ++i) wide.Put(int8_t(-127), uint8_t(0));
  EXPECT_EQ(ShowPict(wide), "R|");

  const auto draw = [](int rowBytes, int pixelBits, int packType, const std::string& rows) {
    StoredBytes pict = Pict(0, 0, 4, 1);
    pict.Put(uint16_t(0x009A), 255u);
    PutMap(pict, 4, 1, rowBytes, pixelBits, packType);
    PutTarget(pict, 0, 0, 4, 1, 0);
    pict.Raw(rows).Raw(std::string(pict.bytes.size() % 2, '\0'));
    return ShowPict(pict);
  };
  using namespace std::string_literals;
  EXPECT_EQ(draw(16, 32, 1, "\0\xFF\0\0\0\0\xFF\0\0\0\0\xFF\0\xFF\xFF\xFF"s), "RGB.|");
  EXPECT_EQ(draw(16, 32, 2, "\xFF\0\0\0\xFF\0\0\0\xFF\xFF\xFF\xFF"s), "RGB.|");
  EXPECT_EQ(draw(16, 32, 4, "\x0D\x0B\xFF\0\0\xFF\0\xFF\0\xFF\0\0\xFF\xFF"s), "RGB.|");
  EXPECT_EQ(draw(8, 16, 1, "\x7C\0\x03\xE0\0\x1F\x7F\xFF"s), "RGB.|");
  EXPECT_EQ(draw(8, 16, 3, "\x08\xFF\x7C\0\x01\0\x1F\x7F\xFF"s), "RRB.|");
  EXPECT_EQ(draw(8, 24, 0, "\0\0"s), "damaged");
}

TEST(ResourcePicture, BitmapsWithoutColorTableAreBlackAndWhite) {
  const auto draw = [](uint16_t opcode, const std::string& row) {
    StoredBytes pict = Pict(0, 0, 16, 1);
    pict.Put(opcode, uint16_t(8));
    PutRect(pict, 0, 0, 16, 1);
    PutTarget(pict, 0, 0, 16, 1, 0);
    return ShowPict(pict.Raw(row));
  };
  using namespace std::string_literals;
  EXPECT_EQ(draw(0x0090, "\x80\x01\0\0\0\0\0\0"s), "#..............#|");
  EXPECT_EQ(draw(0x0098, "\x05\x01\x80\x01\xFB\0"s), "#..............#|");
}

// After each kind of instruction that is passed over, the pixel behind it still appears.
TEST(ResourcePicture, OtherInstructionsArePassedOver) {
  const auto number = [](auto value) { return StoredBytes().Put(value).bytes; };
  const auto zeros = [](size_t count) { return std::string(count, '\0'); };
  StoredBytes pattern;
  pattern.Put(uint16_t(1)).Repeat(3, 0u);
  PutMap(pattern, 8, 2, 8, 8);
  PutColors(pattern, {{0, 0}});
  pattern.Raw("\2\xF9\1\2\xF9\1");
  const struct {
    uint16_t opcode;
    std::string data;
  } cases[] = {
      {0x0001, number(uint16_t(10)) + zeros(8)},
      {0x0004, "x"},
      {0x0012, pattern.bytes},
      {0x0013, number(uint16_t(2)) + zeros(14)},
      {0x0028, zeros(4) + "\3abc"},
      {0x002B, zeros(2) + "\2ab"},
      {0x002C, number(uint16_t(5)) + zeros(2) + "\2ab"},
      {0x0070, number(uint16_t(12)) + zeros(10)},
      {0x00A1, zeros(2) + number(uint16_t(3)) + "abc"},
      {0x00D0, number(3u) + "abc"},
      {0x0150, zeros(2)},
      {0x02FF, zeros(2)},
      {0x0C01, zeros(24)},
      {0x8001, ""},
      {0x8201, number(5u) + "abcde"},
  };
  for (const auto& test : cases) {
    StoredBytes pict = Pict(0, 0, 1, 1);
    pict.Put(test.opcode).Raw(test.data).Raw(zeros(test.data.size() % 2));
    pict.Put(uint16_t(0x009A), 0u);
    PutMap(pict, 1, 1, 4, 32);
    PutTarget(pict, 0, 0, 1, 1, 0);
    EXPECT_EQ(ShowPict(pict.Put(0x00FF0000u)), "R|") << std::hex << test.opcode;
  }
  // A region smaller than its own size.
  StoredBytes region = Pict(0, 0, 1, 1);
  region.Put(uint16_t(0x0001), uint16_t(1)).Repeat(40000, uint16_t(0));
  EXPECT_EQ(ShowPict(region), "damaged");
}

// ---- Icons ----

TEST(ResourceIcons, IconsOfEveryDepthTakeTheMaskOfTheirFamily) {
  // The top row is set in the bits; the mask shows the first two rows but for their last pixel.
  StoredBytes bits, indexes, halfIndexes;
  bits.Put(uint16_t(0xFFF0)).Repeat(11, uint16_t(0)).Put(uint16_t(0xFFE0), uint16_t(0xFFE0));
  bits.Repeat(10, uint16_t(0));
  for (int i = 0; i < 144; ++i) indexes.Put(uint8_t(i % 2 != 0 ? 255 : 0));
  halfIndexes.Repeat(72, uint8_t(0xF1));
  const auto shown = [&](uint32_t kind, const StoredBytes& icon, const std::string& mask) {
    ImageBuffer image;
    ReadIcon(*FindIconKind(kind), BytesOf(icon.bytes), BytesOf(mask), image);
    return Show(image).substr(0, 39);
  };
  EXPECT_EQ(shown(FourCC("icm#"), bits, bits.bytes), "########### |........... |            |");
  EXPECT_EQ(shown(FourCC("icm8"), indexes, bits.bytes), ".#.#.#.#.#. |.#.#.#.#.#. |            |");
  EXPECT_EQ(shown(FourCC("icm8"), indexes, ""), ".#.#.#.#.#.#|.#.#.#.#.#.#|.#.#.#.#.#.#|");
  EXPECT_EQ(shown(FourCC("icm4"), halfIndexes, ""), "#?#?#?#?#?#?|#?#?#?#?#?#?|#?#?#?#?#?#?|");
  EXPECT_THROW(shown(FourCC("icm8"), indexes, "short"), FWReadFailedException);
  EXPECT_EQ(FindIconKind(FourCC("PICT")), nullptr);
}

TEST(ResourceIcons, TheSystemPaletteHasACubeAndRamps) {
  const auto color = [](int index) {
    const PictColor entry = MacColors256()[size_t(index)];
    return entry.red << 16 | entry.green << 8 | entry.blue;
  };
  EXPECT_EQ(color(0), 0xFFFFFF);
  EXPECT_EQ(color(1), 0xFFFFCC);
  EXPECT_EQ(color(36), 0xCCFFFF);
  EXPECT_EQ(color(214), 0x000033);
  EXPECT_EQ(color(215), 0xEE0000);
  EXPECT_EQ(color(234), 0x001100);
  EXPECT_EQ(color(235), 0x0000EE);
  EXPECT_EQ(color(254), 0x111111);
  EXPECT_EQ(color(255), 0);
}

std::string Argb(uint32_t width, uint32_t height, const std::string& runs) {
  return StoredBytes().Put(width, height).Raw(runs).bytes;
}

TEST(ResourceIcons, ArgbImagesAreRuns) {
  using namespace std::string_literals;
  const std::string red = "\xFF\xFF\0\0"s, green = "\xFF\0\xFF\0"s, clear = "\0\0\0\0"s;
  EXPECT_EQ(Show(ReadArgbImage, Argb(2, 2, "\3" + red)), "RR|RR|");
  EXPECT_EQ(Show(ReadArgbImage, Argb(3, 2, "\x82" + red + green + clear + "\x7F" + green)), "RG |GGG|");
  EXPECT_EQ(Show(ReadArgbImage, Argb(2, 2, "\2" + red)), "damaged");
  EXPECT_EQ(Show(ReadArgbImage, Argb(0, 0, "")), "");
  // Sizes that no rectangle holds, or no data of that length.
  EXPECT_EQ(Show(ReadArgbImage, Argb(0x10001, 1, "\3" + red)), "damaged");
  EXPECT_EQ(Show(ReadArgbImage, Argb(0xFFFFFFFF, 0xFFFFFFFF, "\3" + red)), "damaged");
  EXPECT_EQ(Show(ReadArgbImage, Argb(32767, 32767, "\x7F" + red)), "damaged");
}

std::string ColorIcon(int width, int rowBytes, int pixelBits, const std::string& rows) {
  StoredBytes icon;
  icon.Put(0u);
  PutMap(icon, width, 2, rowBytes, pixelBits);
  icon.Put(0u, uint16_t(2)).Repeat(3, 0u).Put(uint16_t(2)).Repeat(3, 0u);
  icon.Put(uint16_t(0xFFFF), uint16_t(0x4000), 0x12345678u);  // mask, bits
  PutColors(icon, {{3, 0xFF0000}, {1, 0x00FF00}, {0, 0x0000FF}, {99, 0}});
  return icon.Raw(rows).bytes;
}

TEST(ResourceIcons, ColorIconsHaveATableByNumbersAndAMask) {
  using namespace std::string_literals;
  EXPECT_EQ(Show(ReadColorIcon, ColorIcon(3, 2, 2, "\xD0\0\xD0\0"s)), "RGB| G |");
  EXPECT_EQ(Show(ReadColorIcon, ColorIcon(3, 4, 8, "\3\1\0\7\3\1\0\7"s)), "RGB| G |");
  EXPECT_EQ(Show(ReadColorIcon, ColorIcon(3, 4, 8, "\3\1\0\7\3\1\0"s)), "damaged");
  EXPECT_EQ(Show(ReadColorIcon, ColorIcon(30, 4, 8, std::string(60, '\0'))), "damaged");
  EXPECT_EQ(Show(ReadColorIcon, ColorIcon(-3, 4, 8, std::string(60, '\0'))), "damaged");

  const test_support::RecordedAlerts alerts;
  EXPECT_EQ(Show(ReadColorIcon, ColorIcon(1, 4, 32, "\7\xFF\0\0\7\0\0\xFF"s)), "R| |");
  EXPECT_TRUE(alerts.LastIsFrom("DiskImage", 1851));
}

std::string ColorPattern(uint32_t mapPlace, uint32_t tablePlace) {
  constexpr uint32_t kTable = 78, kRows = 102;
  StoredBytes pattern;
  pattern.Put(uint16_t(1), mapPlace, kRows).Repeat(18, uint8_t(0)).Put(0u);
  PutMap(pattern, 3, 1, 2, 4, 0, tablePlace == 0 ? kTable : tablePlace);
  PutColors(pattern, {{7, 0xFF0000}, {7, 0x00FF00}});
  return pattern.Put(uint16_t(0x0120)).bytes;
}

TEST(ResourceIcons, PatternsAreBitsOneColorOrAPixelMap) {
  StoredBytes bits, color;
  bits.Put(uint16_t(0)).Repeat(14, uint8_t(0)).Put(0x80FF000000000001ull);
  color.Put(uint16_t(2)).Repeat(14, uint8_t(0)).Put(uint16_t(0xFF12), uint16_t(0), uint16_t(0x00FF));
  EXPECT_EQ(Show(ReadPixelPattern, bits.bytes).substr(0, 27), "#.......|########|........|");
  EXPECT_EQ(Show(ReadPixelPattern, color.bytes).substr(63), "RRRRRRRR|");
  EXPECT_EQ(Show(ReadPixelPattern, ColorPattern(28, 0)), "RG#|");
  EXPECT_EQ(Show(ReadPixelPattern, ColorPattern(0xFFFFFFF0, 0)), "damaged");
  EXPECT_EQ(Show(ReadPixelPattern, ColorPattern(28, 0xFFFFFFF0)), "damaged");
}

// ---- Damage ----

// For the sanitizers, which see every access out of bounds.
TEST(ResourcePicture, DamagedOnesAreReadWithinTheirBounds) {
  const struct {
    Reader* read;
    std::string resource;
  } samples[] = {
      {ReadPicture, test_support::FixtureBytes("rgba8.pict").substr(512)},
      {ReadPicture, test_support::FixtureBytes("palette.pict").substr(512)},
      {ReadArgbImage, Argb(3, 2, "\x81" + std::string(8, '\xFF') + "\x7F" + std::string(4, '\xFF'))},
      {ReadColorIcon, ColorIcon(3, 4, 8, std::string(8, '\1'))},
      {ReadPixelPattern, ColorPattern(28, 0)},
  };
  const test_support::RecordedAlerts alerts;
  std::minstd_rand random;
  for (const auto& [read, resource] : samples) {
    ASSERT_NE(Show(read, resource), "damaged");
    for (size_t size = 0; size < resource.size(); ++size) {
      EXPECT_EQ(Show(read, resource.substr(0, size)), "damaged") << size << " of " << resource.size();
    }
    for (int i = 0; i < 3000; ++i) {
      std::string flipped = resource;
      for (int flips = 0; flips <= i % 3; ++flips) {
        // Most of what matters lies in front.
        const size_t place =
            random() % (i % 2 != 0 ? std::min<size_t>(resource.size(), 160) : resource.size());
        flipped[place] = char(flipped[place] ^ 1 << random() % 8);
      }
      ImageBuffer image;
      try {
        read(BytesOf(flipped), image);
      } catch (const FWReadFailedException&) {
      }
    }
  }
}

}  // namespace
