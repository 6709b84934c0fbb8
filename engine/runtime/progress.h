#pragma once

#include <array>
#include <cstdint>

#include "common/pstring.h"
#include "engine/runtime/error_state.h"

// The host's progress box. Writers change a field, and set its change bit, only when the value is new; they
// do nothing while progress is off or the run stops.
namespace engine {

void SetProgressEnabled(bool enabled);

void BeginProgress(const PString& title, const PString& unit, int32_t number1, int32_t number2,
                   int32_t number3, uint32_t total, uint32_t start);
void BeginProgress(const char* title, const char* unit, uint32_t total);  // of a plain count
void StepProgress(uint32_t value, int32_t number3);

// Two bars: the first counts work up to total1, the second the segment from start to end of total2.
struct TwoBarProgress {
  uint32_t total1 = 0, total2 = 0;
  uint32_t value1 = 0, value2 = 0;
  uint32_t segmentStart = 0, segmentEnd = 0;
  std::array<uint32_t, 4> colorWords = {};
};
void BeginProgress2(const PString& title, const PString& unit, int32_t number1, int32_t number2,
                    int32_t number3, const TwoBarProgress& bars);
void StepProgress2(uint32_t value1, uint32_t value2, int32_t number3);

void EndProgress();

// For the end of each round of a long loop: refreshes the display when the host's tick asks for it, then
// gives the host its turn. Whether to go on.
template <class Refresh>
bool GiveTurn(Refresh refresh) {
  if (host.record->redrawTick.load(std::memory_order_relaxed) != 0) {
    refresh();
    host.record->redrawTick.store(0, std::memory_order_relaxed);
  }
  return CheckHostCallback();
}
inline bool WorkStep(uint32_t value, int32_t number3) {
  return GiveTurn([=] { StepProgress(value, number3); });
}
inline bool WorkStep2(uint32_t value1, uint32_t value2, int32_t number3) {
  return GiveTurn([=] { StepProgress2(value1, value2, number3); });
}

// Advances the display of a long loop at most once a second, however often it is told of work. The host gets
// its turn each time.
struct ProgressMeter {
  uint32_t shownTotal = 0;  // the count that the display runs to
  uint32_t lastShown = 0;
  uint64_t realTotal = 0;  // items of work
  uint64_t done = 0;
};
void ProgressMeterBegin(ProgressMeter& meter, const char* title, const char* unit, uint64_t realTotal,
                        uint32_t shownTotal);
bool ProgressMeterAdd(ProgressMeter& meter, uint64_t count);  // whether to go on

}  // namespace engine
