#include "framework/controls/word_breaks.h"

#include <gtest/gtest.h>

#include <string>

TEST(FWFindWord, SelectsWhatAPersonTakesForAWord) {
  const struct {
    const char* text;
    int32_t offset;
    const char* word;
  } cases[] = {
      {"abc def", 1, "abc"},       {"abc def", 5, "def"}, {"abc def", 3, " "},
      {"12.5", 1, "12.5"},         {"don't", 2, "don't"}, {"hello world again", 8, "world"},
      {"café au lait", 1, "café"}, {"", 0, ""},           {"12.5", 4, "12.5"},
      {"abc déf", 8, "déf"},
  };
  for (const auto& each : cases) {
    const FWTextRange word = FWFindWord(each.text, each.offset);
    EXPECT_EQ(std::string(each.text).substr(size_t(word.start), size_t(word.end - word.start)), each.word)
        << each.text << " at " << each.offset;
  }
}
