#include <gtest/gtest.h>

#include <array>
#include <climits>
#include <functional>

#include "pellix/host/dialogs/modal_dialog.h"
#include "tests/pellix/host/dialogs/host_dialog.h"

namespace {

constexpr ZqRGB kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255}, kBlack{0, 0, 0};

// A picture with its context.
struct Sheet {
  explicit Sheet(const ZqRect& bounds)
      : image(Zq_MakeImageBuffer(&bounds)), context(Zq_MakeContextForImageBuffer(image)), bounds(bounds) {}
  ~Sheet() {
    Zq_DestroyContext(context);
    Zq_DestroyImageBuffer(image);
  }
  Sheet(const Sheet&) = delete;

  // Row by row, as a plug-in sees them.
  std::string Show() const {
    std::string text;
    for (int32_t row = 0; row < Zq_GetRectHeight(&bounds); ++row) {
      const auto* const bytes = static_cast<uint8_t*>(Zq_GetBufferBaseAddress(image));
      const uint8_t* pixel = bytes + ptrdiff_t(row) * Zq_GetBufferRowBytes(image);
      for (int32_t i = 0; i < Zq_GetRectWidth(&bounds); ++i, pixel += 4) {
        text += pixel[3] == 0 ? '.' : " bgcrmyw"[(pixel[0] >> 7) + (pixel[1] >> 7) * 2 + (pixel[2] >> 7) * 4];
      }
      text += '\n';
    }
    return text;
  }

  ZqImage* const image;
  ZqContext* const context;
  const ZqRect bounds;
};

struct ZqContexts : testing::Test {
  test_support::ScriptedApplication application;
};

TEST_F(ZqContexts, DrawTheExpectedPixels) {
  const Sheet sheet({100, 50, 112, 58});
  ZqContext* const context = sheet.context;
  const ZqRect frame{100, 50, 106, 55}, bar{102, 52, 104, 53}, corner{108, 56, 112, 58},
      clip{106, 55, 108, 57};
  Zq_SetBackColor(context, &kBlue);
  Zq_EraseRect(context, &sheet.bounds);
  Zq_SetForeColor(context, &kRed);
  Zq_FrameRect(context, &frame);
  Zq_PaintRect(context, &bar);
  Zq_MoveTo(context, 107, 50);
  Zq_LineTo(context, 111, 54);
  Zq_HiliteRect(context, &corner, &kBlue, &kGreen);
  Zq_SetForeColor(context, &kBlack);
  Zq_SetPenMode(context, kZqInvert);
  Zq_SetPenMode(context, 2);  // unknown
  Zq_MoveTo(context, 100, 57);
  Zq_LineTo(context, 103, 57);
  Zq_SetClip(context, &clip);
  Zq_SetForeColor(context, &kGreen);
  Zq_PaintRect(context, &sheet.bounds);
  const std::string expected =
      "rrrrrrbrbbbb\n"
      "rbbbbrbbrbbb\n"
      "rbrrbrbbbrbb\n"
      "rbbbbrbbbbrb\n"
      "rrrrrrbbbbbr\n"
      "bbbbbbggbbbb\n"
      "bbbbbbgg....\n"
      "yyyybbbb....\n";  // highlighted pixels have no alpha
  EXPECT_EQ(sheet.Show(), expected);

  // Through another context and back into a picture with other bounds.
  const Sheet between({0, 0, 30, 30}), copy({-5, -9, 7, -1});
  const ZqRect place{7, 8, 19, 16};
  Zq_DrawImage(between.context, sheet.image, &sheet.bounds, &place);
  Zq_CaptureImage(between.context, copy.image, &place, &copy.bounds);
  EXPECT_EQ(copy.Show(), expected);
}

