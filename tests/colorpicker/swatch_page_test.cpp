#include "colorpicker/swatch_page.h"

#include <gtest/gtest.h>

#include "colorpicker/color_button.h"
#include "colorpicker/picker_manager.h"
#include "colorpicker/swatch_files.h"
#include "framework/application/menus/popup_drawing.h"
#include "framework/desktop/file_names.h"
#include "platform/files.h"
#include "tests/support/scripted_application.h"

using desktop::Point;
namespace keys = desktop::keys;

namespace {

enum MenuItem : int32_t { kNew, kLoad, kSave, kRename, kDelete, kImport, kFirst = 7 };
const std::string kFileName = "Color Swatches";

struct SwatchFileTest : testing::Test {
  CSwatchList Stored() const {
    CSwatchList list;
    ReadSwatchCollection((folder / kFileName).c_str(), list);
    return list;
  }

  test_support::ScriptedApplication application;
  const test_support::TemporaryFolder& folder =
      static_cast<test_support::PlainApp&>(*application.app).preferences;
  desktop::ScriptedSide& side = *application.side;
};

// A page that belongs to no dialog, and a button that shows what is picked there.
struct SwatchPageTest : SwatchFileTest {
  SwatchPageTest() {
    SwatchPicker::LoadSwatches();
    button = new ColorButton;
    button->Init(&window, FWRect(200, 10, 240, 30), kFWBlack);
    window.ViewMngr().GetViewTree()->AddLastChild(button);
    manager.SetButton(*button);
    page = static_cast<SwatchPicker*>(manager.FindPage(FWColorPicker::kSwatchPage));
    page->Attach(window, 10, 40);
    page->SelectSwatch(0);
    FWView* last = window.ViewMngr().GetViewTree()->LastChild();
    menu = dynamic_cast<Popup*>(last);
  }

  Point Cell(int32_t column, int32_t row) const { return content + Point{16 + 10 * column, 46 + 10 * row}; }
  void Choose(int32_t item, const std::vector<const char*>& answers = {}) {
    FWOpMenu& items = *menu->GetPopupMenu()->GetMenu();
    LayOutPopupMenu(items);
    const int32_t way = items.GetItem(item)->bounds.top - items.GetItem(menu->GetSelectedItem())->bounds.top;
    const Point start = content + Point{100, 24};
    side.Press(start).Move(start + Point{0, way}).Release();
    for (const char* const answer : answers) side.Compose(answer).Stroke(keys::kReturn, "\r");
    application.Run();
  }
  std::string MenuFromSwatches() const {  // and whether one can be deleted
    FWOpMenu& items = *menu->GetPopupMenu()->GetMenu();
    std::string text = items.GetItem(4)->HasFlags(FWUserOp::kDisabled) ? "-" : "+";
    for (const FWUserOp* item = items.GetItem(7); item; item = item->GetNext()) {
      const bool isSelected = item->GetIndex() == menu->GetSelectedItem();
      text += (isSelected ? "*" : " ") + std::string(item->GetTitle().View());
    }
    return text;
  }

  struct Target : FWWindow {
    Target() : FWWindow(kOrdinary) {}
    bool ControlChanged(FWView* view, int32_t phase) override {
      const FWColor& color = dynamic_cast<ColorButton&>(*view).GetColor();
      changes.push_back({phase, color.red, color.green, color.blue});
      return true;
    }
    std::vector<std::array<int32_t, 4>> changes;  // phase, red, green, blue
  };
  Target& window = test_support::OpenWindow<Target>(FWRect(100, 200, 400, 400));
  const Point content{103, 225};
  ColorButton* button;
  FWColorPickerManager manager;
  SwatchPicker* page;
  Popup* menu;
};

}  // namespace

// ---- The file ----

