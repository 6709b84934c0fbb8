#include "framework/desktop/font.h"

#include <gtest/gtest.h>

namespace {

using desktop::Font;
using desktop::FontChoice;
using Face = FontChoice::Face;

// Widths are sums of what the tables of the font files say for each letter, rounded at this size.
TEST(Font, LettersHaveWholeWidthsFromTheFontFile) {
  struct Case {
    FontChoice choice;
    int32_t ascent, descent, leading;
    int32_t word, sentence, umlauts;
  };
  const Case cases[] = {
      {{Face::sans, 12}, 10, 2, 0, 45, 85, 41},
      {{Face::sans, 27}, 22, 5, 1, 97, 188, 88},
      {{Face::sans, 15, false, true}, 12, 3, 0, 52, 104, 47},
      {{Face::system, 15}, 12, 3, 0, 57, 111, 49},
      {{Face::sans, 15, true}, 12, 3, 0, 57, 111, 49},
      {{Face::serif, 15}, 12, 3, 1, 53, 108, 46},
      {{Face::serif, 27, true, true}, 21, 5, 1, 96, 187, 79},
  };
  for (const Case& sample : cases) {
    SCOPED_TRACE(testing::Message() << int(sample.choice.face) << " " << sample.choice.cellHeight);
    const Font& font = Font::Find(sample.choice);
    EXPECT_EQ(font.Ascent(), sample.ascent);
    EXPECT_EQ(font.Descent(), sample.descent);
    EXPECT_EQ(font.Leading(), sample.leading);
    EXPECT_EQ(font.Width("Hamburg"), sample.word);
    EXPECT_EQ(font.Width("Motion Blur: 25 %"), sample.sentence);
    EXPECT_EQ(font.Width("Größe €"), sample.umlauts);
  }
}

TEST(Font, OldTextIsAsWideAsNewText) {
  const Font& font = Font::Find({Face::sans, 24});
  EXPECT_EQ(font.Width("Gr\xF6\xDF"
                       "e \x80"),
            font.Width("Größe €"));
  EXPECT_EQ(font.Width("\x86"
                       "ber"),
            font.Width("Über"));
  EXPECT_NE(font.Width("†ber"), font.Width("Über"));
  EXPECT_EQ(font.Width(""), 0);
}

TEST(Font, FitsWholeCharacters) {
  const Font& font = Font::Find({});
  const std::string text = "Größe";
  for (int32_t width = -1; width <= font.Width(text) + 1; ++width) {
    const size_t kept = font.Fit(text, width);
    EXPECT_LE(font.Width(text.substr(0, kept)), std::max(width, 0));
    EXPECT_TRUE(kept == text.size() || uint8_t(text[kept]) >> 6 != 2) << kept;
    const size_t next = kept + (uint8_t(text[kept]) < 128 ? 1 : 2);  // there is a 0 behind the text
    EXPECT_TRUE(kept == text.size() || font.Width(text.substr(0, next)) > width) << width;
  }
}

}  // namespace
