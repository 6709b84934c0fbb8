#include <gtest/gtest.h>

#include <functional>

#include "framework/application/drawing/draw_savers.h"
#include "tests/support/display_scale.h"

namespace {

using Draw = std::function<void(FWDrawContext&)>;

class TextDrawing : public testing::Test {
 protected:
  static constexpr int32_t kWidth = 160, kHeight = 60;

  // Dark and light pixels as rows of letters, on white.
  static std::string Picture(const Draw& draw) {
    ImageBuffer image(FWRect(0, 0, kWidth, kHeight));
    image.Fill(kFWWhite);
    FWDrawContext context(&image);
    draw(context);
    std::string text;
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = 0; x < kWidth; ++x) text += char(' ' + (255 - (image.Row<uint32_t>(y)[x] & 255)) / 4);
      text += '\n';
    }
    return text;
  }
  static const std::string& Blank() {
    static const std::string blank = Picture([](FWDrawContext&) {});
    return blank;
  }
  static Draw Text(int32_t h, int32_t v, const std::string& text) {
    return [=](FWDrawContext& context) {
      context.MoveTo(h, v);
      context.DrawString(text);
    };
  }
  // How much of a row is covered, in pixels.
  static double Ink(const std::string& picture, int32_t row) {
    double sum = 0;
    for (const char ink : picture.substr(size_t(row) * (kWidth + 1), kWidth)) sum += (ink - ' ') / 63.0;
    return sum;
  }
};

// A capital letter of this face is 1409 / 2048 of its size high, so 8 rows; its descent has no ink.
TEST_F(TextDrawing, StandsOnThePen) {
  const std::string picture = Picture(Text(10, 30, "HHH"));
  for (int32_t row = 0; row < kHeight; ++row) EXPECT_EQ(Ink(picture, row) > 1, row >= 22 && row < 30) << row;

  const std::string underlined = Picture([](FWDrawContext& context) {
    context.SetFont({.style = FWTextStyle::kUnderline});
    Text(10, 30, "HHH")(context);
  });
  EXPECT_EQ(Ink(underlined, 31), 24);
  EXPECT_EQ(Ink(underlined, 33), 0);
}

TEST_F(TextDrawing, GoesOnWhereItEnded) {
  EXPECT_EQ(Picture(Text(3, 20, "Hamburg")), Picture([](FWDrawContext& context) {
              Text(3, 20, "Ham")(context);
              context.DrawString("burg");
              EXPECT_EQ(context.GetPenLocation(), (FWPoint{20, 3 + 45}));
            }));
}

TEST_F(TextDrawing, IsCutToFit) {
  const FWTextStyle style;
  const auto fitted = [](const std::string& text, int32_t width) {
    return Picture([&](FWDrawContext& context) { context.DrawTextToFitAt(3, 20, text, width); });
  };
  struct Case {
    const char* text;
    int32_t width;
    const char* drawn;
  };
  const Case cases[] = {
      {"Hamburger", style.MeasureText("Hamburger"), "Hamburger"},
      {"Hamburger", style.MeasureText("Hamburger") - 1, "Hamburg..."},
      {"Hamburger", style.MeasureText("Hamb..."), "Hamb..."},
      {"Hamburger", style.MeasureText("Hamb...") - 1, "Ham..."},
      {"Größe 12", style.MeasureText("Grö..."), "Grö..."},
      {"Größe 12", style.MeasureText("Grö...") - 1, "Gr..."},
      {"Hamburger", style.MeasureText("H...") - 1, ""},
      {"Hamburger", -5, ""},
  };
  for (const Case& sample : cases) {
    EXPECT_EQ(fitted(sample.text, sample.width), Picture(Text(3, 20, sample.drawn))) << sample.drawn;
  }
}

TEST_F(TextDrawing, BreaksLinesBetweenWords) {
  struct Case {
    const char* text;
    std::vector<const char*> lines;
    bool breaksWords = false;
  };
  const Case cases[] = {
      {"The disk is full.", {"The disk", "is full."}},
      {"The   disk  is\r\nfull.", {"The", "disk  is", "full."}},
      {"One\n\nTwo\rA", {"One", "", "Two", "A"}},
      {"Unbreakable word", {"Unbreakable", "word"}},
      {"Unbreakable word", {"Unbreak", "able", "word"}, true},
      {"in /home/film/shot.sc", {"in", "/home/", "film/", "shot.sc"}, true},
      {"/Unbreakable", {"/Unbreak", "able"}, true},
      {"", {}},
  };
  for (const Case& sample : cases) {
    const std::string broken = Picture([&](FWDrawContext& context) {
      context.DrawTextInRect(FWRect(20, 5, 65, 55), sample.text, sample.breaksWords);
      EXPECT_EQ(context.GetPenLocation(), (FWPoint{55, 65}));
    });
    EXPECT_EQ(broken, Picture([&](FWDrawContext& context) {
                int32_t baseline = 5 + 10;
                for (const char* line : sample.lines) {
                  Text(20, baseline, line)(context);
                  baseline += 12;
                }
              }))
        << sample.text;
    EXPECT_EQ(FWTextStyle().MeasureHeight(sample.text, 45, sample.breaksWords),
              12 * int32_t(sample.lines.size()));
  }
}

TEST_F(TextDrawing, LabelsHaveShadows) {
  FWInitInterfaceColors();
  for (const bool isDisabled : {false, true}) {
    const std::string label = Picture([=](FWDrawContext& context) {
      context.SetForeColorRGB(1, 2, 3);
      context.DrawLabelText(10, 20, "Blur", isDisabled);
      EXPECT_EQ(context.GetForeColor(), FWColor(0, 1, 2, 3));
    });
    EXPECT_EQ(label, Picture([=](FWDrawContext& context) {
                context.SetForeColor(FWGetInterfaceColor(kFWLight));
                Text(11, 21, "Blur")(context);
                context.SetForeColor(isDisabled ? FWGetInterfaceColor(kFWDimmed) : kFWBlack);
                Text(10, 20, "Blur")(context);
              }));
  }
}

TEST_F(TextDrawing, IsCentred) {
  // (100 - 45) / 2 from the left; (20 - 9) / 2 and 2 above the bottom.
  const std::string centred = Picture(
      [](FWDrawContext& context) { context.DrawCenteredText(FWRect(10, 10, 110, 30), "Hamburg", false); });
  EXPECT_EQ(centred, Picture(Text(10 + 27, 30 - 5 - 2, "Hamburg")));
  EXPECT_NE(centred, Blank());
}

TEST_F(TextDrawing, IsTheSameInPicturesAtAnyScale) {
  const Draw draw = [](FWDrawContext& context) {
    Text(3, 12, "Hamburg")(context);
    context.DrawTextToFitAt(3, 24, "Hamburger", 45);
    context.DrawTextInRect(FWRect(70, 5, 115, 55), "The disk is full.");
    context.DrawCenteredText(FWRect(0, 30, 60, 50), "Hamburg", false);
    EXPECT_EQ(context.GetFontMetrics().ascent, 10);
  };
  const std::string atOne = Picture(draw);
  test_support::AtDisplayScale(2, [&] {
    EXPECT_EQ(Picture(draw), atOne);
    const FWTextStyle style;
    EXPECT_EQ(style.GetFontMetrics().ascent, 9);   // 19 pixels
    EXPECT_EQ(style.GetFontMetrics().descent, 2);  // 4 pixels
    EXPECT_EQ(style.MeasureText("i"), 3);          // 5 pixels
  });
}

}  // namespace
