#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "plugins/sdk/dialogs/range_value.h"
#include "plugins/sdk/matrices.h"
#include "plugins/sdk/streams.h"
#include "plugins/sdk/texts.h"
#include "plugins/sdk/welder.h"

using namespace plugins;

TEST(PluginTexts, BecomeNumbersAsFarAsTheyAreOnes) {
  const struct {
    const char* text;
    bool isWhole, isReal;
    int32_t whole;
    double real;
  } kCases[] = {
      {"", false, false, 0, 0},         {"-", true, true, 0, 0},
      {"12", true, true, 12, 12},       {"-12", true, true, -12, -12},
      {"12x", false, false, 12, 12},    {"1.5", false, true, 1, 1.5},
      {"-0.25", false, true, 0, -0.25}, {"1,5", false, false, 1, 1},
      {"1.2.3", false, false, 1, 1.2},  {"1-2", false, false, 1, 1},
      {" 7", true, false, 7, 0},        {"+", false, true, 0, 0},
      {"-3x", false, false, -3, 3},     {"1e3", false, false, 1, 1},
      {".5", false, true, 0, 0.5},      {"99999999999", true, true, INT32_MAX, 99999999999.0},
  };
  for (const auto& test : kCases) {
    int32_t whole = 99;
    double real = 99;
    EXPECT_EQ(PStrToLong(test.text, whole), test.isWhole) << test.text;
    EXPECT_EQ(whole, test.whole) << test.text;
    EXPECT_EQ(PStrToDouble(test.text, real), test.isReal) << test.text;
    EXPECT_DOUBLE_EQ(real, test.real) << test.text;
  }
}

TEST(PluginTexts, ShowNumbersWithoutNeedlessDigits) {
  const struct {
    double value;
    int32_t decimals;
    const char* text;
  } kCases[] = {{2.5, 5, "2.5"},
                {3, 5, "3.0"},
                {-0.1, 3, "-0.1"},
                {0.000001, 5, "0.0"},
                {0.000001, -1, "0.000001"},
                {0, -1, "0.0"},
                {2000000, 3, "2e+06"},
                {1234567, 3, "1.23457e+06"},
                {1000000, 3, "1000000.0"},
                {HUGE_VAL, 3, "inf"},
                {100, 3, "100.0"}};
  for (const auto& test : kCases) EXPECT_EQ(PStrFromDouble(test.value, test.decimals), test.text);
}

TEST(PluginTexts, StayWithinTheirRecord) {
  PStr text = MakePStr(std::string(250, 'a'));
  PStrAppend(text, "123456");
  EXPECT_EQ(View(text), std::string(250, 'a') + "1234");
  EXPECT_EQ(text.characters[254], 0);
  PStrDelete(text, 3, 250);
  EXPECT_EQ(View(text), "aa34");
  PStrDelete(text, 2, -1);
  EXPECT_EQ(View(text), "a");
  EXPECT_EQ(PStrFormat("%ld of %s %%", 7, "%s"), "7 of %s %");
  char buffer[] = "-----";
  PStrCopyN(buffer, MakePStr("abcdef"), 4);
  EXPECT_EQ(std::string(buffer), "\3abc-");
}

TEST(PluginStreams, MoveNothingAfterTheFirstError) {
  uint8_t bytes[6] = {1, 2, 3, 4, 5, 6};
  CMemStream stream(bytes);
  EXPECT_FALSE(stream.ExpectTag(0x09090909));
  uint32_t first = 0, second = 77;
  uint16_t third = 78;
  stream.Read(&first, sizeof first);
  stream.Read(&second, sizeof second);
  stream.Read(&third, sizeof third);
  EXPECT_EQ(first, 0x01020304);
  EXPECT_EQ(second, 77);
  EXPECT_EQ(third, 78);
  EXPECT_EQ(stream.error, CStream::kReadPastEnd);
}

