#include "common/pstring.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <random>
#include <string>
#include <thread>

namespace {

PString Pascal(const std::string& text) { return CToPString(text.c_str()); }

TEST(PString, LongTextsAreCut) {
  const std::string digits = "0123456789";
  EXPECT_EQ(Pascal(std::string(300, 'x')).View(), std::string(255, 'x'));

  PString text = Pascal(std::string(250, 'x'));
  EXPECT_EQ(AppendPString(&text, Pascal(digits)).View(), std::string(250, 'x') + "01234");
  AppendCharToPString(text, 'y');
  EXPECT_EQ(text.length, 255);

  const PString full = Pascal(std::string(255, 'x'));
  EXPECT_EQ(PStringInsertCopy(Pascal(digits), full, 3).View(), "xx" + digits + std::string(243, 'x'));
  EXPECT_EQ(PStringInsertCopy(Pascal(digits), full, 255).View(), std::string(245, 'x') + digits);
  EXPECT_EQ(ConcatPStrings(Pascal(digits), full, full).View(), digits + std::string(245, 'x'));
}

TEST(PString, TurnsIntoACStringAndBackInItsOwnBuffer) {
  char buffer[256];
  std::memset(buffer, 'x', sizeof buffer);  // full, without a zero
  CToPStringInPlace(buffer);
  EXPECT_EQ(uint8_t(buffer[0]), 255);
  PToCStringInPlace(buffer);
  EXPECT_EQ(buffer, std::string(255, 'x'));
}

TEST(PString, Searches) {
  const PString text = Pascal("xxabab"), empty;
  EXPECT_EQ(PStringFind(Pascal("ab"), text), 3);
  EXPECT_EQ(PStringFind(Pascal("ab"), Pascal("xxa")), 0);
  EXPECT_EQ(PStringFind(empty, text), 1);
  EXPECT_EQ(PStringFind(empty, empty), 0);
  EXPECT_EQ(PStringFindChar('b', text), 4);
  EXPECT_EQ(PStringFindChar('c', text), 0);
  EXPECT_EQ(CStringFindChar('c', "abc"), 2);
  EXPECT_EQ(CStringFindChar('d', "abc"), -1);
}

TEST(PString, ComparesBytesUnsignedThenLengths) {
  EXPECT_EQ(ComparePStrings(Pascal("a\xFF"), Pascal("ab")), 1);
  EXPECT_EQ(ComparePStrings(Pascal("ab"), Pascal("b")), -1);
  EXPECT_EQ(ComparePStrings(Pascal("ab"), Pascal("abcde")), -3);
}

TEST(PString, EditsByPositionsFromOne) {
  const PString text = Pascal("abcdef");
  constexpr int32_t kMost = std::numeric_limits<int32_t>::max();
  EXPECT_EQ(PStringSubstring(text, 2, 3).View(), "bcd");
  EXPECT_EQ(PStringSubstring(text, 6, kMost).View(), "f");
  EXPECT_EQ(PStringSubstring(text, 7, 1).View(), "");
  EXPECT_EQ(PStringDeleteCopy(text, 2, 3).View(), "aef");
  EXPECT_EQ(PStringDeleteCopy(text, 5, kMost).View(), "abcd");
  EXPECT_EQ(PStringDeleteCopy(text, 7, 1).View(), "abcdef");
  EXPECT_EQ(PStringInsertCopy(Pascal("-"), text, 0).View(), "-abcdef");
  EXPECT_EQ(PStringInsertCopy(Pascal("-"), text, 2).View(), "a-bcdef");
  EXPECT_EQ(PStringInsertCopy(Pascal("-"), text, kMost).View(), "abcdef-");
  EXPECT_EQ(UpperCasePStringCopy(Pascal("az {\xE4")).View(), "AZ {\xE4");
  PString spaced = Pascal(" a  b ");
  RemoveSpacesPString(spaced);
  EXPECT_EQ(spaced.View(), "ab");
}

TEST(PString, TemporariesLastForTwentyAndBelongToTheirThread) {
  const PString& kept = TempPString("kept");
  for (int i = 0; i < 19; ++i) TempPString("other");
  std::jthread([] {
    for (int i = 0; i < 20; ++i) TempPString("foreign");
  }).join();
  EXPECT_EQ(kept.View(), "kept");
  EXPECT_EQ(&TempPString("next"), &kept);
}

TEST(PString, WritesWholeNumbers) {
  constexpr int64_t kLeast = std::numeric_limits<int64_t>::min();
  EXPECT_EQ(NumToPString(std::numeric_limits<int32_t>::min()).View(), "-2147483648");
  EXPECT_EQ(UIntToPString(4294967295u).View(), "4294967295");
  EXPECT_EQ(FourCCToPString(0x41624364).View(), "AbCd");
  EXPECT_EQ(IntToPStringWithCommas(-5).View(), "-5");
  EXPECT_EQ(IntToPStringWithCommas(-123).View(), "-123");
  EXPECT_EQ(IntToPStringWithCommas(1000).View(), "1,000");
  EXPECT_EQ(IntToPStringWithCommas(-1234567).View(), "-1,234,567");
  EXPECT_EQ(IntToPStringWithCommas(kLeast).View(), "-9,223,372,036,854,775,808");
  EXPECT_EQ(KilobytesToPString(12345 * 1024 + 1023).View(), "12,345K");
  EXPECT_EQ(SignedKilobytesToPString(-2047).View(), "-1K");
  EXPECT_EQ(ByteCountToPString(0x4FFFFFFE).View(), "1,310,719K");
  EXPECT_EQ(ByteCountToPString(0x4FFFFFFF).View(), "1,310M");
}

TEST(PString, WritesFractions) {
  const struct {
    double value;
    int32_t decimals;
    const char* text;
  } cases[] = {
      {2.5, 2, "2.5"},   {3, 2, "3"},           {100, 0, "100"},    {-0.001, 2, "0"},
      {2.5, -2, "2.50"}, {-0.001, -2, "-0.00"}, {0.125, 2, "0.12"}, {-INFINITY, 2, "-inf"},
  };
  for (const auto& [value, decimals, text] : cases) EXPECT_EQ(DoubleToPString(value, decimals).View(), text);
  EXPECT_EQ(DoubleToPString(-1e308, std::numeric_limits<int32_t>::min()).length, 255);
}

TEST(PString, RoundsFractionsAsPrintfDoes) {
  std::mt19937_64 random(1);
  for (int i = 0; i < 20000; ++i) {
    // Half of them are multiples of 1/1024, where the digits often end in a half.
    const double value = i % 2 ? std::bit_cast<double>(random()) : double(int64_t(random()) >> 40) / 1024;
    const int decimals = 1 + i / 2 % 12;
    char expected[400];
    std::snprintf(expected, sizeof expected, "%#1.*f", decimals, value);
    ASSERT_EQ(DoubleToPString(value, -decimals).View(), std::string(expected).substr(0, 255));
  }
}

TEST(PString, WritesDurations) {
  const struct {
    int64_t seconds;
    const char* text;
  } cases[] = {
      {0, "0 Seconds"},        {1, "1 Second"},        {-5, "-5 Seconds"},       {61, "1 Min.  1 Sec."},
      {3725, "1Hr 2Min 5Sec"}, {90061, "1D 1H 1M 1S"}, {-86400, "-1D 0H 0M 0S"},
  };
  for (const auto& [seconds, text] : cases) EXPECT_EQ(DurationToPString(seconds).View(), text);
}

TEST(PString, WritesClockTimesWithTheirDay) {
  setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  tzset();
  constexpr int64_t kNoon = 1711796400;  // 30 March 2024, 12:00; the clocks change in the night after it
  constexpr int64_t kHour = 3600;
  const struct {
    int64_t time, reference;
    const char* text;
  } cases[] = {
      {kNoon + kHour + 309, kNoon, "1:05:09PM Today"},
      {0, kNoon, "12:00:00PM Today"},
      {kNoon - 12 * kHour, kNoon, "12:00:00AM Today"},
      {kNoon - 13 * kHour, kNoon, "11:00:00PM Yesterday"},
      {kNoon + 12 * kHour, kNoon + 11 * kHour + 1800, "12:00:00AM Tomorrow"},
      // A day of 23 hours lies between them.
      {kNoon + 35 * kHour, kNoon + 11 * kHour + 1800, "12:00:00AM 4/1/24"},
      {kNoon - 365 * 24 * kHour * 20, kNoon, "1:00:00PM 4/4/04"},
  };
  for (const auto& [time, reference, text] : cases) {
    EXPECT_EQ(DateTimeToPString(time, reference).View(), text);
  }
  EXPECT_TRUE(DateTimeToPString(0, 1).View().ends_with("M Today"));
  unsetenv("TZ");
  tzset();
}

}  // namespace
