#include "engine/runtime/progress.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "engine/runtime/error_state.h"

namespace engine {
namespace {

class Progress : public testing::Test {
 protected:
  Progress() {
    ResetErrorState();
    SetHost(&record);
    SetProgressEnabled(true);
  }
  ~Progress() override {
    SetProgressEnabled(false);
    SetHost(nullptr);
    ResetErrorState();
  }

  std::vector<float> Bars() const { return {record.barFraction, std::end(record.barFraction)}; }
  uint32_t TakeChanges() { return std::exchange(record.progressChanges, 0); }

  InterfaceRec record;
  const PString title = TempPString("Reading Maps");
  const PString unit = TempPString("Map");
};

TEST_F(Progress, MovesOneBarForward) {
  BeginProgress(title, unit, 1, 200, 50, 200, 50);
  EXPECT_EQ(record.progressTitle, title);
  EXPECT_EQ(Bars(), (std::vector<float>{0, 1, 0.25, 1}));
  EXPECT_EQ(record.barColor[0].red, 0);
  EXPECT_EQ(record.barColor[3].blue, 0xFF00);
  EXPECT_EQ(TakeChanges(), 63u);

  BeginProgress(title, unit, 1, 200, 50, 200, 50);
  EXPECT_EQ(TakeChanges(), 0u);
  StepProgress(40, 40);
  EXPECT_EQ(TakeChanges(), InterfaceRec::kNumber3Changed);
  EXPECT_EQ(record.barFraction[2], 0.25f);
  StepProgress(1000, 40);
  EXPECT_EQ(TakeChanges(), InterfaceRec::kBarsChanged);
  EXPECT_EQ(record.barFraction[2], 1.0f);
}

TEST_F(Progress, FillsTheSegmentOfTheSecondBar) {
  BeginProgress2(title, unit, 0, 0, 0,
                 {.total1 = 50,
                  .total2 = 400,
                  .value1 = 50,
                  .segmentStart = 100,
                  .segmentEnd = 200,
                  .colorWords = {128, 0x00FF0000, 0, 0x01020300}});
  EXPECT_EQ(Bars(), (std::vector<float>{0.25, 0.5, 1, 0.25}));
  EXPECT_EQ(record.barColor[0].green, 0x8000);
  EXPECT_EQ(record.barColor[1].red, 0);
  EXPECT_EQ(record.barColor[1].green, 0xFF00);
  EXPECT_EQ(record.barColor[3].red, 0x0300);
  EXPECT_EQ(record.barColor[3].blue, 0x0100);
  StepProgress2(50, 25, 7);
  EXPECT_EQ(Bars(), (std::vector<float>{0.25, 0.5, 1, 0.375}));
  StepProgress2(50, 50, 7);
  EXPECT_EQ(record.barFraction[3], record.barFraction[1]);
}

TEST_F(Progress, MeterMovesOnTheRedrawTick) {
  ProgressMeter meter;
  ProgressMeterBegin(meter, "Loading", "Facet", 1000, 100);
  EXPECT_TRUE(ProgressMeterAdd(meter, 9));
  EXPECT_EQ(record.redrawTick, 1);
  EXPECT_TRUE(ProgressMeterAdd(meter, 1));
  EXPECT_EQ(record.progressNumber[2], 1);
  EXPECT_EQ(record.redrawTick, 0);
  EXPECT_TRUE(ProgressMeterAdd(meter, 490));
  EXPECT_EQ(record.progressNumber[2], 1);
  record.redrawTick = 1;
  EXPECT_TRUE(ProgressMeterAdd(meter, 10));
  EXPECT_EQ(record.progressNumber[2], 51);
  EXPECT_EQ(record.barFraction[2], 0.51f);
}

TEST_F(Progress, MeterEndsTheLoopAfterAnErrorElsewhere) {
  for (const uint64_t total : {0, 1000}) {
    ResetErrorState();
    ProgressMeter meter;
    ProgressMeterBegin(meter, "Loading", "Facet", total, 1);
    EXPECT_TRUE(ProgressMeterAdd(meter, 1));
    ReportInternalError(FourCC("TEST"), 1, 0);
    EXPECT_FALSE(ProgressMeterAdd(meter, 1));
  }
}

TEST_F(Progress, SurvivesAnEmptyTotal) {
  BeginProgress(title, unit, 0, 0, 0, 0, 0);
  StepProgress(1, 1);
  EXPECT_EQ(Bars(), (std::vector<float>{0, 1, 0, 1}));
}

TEST_F(Progress, IsSilentWhileOff) {
  SetProgressEnabled(false);
  BeginProgress(title, unit, 1, 2, 3, 4, 0);
  EndProgress();
  EXPECT_EQ(TakeChanges(), 0u);
  EXPECT_EQ(record.progressTitle.length, 0);
}

}  // namespace
}  // namespace engine