TEST_F(ZqContexts, DrawNothingInRectanglesWithoutPixels) {
  const Sheet sheet({0, 0, 40, 40}), other({0, 0, 40, 40});
  ZqContext* const context = sheet.context;
  Zq_SetBackColor(context, &kBlue);
  Zq_PaintRect(other.context, &other.bounds);
  const std::string before = sheet.Show();
  const ZqRect rects[] = {{5, 5, 5, 20},       {20, 5, 19, 30},     {20, 30, 5, 5},
                          {5, 20, 30, 19},     {50, 50, 70, 70},    {-30, -30, 0, 0},
                          {0, 0, 65536, 9},    {9, 9, 40000, 9999}, {INT_MIN, 0, INT_MAX, 30},
                          {-32768, 0, -1, 30}, {40, 0, 32767, 40}};
  for (const ZqRect& rect : rects) {
    SCOPED_TRACE(testing::PrintToString(std::array{rect.left, rect.top, rect.right, rect.bottom}));
    for (const auto draw : {Zq_FrameRect, Zq_PaintRect, Zq_EraseRect, Zq_FrameOval, Zq_PaintOval}) {
      draw(context, &rect);
    }
    Zq_HiliteRect(context, &rect, &kBlack, &kBlue);
    Zq_DrawImage(context, other.image, &rect, &sheet.bounds);
    Zq_DrawImage(context, other.image, &other.bounds, &rect);
    Zq_CaptureImage(other.context, sheet.image, &rect, &sheet.bounds);
    Zq_CaptureImage(other.context, sheet.image, &other.bounds, &rect);
    EXPECT_EQ(sheet.Show(), before);
  }
}

// ---- Text ----

TEST_F(ZqContexts, DrawTextsOfTheGivenLength) {
  const Sheet sheet({0, 0, 200, 60});
  ZqContext* const context = sheet.context;
  Zq_SetTextSize(context, 12);
  Zq_SetTextStyle(context, 0x3F);
  EXPECT_EQ(Zq_GetTextSize(context), 12);
  EXPECT_EQ(Zq_GetTextStyle(context), 0x1F);
  Zq_SetTextStyle(context, 0);

  const std::string text = "Illuminated windows";
  const auto measure = [&](std::string_view part) {
    return Zq_MeasureText(context, part.data(), int32_t(part.size()));
  };
  const auto penAfter = [&](auto draw) {
    Zq_MoveTo(context, 0, 20);
    draw();
    int32_t x = 0;
    Zq_GetPenLocation(context, &x, nullptr);
    return x;
  };
  const int32_t length = int32_t(text.size()), width = measure(text);
  EXPECT_GT(width, measure("Illuminated"));
  EXPECT_EQ(Zq_MeasureText(context, text.data(), 4), measure("Illu"));
  EXPECT_EQ(penAfter([&] { Zq_DrawText(context, text.data(), 4); }), measure("Illu"));

  const auto fit = [&](int32_t room) {
    return penAfter([&] { Zq_DrawTextToFit(context, text.data(), length, room, 1); });
  };
  EXPECT_EQ(fit(INT_MAX), width);
  EXPECT_EQ(fit(width), width);
  EXPECT_EQ(fit(measure("Illu...")), measure("Illu..."));
  EXPECT_EQ(fit(0), 0);
  EXPECT_EQ(fit(INT_MIN), 0);

  const std::string before = sheet.Show();
  EXPECT_EQ(Zq_MeasureText(context, text.data(), -1), 0);
  Zq_DrawText(context, text.data(), -1);
  Zq_DrawTextToFit(context, text.data(), INT_MIN, 100, 0);
  Zq_DrawTextInRect(context, text.data(), -7, &sheet.bounds);
  EXPECT_EQ(sheet.Show(), before);
  Zq_DrawTextInRect(context, text.data(), length, &sheet.bounds);
  EXPECT_NE(sheet.Show(), before);
}

// ---- Dialogs ----

// What the plug-in draws in its control.
struct Lamp {
  ZqRGB color = kRed;
  int32_t drawCount = 0;
  std::function<void()> afterDrawing = nullptr;
};
Lamp lamp;

void DrawLamp(ZqControl* control, ZqContext* context) {
  ++lamp.drawCount;
  ZqRect bounds;
  Zq_GetControlBounds(control, &bounds);
  Zq_SetForeColor(context, &lamp.color);
  Zq_PaintRect(context, &bounds);
  if (lamp.afterDrawing) lamp.afterDrawing();
}

