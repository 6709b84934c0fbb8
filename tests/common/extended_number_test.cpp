#include "common/extended_number.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <random>

#include "tests/support/stored_bytes.h"

namespace {

using test_support::StoredBytes;

constexpr double kInfinity = std::numeric_limits<double>::infinity();

double FromProcessors(long double number) {
  return FWExtended12ToDouble(reinterpret_cast<const uint8_t*>(StoredBytes().Extended(number).bytes.data()));
}

TEST(ExtendedNumber, ReadsWhatTheProcessorWrites) {
  std::mt19937_64 random(1);
  for (int i = 0; i < 10000; ++i) {
    const long double number =
        std::ldexp((long double)(random() | 1ull << 63), int(random() % 2000) - 1060) * (i % 2 ? -1 : 1);
    ASSERT_EQ(FromProcessors(number), double(number));
  }
  EXPECT_EQ(FromProcessors(M_PIl), M_PI);
  EXPECT_EQ(FromProcessors(1e4000L), kInfinity);
  EXPECT_EQ(FromProcessors(-std::numeric_limits<long double>::infinity()), -kInfinity);
  EXPECT_FALSE(std::signbit(FromProcessors(-0.0L)));
}

TEST(ExtendedNumber, WritesWhatTheProcessorDoes) {
  std::mt19937_64 random(1);
  for (int i = 0; i < 10000; ++i) {
    const double value = std::bit_cast<double>(random());
    if (!std::isfinite(value)) continue;
    const long double number = value;
    uint8_t expected[10], stored[10], padded[12];
    std::memcpy(expected, &number, sizeof expected);
    std::ranges::reverse(expected);
    FWDoubleToExtended(value, stored);
    ASSERT_EQ(std::memcmp(stored, expected, sizeof stored), 0) << value;
    ASSERT_EQ(FWExtendedToDouble(stored), value);
    FWDoubleToExtended12(value, padded);
    ASSERT_EQ(std::string(padded, padded + 12), StoredBytes().Extended(number).bytes) << value;
  }
}

TEST(ExtendedNumber, HasNoMantissaWhereItIsNotFinite) {
  const struct {
    double value;
    uint16_t signAndExponent;
  } cases[] = {{-0.0, 0}, {kInfinity, 0x7FFF}, {-kInfinity, 0xFFFF}, {std::nan(""), 0x7FFF}};
  for (const auto& [value, signAndExponent] : cases) {
    uint8_t stored[10];
    FWDoubleToExtended(value, stored);
    EXPECT_EQ(std::string(stored, stored + 10), StoredBytes().Put(signAndExponent, uint64_t(0)).bytes)
        << value;
  }
}

}  // namespace
