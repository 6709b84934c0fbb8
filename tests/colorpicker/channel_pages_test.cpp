#include "colorpicker/channel_pages.h"

#include <gtest/gtest.h>

#include <vector>

#include "colorpicker/picker_manager.h"
#include "tests/support/pixels.h"
#include "tests/support/scripted_application.h"

using desktop::Point;

namespace {

struct ChannelPagesTest : testing::Test {
  ~ChannelPagesTest() override {
    for (const auto& page : manager.GetPages()) page->Detach();
  }
  FWColorPicker& Open(int32_t id) {
    FWColorPicker& page = *manager.FindPage(id);
    page.Attach(window, 20, 40);
    page.SetColor(manager.GetColor());
    window.InvalRect(nullptr);
    window.Update();
    return page;
  }
  template <class Control>
  std::vector<Control*> Find() {
    std::vector<Control*> found;
    for (FWView* view = window.ViewMngr().GetViewTree()->FirstChild(); view; view = view->NextPeer()) {
      if (auto* const control = dynamic_cast<Control*>(view)) found.push_back(control);
    }
    return found;
  }
  std::vector<std::string> Numbers() {
    std::vector<std::string> numbers;
    for (const EditText* const field : Find<EditText>()) {
      FWStr<63> text;
      field->GetText(&text);
      numbers.emplace_back(text.GetText());
    }
    return numbers;
  }
  static Point Middle(const FWView& view) {
    const FWRect& bounds = view.GetBounds();
    return Point{103, 125} + Point{(bounds.left + bounds.right) / 2, (bounds.top + bounds.bottom) / 2};
  }
  void ExpectPictureStaysWhenDrawnAgain() {
    const auto before = test_support::CopyFrame();
    window.InvalRect(nullptr);
    window.Update();
    EXPECT_TRUE(before == test_support::CopyFrame());
  }
  FWColor Color() const { return FWColor(manager.GetColor()); }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
  FWWindow& window = test_support::OpenWindow<FWWindow>(FWRect(100, 100, 400, 300), FWWindow::kOrdinary);
  FWColorPickerManager manager;
};
using Strings = std::vector<std::string>;

}  // namespace

TEST_F(ChannelPagesTest, ShowTheChannelsOfAColor) {
  manager.SetHasAlpha(true);
  manager.SetColor({1, 0.2f, 0.5f, 0.8f});
  const struct {
    int32_t id;
    FWPoint size;
    Strings numbers;
  } cases[] = {
      {FWColorPicker::kRGBPage, {78, 153}, {"100.0", "20.0", "50.0", "80.0"}},
      {FWColorPicker::kHSVPage, {58, 156}, {"210.0", "75.0", "80.0"}},
      {FWColorPicker::kCMYKPage, {78, 156}, {"75.0", "37.5", "0.0", "20.0"}},
  };
  for (const auto& each : cases) {
    FWColorPicker& page = Open(each.id);
    EXPECT_EQ(page.GetSize(), each.size);
    EXPECT_EQ(Numbers(), each.numbers);
    page.Detach();
  }
  Open(FWColorPicker::kCMYKPage);
  manager.SetColor({1, 0, 0, 0});
  EXPECT_EQ(Numbers(), (Strings{"0.0", "0.0", "0.0", "100.0"}));
}

TEST_F(ChannelPagesTest, TakeNumbersThatAreTyped) {
  const struct {
    int32_t page;
    size_t row;
    const char* text;
    FWColor color;
    float slider;
  } cases[] = {
      {FWColorPicker::kRGBPage, 0, "100", {102, 255, 127, 204}, 1},
      {FWColorPicker::kRGBPage, 0, "110", {102, 255, 127, 204}, 1},
      {FWColorPicker::kRGBPage, 2, "-5", {102, 51, 127, 0}, 0},
      {FWColorPicker::kHSVPage, 0, "10", {102, 204, 76, 51}, 10},
      {FWColorPicker::kHSVPage, 0, "370", {102, 204, 76, 51}, 360},
      {FWColorPicker::kHSVPage, 0, "-10", {102, 51, 127, 204}, 0},
      {FWColorPicker::kCMYKPage, 3, "100", {102, 0, 0, 0}, 1},
      {FWColorPicker::kCMYKPage, 3, "1e9", {102, 0, 0, 0}, 1},
  };
  for (const auto& each : cases) {
    manager.SetColor({0.4f, 0.2f, 0.5f, 0.8f});
    FWColorPicker& page = Open(each.page);
    EditText* const field = Find<EditText>()[each.row];
    field->SetText(each.text);
    page.ControlHit(field);
    EXPECT_EQ(Color(), each.color) << each.text;
    EXPECT_EQ(Find<ColorSlider>()[each.row]->GetValue(), each.slider) << each.text;
    page.Detach();
  }
}