TEST_F(SwatchFileTest, WhoHasNoneGetsFive) {
  SwatchPicker::LoadSwatches();
  EXPECT_EQ(folder.Read(kFileName).size(), 4027u);
  const CSwatchList list = Stored();
  const struct {
    const char* name;
    size_t index;
    FWRGBTriple color;
  } cases[] = {
      {"System", 0, {255, 255, 255}},  {"System", 1, {255, 255, 204}},     {"System", 214, {0, 0, 51}},
      {"System", 215, {238, 0, 0}},    {"System", 254, {17, 17, 17}},      {"System", 255, {0, 0, 0}},
      {"Black Body", 85, {255, 0, 0}}, {"Black Body", 171, {255, 255, 3}}, {"Gray Scale", 9, {9, 9, 9}},
      {"Spectrum", 0, {255, 0, 0}},
  };
  for (const auto& [name, index, color] : cases) {
    const CSwatch* const swatch = list.FindByName(name);
    ASSERT_TRUE(swatch) << name;
    EXPECT_EQ(swatch->colors.size(), 256u);
    EXPECT_EQ(swatch->colors[index], color) << name << index;
  }
}

TEST_F(SwatchFileTest, ADamagedFileIsKept) {
  SwatchPicker::LoadSwatches();
  const std::string half = folder.Read(kFileName).substr(0, 2000);
  for (const char* const keptAs : {"Color Swatches (damaged 1)", "Color Swatches (damaged 2)"}) {
    folder.Write(kFileName, half);
    side.alerts.clear();
    SwatchPicker::LoadSwatches();
    EXPECT_EQ(side.alerts.size(), 1u);
    EXPECT_EQ(folder.Read(keptAs), half);
    EXPECT_EQ(Stored().Count(), 5);
  }
}

TEST_F(SwatchFileTest, ThatOfTheCurrentFolderIsReadWhereThePreferencesHaveNone) {
  const test_support::TemporaryFolder former;
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(former.Path());
  CSwatchList list;
  for (const char* const name : {"Mine", "Yours"}) {
    list.Append(std::make_unique<CSwatch>())->name = name;
    WriteSwatchCollection(kFileName.c_str(), list);
    SwatchPicker::LoadSwatches();
    EXPECT_EQ(Stored().Count(), 1);
  }
  std::filesystem::current_path(before);
  EXPECT_EQ(former.Files().size(), 1u);
}

TEST_F(SwatchFileTest, OneThatAnotherProgramHoldsStaysAsItIs) {
  SwatchPicker::LoadSwatches();
  const auto before = folder.Files();
  const int held = platform::OpenFile((folder / kFileName).c_str(), platform::FileAccess::readWrite);
  SwatchPicker::LoadSwatches();
  EXPECT_EQ(side.alerts.size(), 1u);
  platform::CloseFile(held);
  SwatchPicker::SwatchesChanged();
  SwatchPicker::StoreSwatches();
  EXPECT_EQ(folder.Files(), before);
}

TEST_F(SwatchFileTest, IsWrittenWhenThereIsNeed) {
  SwatchPicker::LoadSwatches();
  folder.Write(kFileName, "by another program");
  SwatchPicker::StoreSwatches();
  EXPECT_EQ(folder.Read(kFileName), "by another program");
  SwatchPicker::SwatchesChanged();
  SwatchPicker::StoreSwatches();
  EXPECT_EQ(Stored().Count(), 5);

  std::filesystem::remove_all(folder.Path());
  SwatchPicker::StoreSwatches();
  EXPECT_EQ(side.alerts.size(), 1u);
}

// ---- The page ----

TEST_F(SwatchPageTest, AColorIsPickedWhileTheMouseIsDown) {
  side.Press(Cell(1, 0))
      .Move(Cell(2, 0))
      .Move(Cell(2, 0) + Point{1, 1})
      .Move({5, 5})
      .Move(Cell(0, 1))
      .Release();
  application.Run();
  const std::vector<std::array<int32_t, 4>> expected = {
      {0, 255, 255, 204}, {1, 255, 255, 153}, {1, 255, 153, 153}, {2, 255, 153, 153}};
  EXPECT_EQ(window.changes, expected);
}

