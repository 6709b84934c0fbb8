#include <gtest/gtest.h>

#include <random>

#include "colorpicker/registered_views.h"
#include "common/four_char_code.h"
#include "framework/controls/check_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/radio_button_set.h"
#include "framework/controls/registered_views.h"
#include "framework/foundation/resources/resources.h"
#include "tests/framework/controls/control_application.h"
#include "tests/support/opened_resources.h"
#include "tests/support/recorded_alerts.h"
#include "tests/support/stored_bytes.h"

using test_support::StoredBytes;

namespace {

constexpr uint8_t kNo = 0, kYes = 1, kVersion = 1;

// As a window layout has it: at 20 10 220 26.
template <class Control>
std::unique_ptr<Control> ReadControl(int32_t version, const StoredBytes& fields) {
  StoredBytes body;
  body.Put(uint8_t(version), kVersion, kVersion, kVersion, 1).Repeat(5, 0);
  body.Put(kNo, 0, int16_t(10), int16_t(20), int16_t(26), int16_t(220));
  body.Put(kNo, kNo, kYes, kNo, 7, 7, kNo).Raw(fields.bytes);
  StoredBytes record;
  record.Put(kVersion, 10).Raw(Control::kClassName).Put(kNo, int32_t(body.bytes.size())).Raw(body.bytes);
  GlobalSerialStream stream(record.bytes.data(), int32_t(record.bytes.size()), 1);
  stream.format = 2;
  return std::unique_ptr<Control>(dynamic_cast<Control*>(FWView::CreateFromStream(stream)));
}

std::string Text(const char* text) { return std::string(text) + '\0'; }

struct StoredControlsTest : testing::Test {
  StoredControlsTest() {
    FWInstallControls();
    FWInstallColorControls();
  }
};

}  // namespace

TEST_F(StoredControlsTest, HaveWhatIsStored) {
  const auto box = ReadControl<CheckBox>(1, StoredBytes().Raw(Text("On")).Repeat(6, 0).Put(kNo, kNo, kNo));
  ASSERT_TRUE(box);
  EXPECT_FALSE(box->GetState());
  EXPECT_EQ(box->GetBounds(), FWRect(20, 10, 220, 26));

  StoredBytes buttons;
  buttons.Put(2);
  for (const char* title : {"One", "Two"}) buttons.Repeat(6, -1).Raw(Text(title));
  const auto set = ReadControl<RadioButtonSet>(1, buttons.Put(9, 0, 0));
  ASSERT_TRUE(set);
  EXPECT_EQ(set->GetButton(), 1) << "there is no tenth one";
  EXPECT_EQ(set->GetBounds().Height(), 28);
  EXPECT_FALSE(ReadControl<RadioButtonSet>(1, StoredBytes().Put(INT32_MAX))) << "ends too early";
}

// The box of a pop-up stays in its place, whatever the label's width is now.
TEST_F(StoredControlsTest, PopupsOfBothVersionsAreRead) {
  const auto fields = [](bool hasWidth) {
    StoredBytes bytes;
    bytes.Raw(Text("Size:")).Put(kYes, 1, kNo);
    if (hasWidth) bytes.Put(int16_t(60));
    return bytes.Put(2).Raw(Text("Small") + Text("Large"));
  };
  const auto older = ReadControl<Popup>(1, fields(false)), newer = ReadControl<Popup>(2, fields(true));
  ASSERT_TRUE(older && newer);
  EXPECT_EQ(newer->GetSelectedItem(), 1);
  EXPECT_EQ(newer->GetPopupMenu()->GetMenu()->CountItems(), 2);
  EXPECT_EQ(older->GetBounds(), FWRect(20, 10, 220, 26));
  const int32_t labelWidth = newer->GetWindowFont().MeasureText("Size:") + 2;
  EXPECT_EQ(newer->GetBounds(), FWRect(20 + 60 - labelWidth, 10, 220, 26));
}

// Plug-ins bring layouts along. Whatever is in them, the window can be drawn and used.
TEST_F(StoredControlsTest, DamagedLayoutsDoNoHarm) {
  std::mt19937 random(5);
  const auto upTo = [&random](size_t most) { return std::uniform_int_distribution<size_t>(0, most)(random); };
  for (int32_t round = 0; round < 200; ++round) {
    test_support::ControlApplication<test_support::TargetWindow> application;
    const test_support::RecordedAlerts alerts;
    const FWResourceBuffer gallery(FourCC("WINT"), 2000);
    ASSERT_GT(gallery.GetSize(), 1000);
    std::string layout(gallery.GetData(), gallery.GetData() + gallery.GetSize());
    for (size_t damage = upTo(8); damage < 9; ++damage)
      layout[upTo(layout.size() - 1)] = char(upTo(1) ? upTo(255) : 0xFF * upTo(1));
    const test_support::OpenedResources damaged(
        {{.type = FourCC("WINT"), .id = 2001, .name = "", .bytes = layout}});
    application.window.ViewMngr().LoadFromResource(2001);
    application.window.ViewMngr().ShowViews();
    for (int32_t click = 0; click < 10; ++click)
      application.side.Click({int32_t(upTo(400)), int32_t(upTo(300))}).Stroke(desktop::keys::kEscape);
    application.application.Run();
  }
}
