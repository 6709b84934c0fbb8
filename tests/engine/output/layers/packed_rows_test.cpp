#include "engine/output/layers/packed_rows.h"

#include <gtest/gtest.h>

#include <random>

#include "common/packed_row.h"
#include "tests/support/layered_picture.h"

namespace engine {
namespace {

std::string Packed(const std::string& row) {
  std::string packed(size_t(PackedRowLimit(int64_t(row.size()))), '\0');
  auto* const start = reinterpret_cast<uint8_t*>(packed.data());
  const uint8_t* end = PackRow(reinterpret_cast<const uint8_t*>(row.data()), int64_t(row.size()), start);
  packed.resize(size_t(end - start));
  return packed;
}

TEST(PackedRows, TwoEqualBytesMakeARun) {
  const std::string runOf128(128, 'a');
  const struct {
    std::string row, packed;
  } cases[] = {
      {"a", std::string("\0a", 2)},
      {"aaaaa",
       "\xFC"
       "a"},
      {"abc", "\2abc"},
      {"aab", std::string("\xFF"
                          "a\0b",
                          4)},
      {"abb", std::string("\0a\xFF"
                          "b",
                          4)},
      {runOf128 + "a", std::string("\x81"
                                   "a\0a",
                                   4)},
  };
  for (const auto& [row, packed] : cases) EXPECT_EQ(Packed(row), packed) << row;
}

TEST(PackedRows, EveryRowFitsAndIsUnpackedByOthers) {
  std::mt19937 random(1);
  for (int width = 1; width < 700; ++width) {
    std::string pairs, noise;
    for (int i = 0; i < width; ++i) {
      pairs += "aab"[i % 3];  // takes more room than any other row
      noise += char(random() % 3 == 0 ? random() : i / 50);
    }
    for (const std::string& row : {pairs, noise}) {
      const std::string packed = Packed(row);
      ASSERT_LE(int64_t(packed.size()), PackedRowLimit(width));
      ASSERT_EQ(test_support::UnpackBits(packed), row);
    }
  }
}

}  // namespace
}  // namespace engine
