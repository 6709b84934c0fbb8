#include <gtest/gtest.h>

#include "framework/controls/edit_text.h"
#include "framework/foundation/units/units.h"
#include "tests/framework/controls/control_application.h"

namespace keys = desktop::keys;

namespace {

struct UnitFieldsTest : testing::Test, test_support::ControlApplication<test_support::TargetWindow> {
  std::string GetText() const {
    FWStr<63> text;
    field.GetText(&text);
    return std::string(text.View());
  }
  // Everything in the field is replaced.
  void Type(const char* text) {
    side.Then([&] { window.ViewMngr().SetKeyView(&field); }).Type(text);
    Play();
  }

  EditText& field = Add<EditText>(FWRect(10, 10, 200, 30));
  const int32_t id = field.GetID();
};

}  // namespace

TEST_F(UnitFieldsTest, AFieldTakesLengthsAndNothingElse) {
  FWLengthUnit::SetLength(&window, id, 0.4572, &FWYard);
  EXPECT_EQ(GetText(), "1' 6\"");
  side.Then([&] {
    window.ViewMngr().SetKeyView(&field);
    field.SetSelection(0, 0);
  });
  side.Stroke(keys::kDelete).Type("x4");  // an x is refused
  Play();
  EXPECT_EQ(GetText(), "4' 6\"");
  double value = 0;
  FWLengthUnit* unit = nullptr;
  EXPECT_TRUE(FWLengthUnit::GetLength(&window, id, &value, &unit));
  EXPECT_DOUBLE_EQ(value, 4.5);
  EXPECT_EQ(unit, &FWFoot);

  Type("1 yd.-2' 3\"");
  EXPECT_EQ(GetText(), "1 yd.-2' 3\"");
  EXPECT_TRUE(FWLengthUnit::GetLength(&window, id, &value, &unit));
  EXPECT_DOUBLE_EQ(unit->ToReference(value), 5.25 * 0.3048);

  FWLengthUnit::SetLength(&window, id, 2.5, nullptr);
  EXPECT_EQ(GetText(), "2.5m");
}

TEST_F(UnitFieldsTest, AFieldTakesAngles) {
  FWAngleUnit::SetAngle(&window, id, 3.14159265359 / 6, nullptr);
  EXPECT_EQ(GetText(), "30deg");
  Type("1 deg 30 ft'");
  EXPECT_EQ(GetText(), "1 deg 30 '");
  double value = 0;
  FWAngleUnit* unit = nullptr;
  EXPECT_TRUE(FWAngleUnit::GetAngle(&window, id, &value, &unit));
  EXPECT_DOUBLE_EQ(value, 1.5);
  EXPECT_EQ(unit, &FWDegree);
}