// It shows less of them than there is.
TEST_F(ChannelPagesTest, KeepTheColorWhenOnlyTheCaretMoves) {
  manager.SetColor({1, 1 / 3.0f, 0, 0});
  Open(FWColorPicker::kRGBPage);
  side.Click(Middle(*Find<EditText>()[0])).Stroke(desktop::keys::kLeft);
  application.Run();
  EXPECT_EQ(Color(), FWColor(255, 85, 0, 0));
}

TEST_F(ChannelPagesTest, FollowASliderWithNumbersAndRamps) {
  for (const int32_t id : {FWColorPicker::kRGBPage, FWColorPicker::kHSVPage, FWColorPicker::kCMYKPage}) {
    manager.SetColor({1, 0.2f, 0.5f, 0.8f});
    FWColorPicker& page = Open(id);
    const auto sliders = Find<ColorSlider>();
    const Point start = Middle(*sliders[0]);
    const uint32_t rampBefore = sliders[1]->GetPainter()->PaintPixel(50, 0, 100, 0);
    side.Press(start).Move(start + Point{-30, 0}).Then([&] { ExpectPictureStaysWhenDrawnAgain(); });
    side.Move(start + Point{500, 0}).Then([&] { ExpectPictureStaysWhenDrawnAgain(); }).Release();
    application.Run();
    EXPECT_EQ(sliders[0]->GetValue(), sliders[0]->GetMax());
    EXPECT_EQ(Numbers()[0], id == FWColorPicker::kHSVPage ? "360.0" : "100.0");
    EXPECT_NE(sliders[1]->GetPainter()->PaintPixel(50, 0, 100, 0), rampBefore);
    ExpectPictureStaysWhenDrawnAgain();
    page.Detach();
  }
}

// A slider that was moved would forget the hue with the last of the saturation.
TEST_F(ChannelPagesTest, AGreyKeepsItsHue) {
  manager.SetColor({1, 0, 0, 1});
  FWColorPicker& page = Open(FWColorPicker::kHSVPage);
  ColorSlider* const saturation = Find<ColorSlider>()[1];
  for (const float value : {0.0f, 1.0f}) {
    saturation->SetValue(value);
    page.ControlChanged(saturation, 1);
    EXPECT_EQ(saturation->GetPainter()->PaintPixel(100, 0, 100, 0), 0x0000FFu);
  }
  EXPECT_EQ(Color(), FWColor(255, 0, 0, 255));
}

TEST_F(ChannelPagesTest, ShowBytesWherePeopleWantThem) {
  manager.SetColor({0.25f, 0.5f, 1, 0});
  auto& page = static_cast<ARGBPicker&>(Open(FWColorPicker::kRGBPage));
  EXPECT_EQ(Numbers(), (Strings{"50.0", "100.0", "0.0"})) << "no alpha unless it is asked for";
  const RadioButtonSet& units = *Find<RadioButtonSet>()[0];
  side.Click(Middle(units) + Point{0, 7});
  application.Run();
  EXPECT_EQ(Numbers(), (Strings{"127", "255", "0"}));
  EXPECT_EQ(manager.GetColor().red, 0.5f);
  EXPECT_EQ(manager.GetColor().alpha, 0.25f);

  EditText* const red = Find<EditText>()[0];
  side.Click(Middle(*red)).Then([&] { red->SelectAll(); }).Type("51");
  application.Run();
  EXPECT_EQ(Color(), FWColor(63, 51, 255, 0));

  for (int32_t value = 0; value < 256; ++value) {
    red->SetLong(value);
    page.ControlHit(red);
    EXPECT_EQ(Color().red, value);
  }
  red->SetLong(51);
  page.ControlHit(red);

  page.Detach();
  EXPECT_FALSE(page.ShowsPercent());
  Open(FWColorPicker::kRGBPage);
  EXPECT_EQ(Numbers()[0], "51");
  page.SetUnits(true);
  EXPECT_EQ(Numbers()[0], "20.0");
}
