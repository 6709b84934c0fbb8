#include "colorpicker/window_preferences.h"

#include <gtest/gtest.h>

#include "common/native_frame_header.h"
#include "framework/application/documents/app.h"
#include "framework/controls/registered_views.h"
#include "tests/support/recorded_alerts.h"
#include "tests/support/scripted_application.h"

using desktop::Point;
namespace keys = desktop::keys;

namespace {

constexpr FWColor kRed(255, 255, 0, 0), kGrey(255, 90, 90, 90);

// As the layout numbers them.
enum ControlID : int32_t {
  kRedSlider = 5,
  kGreenText = 9,
  kBlueText = 10,
  kRedText = 15,
  kChoice = 16,
  kSize = 19,
  kBold = 20,
  kFlag = 24,
  kPicture = 35
};

struct WindowPreferencesTest : testing::Test {
  WindowPreferencesTest() {
    FWInstallControls();
    other.Create(document, 0);
    other.SetBackColor(kGrey);
  }
  ~WindowPreferencesTest() override {
    Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
    Dependable::Delete(document);
  }

  Point PlaceOf(int32_t id, int32_t fromLeft = 6, int32_t fromTop = 6) {
    const FWRect bounds = dialog.ViewMngr().FindViewByID(id)->GetWindowBounds();
    FWPoint place;
    place.Set(bounds.left + fromLeft, bounds.top + fromTop);
    dialog.LocalToGlobal(&place);
    return {place.h, place.v};
  }
  void ChooseColor(int32_t index) { side.Click(PlaceOf(kChoice, 6, 6 + 14 * index)); }

  test_support::ScriptedApplication application;
  desktop::ScriptedSide& side = *application.side;
  FWWindow& target = test_support::OpenWindow<FWWindow>(FWRect(10, 10, 210, 110), FWWindow::kOrdinary);
  FWWindow& tool = test_support::OpenWindow<FWWindow>(FWRect(10, 10, 210, 110), FWWindow::kOrdinary);
  FWDocument* const document = new FWDocument;
  FWWindow& other = *new FWWindow(FWWindow::kOrdinary);  // the document's
  WindowPrefDlg dialog{nullptr, target};
};

}  // namespace

TEST_F(WindowPreferencesTest, GivesFontAndColorsToWindowsOfDocuments) {
  const FWColor title = target.GetTitleColor();
  const FWTextStyle font = tool.GetFont();
  side.Press(PlaceOf(kRedSlider, 60)).Move(PlaceOf(kRedSlider, 300)).Release();
  side.Click(PlaceOf(kBold)).Click(PlaceOf(kFlag));
  side.Then([&] { dialog.ViewMngr().SetKeyView(dialog.ViewMngr().FindViewByID(kSize)); });
  side.Type("12").Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(dialog.DoModal());
  for (const FWWindow* window : {&target, &other}) {
    EXPECT_EQ(window->GetTitleColor(), FWColor(255, 255, title.green, title.blue));
    EXPECT_EQ(window->GetFont(), (FWTextStyle{.size = 12, .style = FWTextStyle::kBold}));
    EXPECT_TRUE(window->GetSpareFlag());
  }
  EXPECT_EQ(other.GetBackColor(), kGrey) << "nobody has chosen another one";
  EXPECT_EQ(tool.GetFont(), font);
  EXPECT_EQ(tool.GetTitleColor(), title);
}

TEST_F(WindowPreferencesTest, TakesChannelsAsNumbers) {
  ChooseColor(3);
  for (const int32_t text : {kRedText, kGreenText, kBlueText}) {
    side.Then([this, text] { dialog.ViewMngr().SetKeyView(dialog.ViewMngr().FindViewByID(text)); });
    side.Type(text == kRedText ? "7x" : "0");  // more than there is; the letter is refused
  }
  side.Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(dialog.DoModal());
  EXPECT_EQ(target.GetBackColor(), kRed);
  EXPECT_EQ(other.GetBackColor(), kRed);
}

TEST_F(WindowPreferencesTest, KeepsWhatIsOnlyLookedAt) {
  const FWColor title = target.GetTitleColor(), text = target.GetTitleTextColor();
  for (int32_t color = 0; color < 4; ++color) {
    ChooseColor(color);
    side.Stroke(keys::kTab).Stroke(keys::kLeft).Stroke(keys::kTab).Stroke(keys::kRight);
  }
  side.Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(dialog.DoModal());
  EXPECT_EQ(target.GetTitleColor(), title);
  EXPECT_EQ(target.GetTitleTextColor(), text);
  EXPECT_EQ(target.GetFont(), FWTextStyle());
  EXPECT_EQ(other.GetBackColor(), kGrey);

  side.Press(PlaceOf(kRedSlider, 60)).Move(PlaceOf(kRedSlider, 300)).Release().Stroke(keys::kEscape);
  EXPECT_FALSE(dialog.DoModal());
  EXPECT_EQ(target.GetTitleColor(), title);
}

TEST_F(WindowPreferencesTest, TakesTheColorOfAPicture) {
  const std::string_view body("\0\xFF\0\0\0\0\0\xFF", 8);  // a red pixel and a blue one
  const ImageInfoRec info{.imageRect = {0, 0, 1, 2},
                          .depth = 24,
                          .frameRect = {0, 0, 1, 2},
                          .runLengthCoded = 1,
                          .bodyLength = uint32_t(body.size())};
  const test_support::TemporaryFolder folder;
  const std::string head("\0\1\0\0\0\1", 6);
  const test_support::RecordedAlerts alerts;
  side.AnswerFiles({folder.Write("sunset.img", head + EncodeImageInfo(info) + std::string(body))});
  side.AnswerFiles({folder.Write("broken.img", head + "?")});
  side.Click(PlaceOf(kPicture)).Click(PlaceOf(kPicture)).Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(dialog.DoModal());
  EXPECT_EQ(target.GetTitleColor(), FWColor(255, 127, 0, 127));
  EXPECT_EQ(alerts.Count(), 1u);
  ASSERT_EQ(side.questions.size(), 2u);
}
