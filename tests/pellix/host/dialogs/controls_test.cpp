#include <functional>

#include "pellix/host/dialogs/modal_dialog.h"
#include "tests/pellix/host/dialogs/host_dialog.h"
#include "tests/support/pixels.h"

namespace {

using ControlsTest = HostDialog;

std::string TitleOf(ZqControl* control) {
  std::string text(size_t(std::max(Zq_GetControlTitleSize(control), 1)), '?');
  int32_t size = int32_t(text.size());
  Zq_GetControlTitle(control, text.data(), &size);
  text.resize(size_t(size) - 1);
  return text;
}

}  // namespace

TEST_F(ControlsTest, HaveTypesTitlesAndValues) {
  const struct {
    int32_t id, type;
    const char* title;
    int32_t value, wanted, taken, max = 0;
  } cases[] = {
      {1, kZqPushButton, "OK", 0, 1, 0},  {10, kZqCheckBox, "Options", 1, 0, 0},
      {11, kZqGroup, "Quality", 0, 1, 0}, {12, kZqRadioButtons, "", 1, 9, 2},
      {13, kZqPopup, "Size:", 1, -7, -1}, {14, kZqScroller, "", 0, 40, 40, 100},
      {15, kZqTabs, "", 0, 1, 0},         {16, kZqEditText, "Name:", 0, 1, 0},
      {20, kZqList, "", 0, 1, 0},         {21, kZqOtherControl, "", 0, 1, 0},
      {22, kZqColorButton, "", 0, 1, 0},  {23, kZqColorSlider, "", 0, 50, 50, 100},
      {24, kZqOtherControl, "", 0, 1, 0}, {26, kZqStaticText, "Ready", 0, 1, 0},
      {19, kZqOtherControl, "", 0, 1, 0}, {27, kZqDivider, "", 0, 1, 0},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.id);
    ZqControl* const control = Find(test.id);
    ASSERT_NE(control, nullptr);
    EXPECT_EQ(Zq_GetControlType(control), test.type);
    EXPECT_EQ(TitleOf(control), test.title);
    EXPECT_EQ(Zq_GetControlValue(control), test.value);
    EXPECT_EQ(Zq_GetControlMax(control), test.max);
    Zq_SetControlValue(control, test.wanted);
    EXPECT_EQ(Zq_GetControlValue(control), test.taken);
    Zq_SetControlTitle(control, "Größe");
    EXPECT_EQ(TitleOf(control), *test.title ? "Größe" : "");
  }
  Zq_SetControlMax(Find(23), INT32_MAX);
  EXPECT_EQ(Zq_GetControlMax(Find(23)), INT32_MAX);
  EXPECT_EQ(Zq_GetControlType(nullptr), 0);
  EXPECT_EQ(Zq_GetControlEnable(Find(11)), 0);  // the check box is off
}

TEST_F(ControlsTest, AreFoundInTheOrderOfTheLayout) {
  int32_t count = 0, last = 0;
  while (ZqControl* const control = Zq_FindControlByIndex(dialog, count)) {
    EXPECT_EQ(Zq_GetControlDialog(control), dialog);
    last = Zq_GetControlID(control);
    ++count;
  }
  EXPECT_EQ(count, Zq_CountControls(dialog));
  EXPECT_EQ(Zq_FindControlByIndex(dialog, -1), Zq_FindControlByIndex(dialog, 0));
  EXPECT_EQ(last, 28);  // inside the last one, which the plug-in draws: it has come behind all others

  ZqRect bounds;
  Zq_GetControlBounds(Find(19), &bounds);
  const ZqRect expected{310, 196, 430, 240};
  EXPECT_EQ(Zq_AreRectsEqual(&bounds, &expected), 1);
}

