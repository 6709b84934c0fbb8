#include "framework/foundation/text/strings.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <clocale>
#include <string>

#include "common/four_char_code.h"
#include "framework/foundation/text/text.h"
#include "tests/support/opened_resources.h"
#include "tests/support/recorded_alerts.h"

using test_support::RecordedAlerts;

TEST(Strings, FixedOnesCutWhatIsTooLong) {
  const std::string alphabet = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMN";
  FWStr<31> text(alphabet);
  EXPECT_EQ(text.View(), alphabet.substr(0, 31));
  text += "more";
  EXPECT_EQ(text.View(), alphabet.substr(0, 31));
  text.SetLength(-1);
  EXPECT_EQ(text.GetLength(), 31);

  text = "abcdef";
  const FWDynamicString replacement(std::string(27, '-'));
  text.Replace(&replacement, 2, 3);
  EXPECT_EQ(text.View(), "ab" + std::string(27, '-') + "de");

  text = alphabet.substr(0, 30);
  text += "\u00e9";
  EXPECT_EQ(text.View(), alphabet.substr(0, 30));
}

TEST(Strings, ShortTextsCountCharacters) {
  const std::string title = "\u00dcberg\u00e4nge f\u00fcr \u20ac 5 gl\u00e4tten";
  FWShortText<24> text(title);
  EXPECT_EQ(text.View(), title.substr(0, title.size() - 1));
  text += "more";
  EXPECT_EQ(text.View(), title.substr(0, title.size() - 1));
  EXPECT_EQ(FWShortText<2>("\xDC\xFC\xE4").View(), "\xDC\xFC");  // of older files
}

TEST(Strings, DynamicOnesMoveToTheBlockThatFits) {
  FWDynamicString text(std::string(31, 'x'));
  EXPECT_EQ(text.GetCapacity(), 32);
  text += 'y';
  EXPECT_EQ(text.GetCapacity(), 64);
  EXPECT_EQ(text.View(), std::string(31, 'x') + "y");
  text.SetLength(0);
  EXPECT_EQ(text.GetCapacity(), 32);
  text.Reserve(100);
  EXPECT_EQ(text.GetCapacity(), 128);
  text = "kept";
  EXPECT_STREQ(text.GetText(), "kept");
}

TEST(Strings, TakeTextFromThemselves) {
  FWDynamicString text = "0123456789";
  for (int i = 0; i < 4; ++i) text += text;
  EXPECT_EQ(text.GetLength(), 160);
  EXPECT_EQ(text.View().substr(150), "0123456789");
  text = text.GetText() + 155;
  EXPECT_EQ(text, "56789");
}

TEST(Strings, CopiesHaveTheirOwnText) {
  FWStr<63> original = "original";
  FWStr<63> copy = original;
  FWDynamicString other = original;
  original = "changed";
  EXPECT_EQ(copy, "original");
  EXPECT_EQ(other, copy);
}

TEST(Strings, EditRangesAndReportWrongOnes) {
  RecordedAlerts alerts;
  FWStr<31> text = "abcdef";
  text.Remove(3, 3);
  text.Remove(1, 3);
  EXPECT_EQ(text, "adef");
  EXPECT_EQ(alerts.Count(), 0u);
  text.Remove(4, 2);
  EXPECT_TRUE(alerts.LastIsFrom("FWString", 432));
  text.Replace(&text, 2, 9);
  EXPECT_TRUE(alerts.LastIsFrom("FWString", 457));
  EXPECT_EQ(text, "adef");

  FWStr<31> part;
  text.GetSubString(1, 2, part);
  EXPECT_EQ(part, "de");
  text.GetSubString(3, 100, part);
  EXPECT_EQ(part, "f");
}

TEST(Strings, ReplaceTheFirstPlaceholder) {
  FWStr<63> text = "^1 of ^2, ^2";
  EXPECT_TRUE(text.ReplaceParam(FWStr<31>("ten"), 2));
  EXPECT_EQ(text, "^1 of ten, ^2");
  EXPECT_FALSE(text.ReplaceParam(FWStr<31>("ten"), 3));
}

TEST(Strings, ReadNumbersWhateverTheLanguage) {
  const struct {
    const char* text;
    float value;
  } cases[] = {{"3,25", 3.25f},   {"3.25", 3.25f},
               {" +7e1x", 70},    {"-.5", -0.5f},
               {"-", 0},          {".", 0},
               {"", 0},           {"Info", 0},
               {"-infinity", 0},  {"nan", 0},
               {"1e39", FLT_MAX}, {"-1e999", -FLT_MAX},
               {"1e-999", 0},     {"-0.1e999", -FLT_MAX}};
  // Where the system has the language, its decimal comma must not matter.
  const std::string before = std::setlocale(LC_ALL, nullptr);
  std::setlocale(LC_ALL, "de_DE.UTF-8");
  for (const auto& [text, value] : cases) EXPECT_EQ(FWStr<31>(text).GetFloat(), value) << text;
  FWStr<31> written;
  written.SetFloat(2.5, 0, 2, false);
  EXPECT_EQ(written, "2.5");
  std::setlocale(LC_ALL, before.c_str());
  EXPECT_EQ(FWStr<31>(" -12 apples").GetLong(), -12);
  EXPECT_EQ(FWStr<31>("99999999999").GetLong(), 2147483647);
}

