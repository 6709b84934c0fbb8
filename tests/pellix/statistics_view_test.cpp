#include "pellix/statistics_view.h"

#include <random>

#include "framework/application/windows/window.h"
#include "pellix/main_window.h"
#include "pellix/render_record.h"
#include "tests/pellix/scripted_pellix.h"
#include "tests/support/display_scale.h"
#include "tests/support/pixels.h"

namespace {

constexpr uint32_t kBlue = 0x326496, kWhite = 0xFFFFFF;

class Statistics : public ScriptedPellix {
 protected:
  void DuringARender(const Job& job) {
    Drop({AddJob("job.pxq", job)}).PassTime(100);
    Run();
    EXPECT_EQ(rendered.size(), 1u);
  }

  // What the person sees at a place of the view.
  uint32_t At(int32_t h, int32_t v) const { return person.Screen().Row<uint32_t>(v + 25)[h + 3] & kWhite; }
  std::vector<uint32_t> Screen() const { return test_support::CopyPixels(person.Screen()); }

  // Around what differs from an earlier screen, in the view.
  FWRect ChangedSince(const std::vector<uint32_t>& before) const {
    const std::vector<uint32_t> now = Screen();
    FWRect changed;
    for (int32_t i = 0, width = person.Screen().GetWidth(); i < std::ssize(now); ++i) {
      const int32_t h = i % width - 3, v = i / width - 25;
      if (now[size_t(i)] != before[size_t(i)]) changed.UnionWith({h, v, h + 1, v + 1});
    }
    return changed;
  }

  void ChangeAtRandom(InterfaceRec& record);
  void CheckThatChangesDrawAll();

  std::mt19937 random;
};

void Statistics::ChangeAtRandom(InterfaceRec& record) {
  const auto text = [&] { return TempPString(std::string(random() % 40, "Wigy%"[random() % 5])); };
  const auto sometimes = [&](auto& field, const auto& value, uint32_t& changes, uint32_t change) {
    if (random() % 3 != 0) return;
    field = value;
    changes |= change;
  };
  for (int32_t slot = 1; slot <= InterfaceRec::kInfoSlots; ++slot) {
    sometimes(record.infoText[slot - 1], text(), record.infoChanged[slot], 1);
  }
  sometimes(record.progressTitle, text(), record.progressChanges, InterfaceRec::kTitleChanged);
  sometimes(record.progressItem, text(), record.progressChanges, InterfaceRec::kItemChanged);
  for (int32_t i = 0; i < 3; ++i) {
    sometimes(record.progressNumber[i], int32_t(random()), record.progressChanges,
              InterfaceRec::kNumber1Changed << i);
  }
  for (int32_t i = 0; i < 4; ++i) {
    sometimes(record.barFraction[i], float(random() % 140) / 100 - 0.2f, record.progressChanges, 1);
    sometimes(record.barColor[i].red, uint16_t(random()), record.progressChanges, 1);
  }
  sometimes(record.currentFrame, int32_t(random()), record.frameChanges, InterfaceRec::kCurrentFrameChanged);
  sometimes(record.firstFrame, int32_t(random()), record.frameChanges, InterfaceRec::kFirstFrameChanged);
  sometimes(record.lastFrame, int32_t(random()), record.frameChanges, InterfaceRec::kLastFrameChanged);
  record.previewPixels[random() % (240 * 180 * 4)] = uint8_t(random());
}

void Statistics::CheckThatChangesDrawAll() {
  DuringARender([this](InterfaceRec& record) {
    for (int32_t round = 0; round < 20; ++round) {
      ChangeAtRandom(record);
      if (round % 5 == 0) {
        HideMainWindow();
        CallBackAfter(0);
        ChangeAtRandom(record);
        ShowMainWindow();
      }
      CallBackAfter(0);
      EXPECT_EQ(record.progressChanges | record.frameChanges | record.infoChanged[6], 0u);
      const std::vector<uint32_t> updated = Screen();
      GetStatisticsView()->GetWindow()->InvalRect(nullptr);
      CallBackAfter(0);
      ASSERT_TRUE(Screen() == updated) << "in round " << round;
    }
  });
}

}  // namespace

TEST_F(Statistics, DrawingWhatHasChangedGivesTheSameAsDrawingAll) {
  test_support::AtDisplayScale(1.5f, [this] { CheckThatChangesDrawAll(); });
  CheckThatChangesDrawAll();
}

TEST_F(Statistics, ATextStaysInItsPlace) {
  const std::pair<int32_t, FWRect> kPlaces[] = {
      {6, {103, 125, 183, 137}},  {23, {263, 221, 323, 233}}, {24, {403, 125, 463, 137}},
      {41, {568, 221, 628, 233}}, {43, {450, 10, 590, 22}},   {50, {391, 100, 488, 112}},
      {51, {556, 40, 634, 52}},  // up to the window's edge
  };
  DuringARender([&](InterfaceRec& record) {
    for (const auto& [slot, place] : kPlaces) {
      const std::vector<uint32_t> before = Screen();
      record.infoText[slot - 1] = TempPString(std::string(255, 'W'));
      record.infoChanged[slot] = 1;
      CallBackAfter(0);
      const FWRect changed = ChangedSince(before);
      EXPECT_TRUE(changed.top >= place.top && changed.bottom <= place.bottom) << slot;
      EXPECT_TRUE(changed.left >= place.left && changed.right <= place.right) << slot;
      EXPECT_GT(changed.Width(), place.Width() - 3) << slot;
    }
  });
}