TEST_F(ControlsTest, ShowAChangeWhereverItIsSeen) {
  Zq_ShowDialogModeless(dialog);
  const auto pictureNow = [this] {
    return test_support::CopyPixels(desktop::Get().windows.Pixels(Behind(dialog)->GetHWND()));
  };
  const auto picture = [&] {
    application.Run();
    return pictureNow();
  };
  ZqControl* const list = Find(20);
  Zq_InsertListItem(list, 0, "row");
  const std::vector<uint32_t> before = picture();
  const auto change = [&](const char* what, const std::function<void()>& there,
                          const std::function<void()>& back) {
    SCOPED_TRACE(what);
    there();
    EXPECT_TRUE(picture() != before);
    back();
    EXPECT_TRUE(picture() == before);
  };
  for (const int32_t immediate : {0, 1}) {
    for (const int32_t id : {10, 13, 14, 17, 20, 22, 23, 26}) {
      ZqControl* const control = Find(id);
      Zq_SetControlDrawImmediate(control, immediate);
      change(
          "hidden",
          [&] {
            Zq_SetControlVisible(control, 0);
            EXPECT_EQ(pictureNow() != before, immediate);
          },
          [&] { Zq_SetControlVisible(control, 1); });
      ZqRect bounds, moved;
      Zq_GetControlBounds(control, &bounds);
      moved = bounds;
      Zq_OffsetRect(&moved, 3, 4);
      change(
          "moved", [&] { Zq_SetControlBounds(control, &moved); },
          [&] { Zq_SetControlBounds(control, &bounds); });
    }
    const auto select = [=](int32_t flag) {
      Zq_SetListItemFlags(list, 0, flag, nullptr);  // which draws nothing
      Zq_SelectListItem(list, 0, flag);
    };
    Zq_SetControlDrawImmediate(list, immediate);
    change(
        "selected",
        [&] {
          select(kZqRowSelected);
          EXPECT_EQ(pictureNow() != before, immediate);
        },
        [&] { select(0); });
    change(
        "title", [&] { Zq_SetControlTitle(Find(26), "A longer text"); },
        [&] { Zq_SetControlTitle(Find(26), "Ready"); });
    change(
        "page", [&] { Zq_SetCurrentTabPanel(Find(15), 1); },
        [&] {
          Zq_SetCurrentTabPanel(Find(15), 0);
          Zq_SetKeyControl(Find(16));  // which could not be typed into meanwhile
        });
    change(
        "colour", [&] { Zq_SetColorButtonColor(Find(22), 300, -1, 0, 128); },
        [&] { Zq_SetColorButtonColor(Find(22), 200, 120, 40, 255); });
  }
}

TEST_F(ControlsTest, EditTextsTakeWhatTheirFilterAccepts) {
  ZqControl* const field = Find(16);
  const auto text = [field] {
    std::string out(size_t(Zq_GetEditTextStringSize(field)), '?');
    int32_t size = int32_t(out.size());
    Zq_GetEditTextString(field, out.data(), &size);
    return out.substr(0, size_t(size) - 1);
  };
  const ZqEditTextFilterFunction isShort = [](ZqControl* asked, const char* proposed) {
    return int32_t(asked && std::string_view(proposed).size() <= 3);
  };
  const struct {
    int32_t kind;
    ZqEditTextFilterFunction function;
    const char *typed, *kept;
  } cases[] = {
      {kZqUnsignedInteger, nullptr, "a-12.5", "125"}, {kZqSignedReal, nullptr, "a-12.5", "-12.5"},
      {kZqOwnFilter, isShort, "a-12.5", "a-1"},       {99, nullptr, "a-12.5", "a-1"},  // as it was
      {kZqOwnFilter, nullptr, "a-12.5", "a-12.5"},    {kZqAnyText, isShort, "a-12.5", "a-12.5"},
  };
  Zq_ShowDialogModeless(dialog);
  for (const auto& test : cases) {
    Zq_SetEditTextString(field, "");
    Zq_SetEditTextFilter(field, test.kind, test.function);
    Zq_SetKeyControl(field);
    EXPECT_EQ(Zq_GetKeyControl(dialog), field);
    person.Type(test.typed);
    application.Run();
    EXPECT_EQ(text(), test.kept);
  }

  int32_t start, end;
  Zq_SetEditTextString(field, "Größe 12345");  // 13 bytes
  Zq_SetEditTextSelection(field, -5, 1000);
  Zq_GetEditTextSelection(field, &start, &end);
  EXPECT_TRUE(start == 0 && end == 13);
  Zq_SetEditTextSelection(field, 8, 3);
  Zq_GetEditTextSelection(field, &start, nullptr);
  Zq_GetEditTextSelection(Find(17), &start, nullptr);  // which is no field
  EXPECT_EQ(start, 8);
}