TEST(Strings, WriteNumbers) {
  const struct {
    double value;
    int16_t width, precision;
    bool keepZeros;
    const char* text;
  } cases[] = {
      {2.5, 0, 3, false, "2.5"},    {2.0, 0, 3, false, "2.0"},    {-0.04, 0, 1, false, "0.0"},
      {100, 0, 0, false, "100"},    {2.5, 7, 2, true, "   2.50"}, {-0.04, 0, 1, true, "0.0"},
      {-0.04, 0, 2, true, "-0.04"},
  };
  FWStr<31> text;
  for (const auto& [value, width, precision, keepZeros, expected] : cases) {
    text.SetFloat(value, width, precision, keepZeros);
    EXPECT_EQ(text.View(), expected);
  }
  text.SetNumber(-5, 4);
  EXPECT_EQ(text, "00-5");
  text.SetNumber(12345, 4);
  EXPECT_EQ(text, "12345");
}

TEST(Strings, WriteDurationsAndSizes) {
  constexpr int32_t kSecond = 60, kMinute = 60 * kSecond, kHour = 60 * kMinute;
  const struct {
    int32_t ticks;
    const char* text;
  } durations[] = {{kSecond - 1, "0 sec"},
                   {kHour, "1 hr"},
                   {kHour + kMinute, "1 hr, 1 min"},
                   {kHour + kMinute + kSecond, "1 hr, 1 min, 1 sec"}};
  FWStr<31> text;
  for (const auto& [ticks, expected] : durations) {
    text.FormatDuration(ticks);
    EXPECT_EQ(text.View(), expected);
  }
  const struct {
    int32_t bytes;
    const char* text;
  } sizes[] = {{0, "0 bytes"}, {1, "1 byte"}, {1023, "1023 bytes"}, {1536, "1.5 KB"}, {1 << 20, "1.0 MB"}};
  for (const auto& [bytes, expected] : sizes) {
    text.FormatByteSize(bytes);
    EXPECT_EQ(text.View(), expected);
  }
}

TEST(Strings, ComeFromListsInResources) {
  const std::string list(
      "\0\3"
      "\3one"
      "\0"
      "\11cut o",
      13);
  const test_support::OpenedResources resources({{FourCC("STR#"), 128, "", list}});
  FWStr<31> text;
  text.SetFromStringList(128, 1);
  EXPECT_EQ(text, "one");
  const struct { int32_t id, index; } emptyCases[] = {{128, 2}, {128, 3}, {128, 4}, {128, 0}, {129, 1}};
  for (const auto& [id, index] : emptyCases) {
    text = "before";
    text.SetFromStringList(id, index);
    EXPECT_EQ(text, "") << id << ", " << index;
  }
}

TEST(Text, KnowsWholeCharacters) {
  const std::string_view text = "a\u00e9\u20ac!";  // of 1, 2, 3 and 1 bytes
  std::string types;
  for (int i = 0; i < 8; ++i) types += char('0' + FWCharByteType(text, i));
  EXPECT_EQ(types, "12323410");
  EXPECT_EQ(FWWholeCharacters(text, 5), 3u);
  EXPECT_EQ(FWWholeCharacters(text, 6), 6u);

  std::string reversed(text);
  FWReverseText(reversed.data(), int32_t(reversed.size()));
  EXPECT_EQ(reversed, "!\u20ac\u00e9a");
  EXPECT_TRUE(FWHasMultiByteChars(text));

  // Each of these bytes is a letter or a sign of an older text.
  const std::string_view older =
      "\x93"
      "caf\xE9\x94 \x80\x80";
  for (size_t i = 0; i < older.size(); ++i) {
    EXPECT_EQ(FWCharByteType(older, int64_t(i)), 1) << i;
    EXPECT_EQ(FWWholeCharacters(older, i), i);
  }
  EXPECT_FALSE(FWHasMultiByteChars(older));
}

TEST(Text, KnowsWhatCanBePrinted) {
  const struct {
    char character;
    bool isPrintable;
  } cases[] = {{'\x1F', false}, {' ', true},    {'~', true},   {'\x7F', false},
               {'\x81', false}, {'\x92', true}, {'\xC3', true}};
  for (const auto& each : cases)
    EXPECT_EQ(FWIsPrintableChar(each.character), each.isPrintable) << int{each.character};
}

