#include <gtest/gtest.h>

#include "framework/controls/edit_text.h"
#include "framework/controls/outline/list_box.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/progress_bars.h"
#include "framework/controls/push_button.h"
#include "framework/controls/registered_views.h"
#include "framework/controls/static_text.h"
#include "framework/controls/text_dialog.h"
#include "framework/controls/user_message.h"
#include "framework/foundation/pictures/clipboard.h"
#include "framework/foundation/text/regex_lexer.h"
#include "tests/framework/controls/control_application.h"
#include "tests/support/recorded_alerts.h"

using desktop::Point;
namespace keys = desktop::keys;

namespace {

struct CountingWindow : FWWindow {
  CountingWindow() : FWWindow(kOrdinary) {}
  bool ControlHit(FWView* /*view*/) override { return ++hits; }
  void NotifyTypingDone(FWView* /*target*/) override { ++pauses; }
  int32_t hits = 0, pauses = 0;
};

struct ControlsTest : testing::Test, test_support::ControlApplication<CountingWindow> {};

}  // namespace

TEST_F(ControlsTest, AButtonActsWhenItIsReleasedInside) {
  PushButton& button = Add<PushButton>(FWRect(10, 10, 80, 30), "Go", 0);
  const auto press = [&] { side.Press(content + Point{20, 20}); };
  press();
  side.Then([&] { EXPECT_TRUE(button.GetState()); }).Move(content + Point{200, 20});
  side.Then([&] { EXPECT_FALSE(button.GetState()); }).Release();
  application.Run();
  EXPECT_EQ(window.hits, 0);

  press();
  side.Move(content + Point{200, 20}).Move(content + Point{30, 20}).Release();
  application.Run();
  EXPECT_EQ(window.hits, 1);
  EXPECT_FALSE(button.GetState());

  button.SetKind(PushButton::kToggle);
  press();
  side.Release();
  application.Run();
  EXPECT_TRUE(button.GetState());
}

TEST_F(ControlsTest, TextsAndPicturesTakeTheirSize) {
  const StaticText& label = Add<StaticText>(FWRect(30, 20, 0, 0), "Hamburg", StaticText::kLabel);
  EXPECT_EQ(label.GetBounds(), FWRect(30, 20, 75, 33));
  const StaticText& block = Add<StaticText>(FWRect(30, 20, 90, 80), "Hamburg", StaticText::kBlock);
  EXPECT_EQ(block.GetBounds(), FWRect(30, 20, 90, 80));
  const PictureBox& picture = Add<PictureBox>(FWRect(5, 5, 0, 0), 140);
  EXPECT_EQ(picture.GetBounds(), FWRect(5, 5, 39, 39));
  const EditText& field = Add<EditText>(FWRect(10, 10, 20, 200), "Hamburg");
  EXPECT_EQ(field.GetBounds(), FWRect(10, 10, 10 + 45 + 2 + 13, 28));
}

TEST_F(ControlsTest, AFieldIsTypedIntoAndTellsWhenThatPauses) {
  EditText& field = Add<EditText>(FWRect(10, 10, 200, 28));
  side.Click(content + Point{20, 20}).Type("abc def").PassTime(300);
  side.Then([&] { EXPECT_EQ(window.pauses, 0); }).PassTime(300);
  application.Run();
  EXPECT_EQ(window.pauses, 1);
  EXPECT_EQ(window.hits, 7);

  const Point word = content + Point{16, 20};
  side.Click(word).PassTime(50).Click(word).KeyDown(keys::kControl).Stroke('X', "\x18").KeyUp(keys::kControl);
  application.Run();
  FWStr<31> text;
  field.GetText(&text);
  EXPECT_EQ(text, "abc def") << "Ctrl+X belongs to the menu";
  FWEvent event;
  window.DoCut(event);
  field.GetText(&text);
  EXPECT_EQ(text, " def");
  field.SetEditable(false);
  window.DoPaste(event);
  EXPECT_EQ(field.GetTextLength(), 4);
}

TEST_F(ControlsTest, AFieldTakesWhatItsLexerKnows) {
  RELexer lengths;
  lengths.Reset(true, false);
  lengths.AddPattern("([0-9]+ (m | cm))%", 1);
  lengths.Compile();
  EditText& field = Add<EditText>(FWRect(10, 10, 200, 28));
  field.SetPattern(&lengths);
  auto* const copy = static_cast<EditText*>(field.Duplicate(FWPoint{30, 0}));
  window.ViewMngr().GetViewTree()->AddLastChild(copy);
  for (EditText* const each : {&field, copy}) {
    window.ViewMngr().SetKeyView(each);
    side.Type("1x2cmm");
    application.Run();
    FWStr<31> text;
    each->GetText(&text);
    EXPECT_EQ(text, "12cm");
  }
}

TEST_F(ControlsTest, AFieldKeepsWhatIsTypedBeforeItIsFirstDrawn) {
  EditText& field = Add<EditText>(FWRect(10, 10, 200, 28));
  FWStr<31> text("old");
  field.SetText(text);
  window.ViewMngr().SetKeyView(&field);
  desktop::Get().messages.Post({.kind = desktop::Message::Kind::keyDown, .key = 'A', .text = "a"});
  side.Type("b");
  application.Run();
  field.GetText(&text);
  EXPECT_EQ(text, "ab");
}