TEST_F(SwatchPageTest, ColorsComeAndGo) {
  Choose(kNew, {"Mine"});
  EXPECT_EQ(MenuFromSwatches(), "+ System Black Body Gray Scale Spectrum Metals*Mine");
  page->SetColor(FWFloatColor(1, 1, 0.5, 0));
  const auto rightClick = [&](const Point& point, bool isDoubleClick = false) {
    side.Press(point, desktop::MouseButton::right, isDoubleClick).Release(desktop::MouseButton::right);
  };
  side.Click(Cell(2, 0));  // adds
  rightClick(Cell(0, 0));
  rightClick(Cell(0, 0), true);
  rightClick(Cell(0, 0));  // the last one stays
  rightClick(Cell(5, 0));
  application.Run();
  SwatchPicker::StoreSwatches();
  EXPECT_EQ(Stored().Get(5)->colors, (std::vector<FWRGBTriple>{{255, 127, 0}}));
  EXPECT_TRUE(window.changes.empty());  // nothing was picked
}

// The first click of the double one may have been beside the colours.
TEST_F(SwatchPageTest, TheLeftButtonNeverRemovesAColor) {
  using desktop::MouseButton;
  side.Press(Cell(0, 0), MouseButton::right).Release(MouseButton::right).PassTime(1000);
  side.Press(Cell(1, 0), MouseButton::left, true).Release();
  application.Run();
  EXPECT_EQ(window.changes.size(), 2u);  // it picks one
  SwatchPicker::StoreSwatches();
  EXPECT_EQ(Stored().Get(0)->colors.size(), 255u);
}

TEST_F(SwatchPageTest, NamesAreUniqueAndShort) {
  std::string longest;
  while (longest.size() < 2 * 31) longest += "\u00e9";
  const std::string tooLong = longest + 'e';
  Choose(kRename, {"Metals", "", tooLong.c_str(), "", longest.c_str()});  // messages end with Return too
  EXPECT_EQ(side.beeps, 2);
  EXPECT_EQ(MenuFromSwatches(), "+*" + longest + " Black Body Gray Scale Spectrum Metals");
  Choose(kRename, {""});  // keeps it
  EXPECT_EQ(side.beeps, 2);
  SwatchPicker::StoreSwatches();
  EXPECT_EQ(Stored().Get(0)->name, longest);

  FWColorPickerManager next;
  next.FindPage(FWColorPicker::kSwatchPage)->Attach(window, 10, 40);
  menu = dynamic_cast<Popup*>(window.ViewMngr().GetViewTree()->LastChild());
  EXPECT_EQ(menu->GetSelectedItem(), kFirst);
}

TEST_F(SwatchPageTest, OneSwatchIsLeft) {
  page->SelectSwatch(3);
  Choose(kDelete, {""});
  EXPECT_EQ(MenuFromSwatches(), "+ System Black Body Gray Scale*Metals");
  Choose(kDelete, {""});
  EXPECT_EQ(MenuFromSwatches(), "+ System Black Body*Gray Scale");
  Choose(kDelete, {""});
  Choose(kDelete, {""});
  EXPECT_EQ(MenuFromSwatches(), "-*System");
  Choose(kDelete);
  EXPECT_EQ(MenuFromSwatches(), "-*System");
}

TEST_F(SwatchPageTest, SwatchesTravelInFiles) {
  const std::string file = folder / "Metals.swa";
  side.AnswerFiles({file}).AnswerFiles({file}).AnswerFiles(
      {folder.Write("Greens.clu", std::string(768, 'g'))});
  page->SelectSwatch(4);
  Choose(kSave);
  Choose(kLoad);
  Choose(kImport);
  EXPECT_EQ(MenuFromSwatches(), "+ System Black Body Gray Scale Spectrum Metals Metals*Greens.clu");

  // Which is saved as a swatch all the same.
  EXPECT_EQ(desktop::CompleteFileName("Greens.clu", side.questions[0]), "Greens.clu.swa");

  // What cannot be read is told, and the page goes on.
  side.AnswerFiles({folder.Write("short.clu", "g")}).AnswerFiles({folder / "missing"});
  Choose(kImport);
  Choose(kLoad);
  EXPECT_EQ(side.alerts.size(), 2u);
  EXPECT_EQ(MenuFromSwatches(), "+ System Black Body Gray Scale Spectrum Metals Metals*Greens.clu");
}