TEST_F(Statistics, ShowsBandsFramesAndThePreview) {
  DuringARender([this](InterfaceRec& record) {
    std::ranges::copy(std::array{0.25f, 0.75f, 0.5f, 0.5f}, record.barFraction);
    for (uint16_t i = 0; i < 4; ++i) record.barColor[i] = {uint16_t(0x1000 * (i + 1)), 0x00FF, 0xABCD};
    record.progressChanges = InterfaceRec::kBarsChanged;
    std::ranges::copy(std::array{1, 2, 3, 0}, record.previewPixels + 179 * record.previewRowBytes + 239 * 4);
    CallBackAfter(0);
    EXPECT_EQ(At(288, 288), 0x3000ABu);
    EXPECT_EQ(At(159, 289), 0x1000ABu);
    EXPECT_EQ(At(160, 313), 0x2000ABu);
    EXPECT_EQ(At(31, 314), 0x2000ABu);
    EXPECT_EQ(At(31, 338), 0x4000ABu);
    EXPECT_EQ(At(614, 445), 0x030201u);
    EXPECT_EQ(At(375, 266), 0u);

    const struct {
      int32_t first, current, last, width;
    } kBars[] = {{10, 15, 20, 129}, {1, 1, InterfaceRec::kLastFrameUnknown, 0},
                 {1, 30, 20, 258},  {7, 7, 7, 0},
                 {0, -3, 20, 0},    {-2000000000, 0, 2000000000, 129}};
    for (const auto& bar : kBars) {
      std::tie(record.firstFrame, record.currentFrame, record.lastFrame) =
          std::tie(bar.first, bar.current, bar.last);
      record.frameChanges = 7;
      CallBackAfter(0);
      int32_t width = 0;
      for (int32_t h = 0; h < 320; ++h) width += At(h, 412) == kWhite;
      EXPECT_EQ(width, bar.width) << bar.current;
      bool hasLastNumber = false;
      for (int32_t h = 204; h < 290; ++h) hasLastNumber |= At(h, 428) != kBlue;
      EXPECT_EQ(hasLastNumber, bar.last != InterfaceRec::kLastFrameUnknown);
    }
  });
}

TEST_F(Statistics, AJobThatTellsNothingShowsNothingOfTheLastOne) {
  std::vector<uint32_t> atStart;
  person.Then([&] { atStart = Screen(); });
  const std::string talkative = AddJob("job.pxq", [](InterfaceRec& record) {
    for (int32_t slot = kCreatedSlot + 1; slot <= InterfaceRec::kInfoSlots; ++slot) {
      SetInfoText(InfoSlot(slot), "W");
    }
    record.progressTitle = record.progressItem = TempPString("W");
    std::ranges::fill(record.progressNumber, 7);
    std::ranges::fill(record.barFraction, 0.5f);
    std::ranges::fill(record.barColor, InterfaceColor{0xFFFF, 0, 0});
    record.currentFrame = record.lastFrame = 7;
    record.progressChanges = record.frameChanges = ~0u;
    std::fill_n(record.previewPixels, 180 * record.previewRowBytes, 255);
  });
  Drop({talkative}).PassTime(1000).Then([&] { EXPECT_GT(ChangedSince(atStart).Height(), 400); });
  Drop({folder / "missing.pxq"}).PassTime(1000);
  person.Then([&] { EXPECT_LE(ChangedSince(atStart).bottom, 22); });  // its name, and that it is missing
  EXPECT_TRUE(Run());
}

TEST_F(Statistics, APauseChangesTheSignAlone) {
  std::vector<uint32_t> running;
  person.Then([&] { running = Screen(); }).ChooseMenu("File/Pause");
  person.Then([&] {
    const FWRect changed = ChangedSince(running);
    EXPECT_GT(changed.Width(), 200);
    EXPECT_TRUE(changed.left >= 10 && changed.top >= 10 && changed.right <= 310 && changed.bottom <= 80);
  });
  person.ChooseMenu("File/Resume").Then([&] { EXPECT_TRUE(Screen() == running); });
  EXPECT_TRUE(Run());
}

TEST_F(Statistics, TheCloseBoxOnlyHidesThem) {
  person.Click({16, 13}).Then([this] { EXPECT_NE(At(5, 5), kBlue); });
  person.ChooseMenu("File/Show Window").Then([this] { EXPECT_EQ(At(5, 5), kBlue); });
  EXPECT_TRUE(Run());
}