TEST(PluginMatrices, TurnBackWhatTheyMoved) {
  const Matrix matrix{{{0, 2, 0, 0}, {-2, 0, 1, 0}, {0, 0, 1e-6, 0}, {1, 2, 3, 1}}};
  Matrix inverse;
  ASSERT_TRUE(Invert(inverse, matrix));
  Point3 point = {4, 5, 6};
  TransformPoint(point, matrix);
  EXPECT_DOUBLE_EQ(point[0], -9);
  TransformPoint(point, inverse);
  for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(point[axis], 4 + axis, 1e-8);
  EXPECT_FALSE(Invert(inverse, {{{1, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}));
}

// ---- Welding ----

class PluginWelder : public testing::Test {
 protected:
  PluginWelder() { allocatorHooks = {std::malloc, std::free}; }
  Welder welder;
};

TEST_F(PluginWelder, JoinsTheFirstPointWithinReach) {
  const float inf = std::numeric_limits<float>::infinity(), nan = std::nanf("");
  const std::pair<Vector3, uint32_t> kPoints[] = {
      {{0, 0, 0}, 0},     {{1e-6f, 5, 0}, 1},   {{2e-6f, 0, 0}, 0},   {{-9e-6f, 9e-6f, -9e-6f}, 0},
      {{2e-5f, 0, 0}, 2}, {{1.5e-5f, 0, 0}, 2}, {{9e-6f, 0, 0}, 0},   {{1e20f, 0, 0}, 3},
      {{1e20f, 0, 0}, 3}, {{1.1e20f, 0, 0}, 4}, {{nan, 0, 0}, 5},     {{nan, 0, 0}, 6},
      {{inf, 0, 0}, 7},   {{inf, 0, 0}, 8},     {{-0.f, 0, -0.f}, 0}, {{2e-6f, 5, 0}, 1}};
  for (const auto& [point, number] : kPoints) {
    EXPECT_EQ(welder.Join(point), number) << point.x << ' ' << point.y;
  }
  EXPECT_EQ(welder.Join({0, 0, 0}, 1), 9);  // in a set of its own
}

// Beside a search among all points.
TEST_F(PluginWelder, FindsPointsAcrossItsCells) {
  std::vector<Vector3> kept;
  uint32_t random = 1;
  const auto next = [&] {
    random = random * 1664525 + 1013904223;
    return float(random >> 8) / float(1 << 24) * 4e-4f - 2e-4f;
  };
  for (int i = 0; i < 4000; ++i) {
    const Vector3 point{next(), next(), next() / 20};
    const auto isClose = [&](const Vector3& other) {
      const auto areClose = [](double a, double b) { return std::abs(a - b) < Welder::kTolerance; };
      return areClose(point.x, other.x) && areClose(point.y, other.y) && areClose(point.z, other.z);
    };
    const size_t expected = size_t(std::ranges::find_if(kept, isClose) - kept.begin());
    ASSERT_EQ(welder.Join(point), expected) << i;
    if (expected == kept.size()) kept.push_back(point);
  }
  EXPECT_GT(kept.size(), 500);
  EXPECT_LT(kept.size(), 3000);
}

// ---- Values of dialogs ----

TEST(RangeValue, KeepsWhatIsTypedBetweenItsBounds) {
  const struct {
    RangeValue::Bound minimum, maximum;
    const char* text;
    bool isValid;  // while typing
    int32_t whole;
  } kCases[] = {{{}, {}, "-70000", true, -70000}, {10, {}, "5", true, 10},     {0, {}, "-3", false, 0},
                {-10, {}, "-30", true, -10},      {0, 100, "101", false, 100}, {0, 100, "7", true, 7},
                {0, 100, "7a", false, 7},         {0, 100, "", false, 0}};
  for (const auto& test : kCases) {
    int32_t whole = 55;
    double real = 55;
    for (const RangeValue& value :
         {RangeValue(whole, test.minimum, test.maximum), RangeValue(real, test.minimum, test.maximum)}) {
      EXPECT_EQ(value.Validate(test.text), test.isValid) << test.text;
      value.SetFromText(test.text);
    }
    EXPECT_EQ(whole, test.whole) << test.text;
    EXPECT_EQ(real, test.whole) << test.text;
  }
}

TEST(RangeValue, CutsBytesAndTexts) {
  uint8_t byte = 0;
  RangeValue(RangeValue::Type::BYT1, &byte, 0, 100).SetFromText("300");
  EXPECT_EQ(byte, 44);
  RangeValue(RangeValue::Type::BYT1, &byte, 0, 100).SetFromText("200");
  EXPECT_EQ(byte, 100);
  PStr text;
  const RangeValue value(RangeValue::Type::STRN, &text, {}, 8);
  EXPECT_TRUE(value.Validate("12345678"));
  EXPECT_FALSE(value.Validate("123456789"));
  value.SetFromText("1234567890");
  EXPECT_EQ(View(text), "1234567");
}