// Which would take minutes if each click measured all of the text.
TEST_F(ControlsTest, AClickPutsTheCaretAtTheNearestPlaceOfALongText) {
  EditText& field = Add<EditText>(FWRect(10, 10, 200, 28));
  const std::string start = "Il mmW \u00e9.\u00e9 Wi";
  field.SetText(start + std::string(64000, 'x'));
  window.ViewMngr().SetKeyView(&field);
  constexpr int32_t kLeft = 13;  // inside of its frame
  for (int32_t distance = 0; distance < 60; ++distance) {
    side.Click(content + Point{kLeft + distance, 20}).PassTime(1000);
    application.Run();
    int32_t caret = 0, end = 0;
    field.GetSelection(&caret, &end);
    EXPECT_EQ(caret, end);
    const auto farFrom = [&](int32_t place) {
      return std::abs(FWTextStyle().MeasureText(std::string_view(start).substr(0, size_t(place))) - distance);
    };
    for (int32_t place = 0; place < int32_t(start.size()); ++place) {
      if (start[size_t(place)] == '\xA9') continue;  // inside of a character
      EXPECT_LE(farFrom(caret), farFrom(place)) << distance;
    }
  }
}

// The window would tell it half a second after the last key.
TEST_F(ControlsTest, AFieldThatIsDeletedWhileItIsTypedIntoIsForgotten) {
  EditText& field = Add<EditText>(FWRect(10, 10, 200, 28));
  side.Click(content + Point{20, 20}).Type("a").Then([&] {
    window.ViewMngr().GetViewTree()->DeleteChildren();
  });
  side.PassTime(1000).Click(content + Point{20, 20}).Type("b");
  application.Run();
  EXPECT_EQ(window.pauses, 0);
  EXPECT_EQ(window.ViewMngr().GetKeyView(), nullptr);
  static_cast<void>(field);
}

TEST_F(ControlsTest, AProgressBarFillsInProportion) {
  StatusBar bar(&window, 0, 200);
  bar.SetBounds(FWRect(0, 0, 169, 99));
  const struct { int32_t value, shown, fill; } cases[] = {{100, 100, 82}, {250, 200, 165}, {-5, 0, 0}};
  for (const auto& each : cases) {
    bar.SetValue(each.value);
    EXPECT_EQ(bar.GetValue(), each.shown);
    EXPECT_EQ(bar.GetFill(), each.fill);
  }
}

TEST_F(ControlsTest, AMessageTellsWhichButtonWasChosen) {
  const struct {
    const char* name;
    int32_t key;
    const char* text;
    FWUserMsg::HitButton hit;
    bool answer;
  } cases[] = {
      {"Return", keys::kReturn, "\r", FWQuestion::kFirst, true},
      {"Escape", keys::kEscape, "", FWQuestion::kNone, false},
      {"first letter", 'D', "d", FWQuestion::kThird, true},
  };
  for (const auto& each : cases) {
    FWUserMsg message("Save changes to \"%s\"?", "100 %s");
    message.SetTitles("Save", "Cancel", "Don't Save");
    side.Stroke(each.key, each.text);
    EXPECT_EQ(message.DoModal(), each.answer) << each.name;
    EXPECT_EQ(message.GetHitButton(), each.hit) << each.name;
    Dependable::SendMessage(&message, Dependable::IsBeingDeleted);
  }
}

TEST_F(ControlsTest, ALongMessageEndsWithAWholeCharacter) {
  std::string text;
  while (text.size() < 2000) text += "é";
  FWUserMsg message("%s", text.c_str());
  side.Then([&] {
    const auto* const shown = dynamic_cast<StaticText*>(message.ViewMngr().GetViewTree()->FirstChild());
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->GetText(), text.substr(0, 1022));
  });
  side.Stroke(keys::kReturn, "\r");
  EXPECT_TRUE(message.DoModal());
  Dependable::SendMessage(&message, Dependable::IsBeingDeleted);
}

// Two texts that differ in their last digit alone look different.
TEST_F(ControlsTest, TheEndOfALongTextCanBeRead) {
  const auto show = [this](FWModalDialog&& dialog) {
    std::vector<uint32_t> picture;
    side.Then([&] { picture = test_support::CopyPixels(desktop::Get().windows.Pixels(dialog.GetHWND())); });
    side.Stroke(keys::kReturn, "\r");
    dialog.DoModal();
    Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
    return picture;
  };
  const std::string texts[] = {
      "Could not read /home/person/films/house/scenes/kitchen/models/chairs/old_chair_with_arms.0",
      "The port number is already in use, please enter another one than 1477",
      std::string(100, 'M'),
      "One" + std::string(20, '\r') + "Two ",
  };
  for (const std::string& text : texts) {
    EXPECT_NE(show(FWUserMsg("%s1", text.c_str())), show(FWUserMsg("%s2", text.c_str()))) << text;
    FWStr<63> name;
    EXPECT_NE(show(FWGetTextDlog((text + '1').c_str(), &name, nullptr)),
              show(FWGetTextDlog((text + '2').c_str(), &name, nullptr)))
        << text;
  }
}

TEST_F(ControlsTest, AccessorsReportAControlOfAnotherClass) {
  Add<PushButton>(FWRect(10, 10, 80, 30), "Go", 0).SetID(7);
  const test_support::RecordedAlerts alerts;
  EXPECT_EQ(EditText::GGetLong(&window, 7), 0);
  ASSERT_EQ(alerts.Count(), 1u);
  EXPECT_TRUE(alerts.Last().ends_with("in EditText.\r\rCalled 'GGetLong' on a non-EditText object."));
  EXPECT_FALSE(ListBox::ListHasSelection(&window, 7));
  EXPECT_TRUE(alerts.LastIsFrom("FWListBox", 440));
}