TEST_F(ControlsTest, ListsKeepRowsFlagsAndOptions) {
  ZqControl* const list = Find(20);
  EXPECT_EQ(Zq_GetListFlags(list), 0);
  EXPECT_EQ(Zq_InsertListItem(list, 0, "first"), 0);
  for (int32_t i = 1; i < 40; ++i) {
    EXPECT_EQ(Zq_InsertListItemEx(list, i, "row", 100 + i, kZqFirstToggle, 0xFF, nullptr), i);
  }
  EXPECT_EQ(Zq_GetListItemFlags(list, 5), int32_t(kZqFirstToggle));
  EXPECT_EQ(Zq_GetListItemStyle(list, 5), 0x1F);
  EXPECT_EQ(Zq_GetListItemID(list, 5), 105);
  EXPECT_EQ(Zq_GetListItemID(list, 40), -1);

  Zq_SetListFlags(list, kZqSelectsSeveral);
  Zq_SelectListItem(list, 2, 1);
  Zq_SelectListItem(list, 5, 1);
  const int32_t mask = kZqFirstToggle;
  Zq_SetListItemFlags(list, 5, 0, &mask);
  EXPECT_EQ(Zq_GetListItemFlags(list, 5), int32_t(kZqRowSelected));
  Zq_SetListFlags(list, 0);
  EXPECT_EQ(Zq_GetListSelectedItem(list), 2);
  EXPECT_EQ(Zq_IsListItemSelected(list, 5), 0);

  Zq_RemoveListItem(list, 0);
  EXPECT_EQ(Zq_CountListItems(list), 39);
  EXPECT_EQ(Zq_GetListSelectedItem(list), 1);
  EXPECT_EQ(Zq_GetListSelectedItem(Find(16)), -1);
}

// Whatever a plug-in does to the wrong control, or with numbers out of this world, does no harm.
TEST_F(ControlsTest, WithstandEveryCallOnEveryClass) {
  Zq_ShowDialogModeless(dialog);
  constexpr int32_t kNumbers[] = {-1, 0, 1, 7, INT32_MAX, INT32_MIN};
  ImageBuffer image(FWRect(0, 0, 4, 4));
  std::vector<ZqControl*> controls{nullptr};
  for (int32_t i = 0; i < Zq_CountControls(dialog); ++i) {
    controls.push_back(Zq_FindControlByIndex(dialog, i));
  }
  for (ZqControl* const control : controls) {
    SCOPED_TRACE(control ? Behind(control)->GetClassName().GetText() : "none");
    int32_t out, other;
    char text[8];
    for (const int32_t n : kNumbers) {
      const ZqRect rect{n, -n / 2, n, 50};
      Zq_InsertListItem(control, n, "row");
      Zq_InsertListItemEx(control, n, "row", n, n, n, HandleOf<ZqImage>(&image));
      Zq_SetControlValue(control, n);
      Zq_SetControlMax(control, n);
      Zq_GetControlValue(control);
      Zq_GetControlMax(control);
      Zq_SetControlTitle(control, "x\xFF\xC3");
      Zq_GetControlTitle(control, text, &(out = n));
      Zq_SetControlImageID(control, n);
      Zq_SetPushButtonLayout(control, n, n);
      Zq_GetPushButtonLayout(control, &out, nullptr);
      Zq_SetControlExtraData(control, n);
      Zq_SetControlEnable(control, n);
      Zq_SetEditTextString(control, "text");
      Zq_SetEditTextSelection(control, n, n);
      Zq_SetEditTextInternational(control, n);
      Zq_SetEditTextFilter(control, n, nullptr);
      Zq_SetColorButtonColor(control, n, n, n, n);
      Zq_GetColorButtonColor(control, &out, nullptr, nullptr, &other);
      Zq_SetCurrentTabPanel(control, n);
      Zq_SetKeyControl(control);
      Zq_SetListFlags(control, n);
      Zq_SetListIcon(control, n, HandleOf<ZqImage>(&image));
      Zq_SetListItemIcon(control, n, nullptr);
      Zq_SetListString(control, n, "name");
      Zq_SetListItemStyle(control, n, n);
      Zq_SetListItemFlags(control, n, n, nullptr);
      Zq_SelectListItem(control, n, n);
      Zq_ScrollList2Item(control, n);
      Zq_RemoveListItem(control, n);
      Zq_GetListHitInfo(control, &out, nullptr, &other, nullptr);
      Zq_SetListDoubleClickFunction(control, nullptr);
      Zq_SetListReorderFunction(control, nullptr);
      Zq_SetUserControlClick(control, nullptr);
      Zq_SetUserControlMouseMoved(control, nullptr);
      Zq_SetUserControlDraw(control, nullptr);
      Zq_SetControlBounds(control, &rect);
      Zq_SetControlVisible(control, n);
      Zq_SetControlDrawImmediate(control, n);
      Zq_InvalControl(control);
    }
    application.Run();
    if (control && control != controls[1]) {
      EXPECT_EQ(Zq_GetControlExtraData(control), INT32_MIN);
    }
  }
}