TEST(Text, ChangesCapitalsOfAllAlphabets) {
  const struct {
    const char *text, *upper, *lower;
  } cases[] = {
      {"5 Feet", "5 FEET", "5 feet"},
      {"stra\u00dfe \u00c9t\u00e9", "STRA\u00dfE \u00c9T\u00c9", "stra\u00dfe \u00e9t\u00e9"},
      {"\u0396\u03b5\u03c5\u03c2 \u042f", "\u0396\u0395\u03a5\u03a3 \u042f",
       "\u03b6\u03b5\u03c5\u03c2 \u044f"},
      {"\u0131\u1e9e", "I\u1e9e", "\u0131\u00df"},   // these get shorter
      {"\xE9\x80", "\u00c9\u20ac", "\u00e9\u20ac"},  // an older text
  };
  for (const auto& each : cases) {
    FWStr<63> upper(each.text), lower(each.text);
    FWUpperCase(upper);
    FWLowerCase(lower);
    EXPECT_EQ(upper.View(), each.upper);
    EXPECT_EQ(lower.View(), each.lower);
  }
}

TEST(Text, GoesToUtf16AndBack) {
  const std::string_view text = "a\u20ac\U0001F600b";
  const std::u16string_view wide = u"a\u20ac\U0001F600b";
  constexpr int32_t kUntouched = -1, kWholeUnits[] = {0, 1, 2, 2, 4, 5, 5};
  for (int32_t room = 0; room <= 12; ++room) {
    char16_t toWide[6] = {};
    char toText[12] = {};
    int32_t wideLength = kUntouched, length = kUntouched;
    ASSERT_TRUE(FWAnsiToWide(text.data(), int32_t(text.size()), toWide, &wideLength, room));
    ASSERT_TRUE(FWWideToAnsi(wide.data(), int32_t(2 * wide.size()), toText, &length, room));
    EXPECT_EQ(wideLength, 2 * kWholeUnits[room / 2]) << room;
    EXPECT_EQ(length, int32_t(FWWholeCharacters(text, size_t(room)))) << room;
    EXPECT_EQ(std::u16string_view(toWide), wide.substr(0, size_t(wideLength / 2)));
    EXPECT_EQ(std::string_view(toText), text.substr(0, size_t(length)));
  }
  constexpr char16_t kHalves[][2] = {{'a', 0xD83D}, {0xDE00, 'a'}, {0xD83D, 'a'}, {0xD83D, 0xD83D}};
  for (const auto& half : kHalves) {
    char out[] = "as it is";
    int32_t length = kUntouched;
    EXPECT_FALSE(FWWideToAnsi(half, sizeof half, out, &length, sizeof out));
    EXPECT_EQ(length, kUntouched);
    EXPECT_EQ(out[0], 'a');
  }
}

TEST(Text, TestsBits) {
  constexpr uint8_t kBytes[] = {0x81, 0x02};
  std::string bits;
  for (int32_t bit = 0; bit < 16; ++bit) bits += char('0' + FWTestBit(kBytes, bit));
  EXPECT_EQ(bits, "1000000101000000");
}

TEST(Text, EditsBuffers) {
  char buffer[32] = "one two three";
  int32_t length = 13;
  EXPECT_TRUE(FWReplaceFirst(buffer, &length, "seven", 5, "two", 3));
  EXPECT_STREQ(buffer, "one seven three");
  EXPECT_EQ(length, 15);
  EXPECT_FALSE(FWReplaceFirst(buffer, &length, "", 0, "two", 3));
  EXPECT_TRUE(FWReplaceFirst(buffer, &length, "nine!", 5, "three", 5));  // at the very end
  EXPECT_STREQ(buffer, "one seven nine!");
  EXPECT_TRUE(FWReplaceFirst(buffer, &length, "three", 5, "nine!", 5));
  FWInsertChars(buffer, length + 1, ">>", 2);
  EXPECT_STREQ(buffer, ">>one seven three");
  FWDeleteChars(buffer, length + 1, 2);
  EXPECT_STREQ(buffer, "one seven three");
}

TEST(Text, TicksGoOnForYears) {
  constexpr double kSecond = 1000, kDay = 24 * 60 * 60 * kSecond;
  EXPECT_EQ(FWTicksOf(kSecond), 60);
  EXPECT_EQ(FWTicksOf(1000 * kDay + kSecond) - FWTicksOf(1000 * kDay), 60);
}

TEST(Text, Hashes) {
  EXPECT_EQ(FWHashString("a", 0), 0x61u);
  EXPECT_EQ(FWHashString("abc", 0), 0x6783u);  // ((61 << 4) + 62 << 4) + 63
  EXPECT_EQ(FWHashString("abcdefgh", 0), 0x89abaa8u);
  EXPECT_EQ(FWHashString("abc", 100), 0x6783u % 100);
}
