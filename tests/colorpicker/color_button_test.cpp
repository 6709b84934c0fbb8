#include "colorpicker/color_button.h"

#include <gtest/gtest.h>

#include "colorpicker/color_scrap.h"
#include "colorpicker/registered_views.h"
#include "framework/application/views/container_views.h"
#include "framework/application/views/window_layout.h"
#include "tests/support/pixels.h"
#include "tests/support/recorded_alerts.h"
#include "tests/support/scripted_application.h"

using desktop::Point;
using test_support::CopyFrame;
namespace keys = desktop::keys;

namespace {

constexpr FWColor kRed(255, 255, 0, 0), kBlue(255, 0, 0, 255);

struct ColorButtonTest : testing::Test {
  ColorButton& Add(const FWRect& rect, const FWColor& color) {
    auto* const button = new ColorButton;
    button->Init(&window, rect, color);
    window.ViewMngr().GetViewTree()->AddLastChild(button);
    return *button;
  }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
  struct Target : FWWindow {
    Target() : FWWindow(kOrdinary) {}
    bool ControlHit(FWView* view) override {
      hits.push_back(view);
      return true;
    }
    std::vector<FWView*> hits;
  };
  Target& window = test_support::OpenWindow<Target>(FWRect(10, 10, 210, 110));
  ColorButton& red = Add(FWRect(10, 10, 50, 30), kRed);
  ColorButton& blue = Add(FWRect(60, 10, 100, 30), kBlue);
  const Point onRed{43, 55}, onBlue{93, 55}, beside{43, 90};
};

}  // namespace

TEST_F(ColorButtonTest, AColorIsDraggedToAnother) {
  std::vector<uint32_t> before;
  side.Then([&] { before = CopyFrame(); });
  side.Press(onRed).Move(beside).Move(onBlue).Then([&] { EXPECT_NE(CopyFrame(), before); });
  side.Move(beside).Then([&] { EXPECT_EQ(CopyFrame(), before); });
  side.Move(onRed).Then([&] { EXPECT_EQ(CopyFrame(), before); }).Move(beside).Release();
  application.Run();
  EXPECT_TRUE(window.hits.empty());
  EXPECT_EQ(blue.GetColor(), kBlue);

  side.Press(onRed).Move(onBlue).Release();
  application.Run();
  EXPECT_EQ(window.hits, std::vector<FWView*>{&blue});
  EXPECT_EQ(blue.GetColor(), kRed);
  const std::vector<uint32_t> drawn = CopyFrame();
  window.InvalRect(nullptr);
  window.Update();
  EXPECT_EQ(CopyFrame(), drawn);
}

TEST_F(ColorButtonTest, TakesNothingThatCannotBeSeen) {
  window.Hide();
  window.Show();
  blue.SetVisible(false);
  side.Press(onRed).Move(onBlue).Release();
  application.Run();
  EXPECT_EQ(blue.GetColor(), kBlue);
  blue.SetVisible(true);
  side.Press(onRed).Move(onBlue).Release();
  application.Run();
  EXPECT_EQ(blue.GetColor(), kRed);
}

TEST_F(ColorButtonTest, ShowsWhatIsTriedInThePicker) {
  side.Click(onRed).Stroke(keys::kReturn, "\r");
  application.Run();
  EXPECT_EQ(red.GetColor(), kRed);
  EXPECT_EQ(window.hits.size(), 1u);

  side.Click(onRed).Then([&] { red.SetColor(kBlue); }).Stroke(keys::kEscape, "\x1B");
  application.Run();
  EXPECT_EQ(red.GetColor(), kRed);
  EXPECT_EQ(window.hits.size(), 3u);  // once more for the old colour
}

TEST_F(ColorButtonTest, IsStoredInLayouts) {
  FWInstallColorControls();
  ParentWindow root;
  auto* const button = new ColorButton;
  button->Init(nullptr, FWRect(5, 5, 10, 45), FWColor(4, 3, 2, 1));
  button->SetHasAlpha(false);
  button->SetPickerTitle("Shade");
  root.AddLastChild(button);
  const std::string bytes = FWWindowLayout::Write(root, 1);
  root.DeleteChildren();
  EXPECT_TRUE(bytes.ends_with(std::string("\4\3\2\1\0Shade\0", 11)));

  GlobalSerialStream stream(bytes.data(), int32_t(bytes.size()), 1);
  const FWWindowLayout layout = FWWindowLayout::Read(stream);
  ASSERT_EQ(layout.views.size(), 2u);
  const auto& read = dynamic_cast<ColorButton&>(*layout.views[1]);
  EXPECT_EQ(read.GetColor(), FWColor(4, 3, 2, 1));
  EXPECT_FALSE(read.HasAlpha());
  EXPECT_EQ(read.GetBounds().Width(), 15);
  EXPECT_EQ(read.GetBounds().Height(), 40);
}

TEST_F(ColorButtonTest, HostsReachItByItsID) {
  ColorButton::GSetColor(&window, blue.GetID(), FWColor(4, 3, 2, 1));
  EXPECT_EQ(ColorButton::GGetColor(&window, blue.GetID()), FWColor(4, 3, 2, 1));
  const ColorScrap scrap(blue.GetColor());
  const void* data;
  int32_t size;
  scrap.GetData(&data, &size);
  EXPECT_EQ(std::string_view(static_cast<const char*>(data), size_t(size)), "\4\3\2\1");

  const test_support::RecordedAlerts alerts;
  EXPECT_EQ(ColorButton::GGetColor(&window, 999), kFWBlack);
  EXPECT_EQ(alerts.Count(), 1u);
}