struct ZqDialogContexts : HostDialog {
  ZqDialogContexts() {
    lamp = {};
    Zq_SetUserControlDraw(control, DrawLamp);
  }
  ~ZqDialogContexts() override { Zq_DestroyContext(context); }

  void Switch(const ZqRGB& color) {
    lamp.color = color;
    Zq_InvalControl(control);
  }
  char Capture() {
    Zq_CaptureImage(context, sheet.image, &pixel, &sheet.bounds);
    return sheet.Show()[0];
  }

  ZqControl* const control = Find(19);
  ZqContext* const context = Zq_MakeContextForDialog(dialog);
  const ZqRect pixel{320, 202, 321, 203};
  const Sheet sheet{{0, 0, 1, 1}};
};

TEST_F(ZqDialogContexts, CaptureWhatTheDialogShows) {
  // Before it is shown there is what was drawn from outside.
  Zq_SetForeColor(context, &kGreen);
  Zq_PaintRect(context, &pixel);
  EXPECT_EQ(Capture(), 'g');
  EXPECT_EQ(lamp.drawCount, 0);

  Zq_ShowDialogModeless(dialog);
  EXPECT_EQ(Capture(), 'r');
  Switch(kBlue);
  EXPECT_EQ(Capture(), 'b');
  EXPECT_EQ(Capture(), 'b');
  EXPECT_EQ(lamp.drawCount, 2);
}

TEST_F(ZqDialogContexts, MayCaptureWhileTheDialogIsDrawn) {
  Zq_ShowDialogModeless(dialog);
  std::string seen;
  lamp.afterDrawing = [&] {
    seen += Capture();
    Zq_InvalControl(control);
    seen += Capture();
  };
  Switch(kBlue);
  EXPECT_EQ(Capture(), 'b');
  Behind(dialog)->Update();
  EXPECT_EQ(seen.find_first_not_of('b'), seen.npos);
  lamp.afterDrawing = nullptr;
}

// ---- Without arguments ----

template <class Result, class First, class... Others>
void CallWithNulls(First first, Result (*function)(First, Others...)) {
  function(first, Others{}...);
}

TEST_F(ZqContexts, DoNothingWithNulls) {
  const Sheet sheet({0, 0, 9, 9});
  const std::string before = sheet.Show();
  EXPECT_EQ(Zq_MakeContextForImageBuffer(nullptr), nullptr);
  EXPECT_EQ(Zq_MakeContextForDialog(nullptr), nullptr);
  Zq_DestroyContext(nullptr);
  for (ZqContext* const context : {static_cast<ZqContext*>(nullptr), sheet.context}) {
    const auto call = [context](auto... functions) { (CallWithNulls(context, functions), ...); };
    call(Zq_SetClip, Zq_GetClip, Zq_SetPenMode, Zq_GetPenMode, Zq_SetForeColor, Zq_GetForeColor,
         Zq_SetBackColor, Zq_GetBackColor, Zq_MoveTo, Zq_GetPenLocation, Zq_FrameRect, Zq_PaintRect,
         Zq_EraseRect, Zq_FrameOval, Zq_PaintOval, Zq_HiliteRect, Zq_DrawImage, Zq_CaptureImage,
         Zq_SetTextSize, Zq_GetTextSize, Zq_SetTextStyle, Zq_GetTextStyle, Zq_MeasureText, Zq_GetFontMetrics,
         Zq_DrawText, Zq_DrawTextToFit, Zq_DrawTextInRect);
  }
  Zq_LineTo(nullptr, 5, 5);
  Zq_DrawImage(sheet.context, sheet.image, &sheet.bounds, nullptr);
  Zq_CaptureImage(sheet.context, sheet.image, nullptr, &sheet.bounds);
  Zq_HiliteRect(sheet.context, &sheet.bounds, &kBlack, nullptr);
  Zq_DrawText(sheet.context, nullptr, 5);
  Zq_DrawTextInRect(sheet.context, "text", 4, nullptr);
  EXPECT_EQ(sheet.Show(), before);
}

}  // namespace
