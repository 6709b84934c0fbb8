#include <gtest/gtest.h>

#include <algorithm>

#include "framework/application/events/event_loop.h"
#include "framework/controls/edit_text.h"
#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"
#include "tests/sample_application/sample_application.h"

using desktop::MouseButton;
using desktop::Point;
namespace keys = desktop::keys;

namespace {

// The whole program, with a person who does what a test says and then quits.
struct SampleApplicationTest : testing::Test {
  SampleApplicationTest() {
    auto newSide = std::make_unique<desktop::ScriptedSide>(500, 340);
    side = newSide.get();
    desktop::Begin(std::move(newSide));
    sample::Notes().clear();
  }
  static bool HasNote(const char* text) {
    return std::ranges::find(sample::Notes(), text) != sample::Notes().end();
  }

  void Run() {
    side->ChooseMenu("File/Quit");
    sample::Run();
  }

  desktop::ScriptedSide* side;
};

// In the frame; the window's content begins at (43, 55).
constexpr Point kAskButton{338, 125}, kBackground{343, 255}, kRedPatch{90, 180}, kBluePatch{200, 180},
    kNameField{95, 125};

}  // namespace

TEST_F(SampleApplicationTest, AsksWithDialogsOverDialogs) {
  side->Click(kAskButton);
  side->Stroke(keys::kReturn, "\r");  // no name: a message lies over the dialog
  side->Stroke(keys::kReturn, "\r");  // and is closed
  side->Type("Ada").Stroke(keys::kReturn, "\r");
  Run();
  EXPECT_TRUE(HasNote("hello Ada"));
}

TEST_F(SampleApplicationTest, LetsAPersonChooseFromAMenuInAMenu) {
  side->Press(kBackground, MouseButton::right).Release(MouseButton::right);
  side->Move(kBackground + Point{20, 50}).PassTime(400);  // the last item opens its own menu
  side->Move(kBackground + Point{90, 60}).Click(kBackground + Point{90, 60});
  Run();
  EXPECT_TRUE(HasNote("chose Light") || HasNote("chose Dark"));
}

TEST_F(SampleApplicationTest, DragsAColourAndGoesOnWithItsTimers) {
  side->Press(kRedPatch).Move(kRedPatch + Point{30, 0}).Move(kBluePatch).Release();
  side->PassTime(3000);
  Run();
  EXPECT_TRUE(HasNote("dropped a colour"));
  EXPECT_TRUE(HasNote("progress ended"));
}

TEST_F(SampleApplicationTest, ReadsADialogFromItsLayout) {
  side->ChooseMenu("File/Memory...").Type("2048").Stroke(keys::kReturn, "\r");
  Run();
  EXPECT_TRUE(HasNote("memory 2048"));
}

TEST_F(SampleApplicationTest, SharesWhatIsCopiedWithOtherPrograms) {
  side->Click(kNameField).Type("Ada").Click(kNameField).Click(kNameField);  // selects the word
  side->ChooseMenu("Edit/Copy").UseOtherProgram([&] {
    EXPECT_EQ(side->clipboardText, "Ada");
    side->clipboardText = "Eve";
  });
  side->UseOtherProgram([&] {
    side->clipboardText.reset();
    side->clipboardPicture = std::make_unique<ImageBuffer>(FWRect(0, 0, 2, 2));
  });
  side->UseOtherProgram([&] { EXPECT_EQ(side->clipboardText, std::nullopt); });  // has its picture still
  Run();
}

TEST_F(SampleApplicationTest, TypesIntoTheActiveWindow) {
  const auto typed = [](const FWWindow* window) {
    FWStr<63> text;
    static_cast<EditText*>(window->ViewMngr().GetKeyView())->GetText(&text);
    return std::string(text.View());
  };
  FWWindow *main = nullptr, *controls = nullptr;
  side->Click(kNameField).Type("Ada").Then([&] { main = GetFrontWindow(); });
  side->ChooseMenu("File/Show Controls...").Type("Eve").Then([&] {
    controls = GetFrontWindow();
    EXPECT_TRUE(controls->IsActive() && !main->IsActive());
    EXPECT_EQ(typed(controls), "Eve");
  });
  side->KeyDown(keys::kControl).Stroke(keys::kTab).KeyUp(keys::kControl).Then([&] {
    EXPECT_TRUE(main->IsActive() && !controls->IsActive());
  });
  side->Type("Bob").Then([&] { EXPECT_EQ(typed(main), "Bob"); });
  side->Then([&] { main->Hide(); }).Type("!").Then([&] {
    EXPECT_TRUE(controls->IsActive());
    EXPECT_EQ(typed(controls), "!");
  });
  Run();
}

TEST_F(SampleApplicationTest, ShowsOneOfEachControl) {
  const Point content{33, 57};
  side->ChooseMenu("File/Show Controls...").Then([] {
    PreorderTraversal<FWView> views(GetFrontWindow()->ViewMngr().GetViewTree(), false);
    for (const FWView* view = views.First(); view; view = views.Next()) {
      EXPECT_EQ(view->GetIcon() != nullptr, view->GetName() != "FWView") << view->GetName().GetText();
    }
  });
  side->Click(content + Point{20, 16}).Click(content + Point{30, 46});  // governs the radio buttons
  side->Click(content + Point{20, 16}).Click(content + Point{30, 46});
  side->Click(content + Point{240, 50}).Type("Ada").Click(content + Point{240, 80});
  side->Click(content + Point{100, 129});
  side->Click(content + Point{330, 18}).Move(content + Point{300, 80}).Click(content + Point{310, 90});
  side->Click(content + Point{395, 258});
  Run();
  EXPECT_EQ(sample::Notes(),
            (std::vector<std::string>{"options off", "options on", "quality 0", "hello Ada", "scrolled to 47",
                                      "scrolled to 47", "page 2", "clicked the drawing"}));
}
