#include "engine/runtime/progress.h"

#include <algorithm>

#include "engine/runtime/error_state.h"

namespace engine {

static struct ProgressState {
  bool enabled = false;
  float scale1 = 1, scale2 = 1;  // 1 / total
  uint32_t lastShown1 = 0, lastShown2 = 0;
} progress;

void SetProgressEnabled(bool enabled) { progress.enabled = enabled; }

// ---- The record ----

static bool IsOff() { return !progress.enabled || errors.AbortFlag; }

template <class T>
static void Show(T& shown, const T& value, uint32_t change) {
  if (shown == value) return;
  shown = value;
  host.record->progressChanges |= change;
}

static void ShowNumber(int index, int32_t number) {
  Show(host.record->progressNumber[index], number, InterfaceRec::kNumber1Changed << index);
}

static void ShowBar(int index, double fraction) {
  Show(host.record->barFraction[index], std::clamp(float(fraction), 0.0f, 1.0f), InterfaceRec::kBarsChanged);
}

// Below 256 a grey level, else red, green and blue in bits 8 to 31 from the lowest.
static InterfaceColor ColorWordToRGB16(uint32_t word) {
  if (word < 256) word *= 0x01010100;
  const auto component = [word](int shift) { return uint16_t((word >> shift & 255) << 8); };
  return {component(8), component(16), component(24)};
}

static void ShowColor(int index, uint32_t colorWord) {
  const InterfaceColor color = ColorWordToRGB16(colorWord);
  InterfaceColor& shown = host.record->barColor[index];
  Show(shown.red, color.red, InterfaceRec::kBarsChanged);
  Show(shown.green, color.green, InterfaceRec::kBarsChanged);
  Show(shown.blue, color.blue, InterfaceRec::kBarsChanged);
}

static void ShowTexts(const PString& title, const PString& unit, int32_t number1, int32_t number2,
                      int32_t number3) {
  Show(host.record->progressTitle, title, InterfaceRec::kTitleChanged);
  Show(host.record->progressItem, unit, InterfaceRec::kItemChanged);
  ShowNumber(0, number1);
  ShowNumber(1, number2);
  ShowNumber(2, number3);
}

// ---- Displays ----

static float ScaleOf(uint32_t total) { return total ? float(1.0 / total) : 0.0f; }

void BeginProgress(const PString& title, const PString& unit, int32_t number1, int32_t number2,
                   int32_t number3, uint32_t total, uint32_t start) {
  if (IsOff()) return;
  ShowTexts(title, unit, number1, number2, number3);
  progress = {true, ScaleOf(total), 1, start, 0};
  for (int i = 0; i < 4; ++i) ShowColor(i, i % 2 ? 255 : 0);
  ShowBar(0, 0);
  ShowBar(1, 1);
  ShowBar(2, double(start) * progress.scale1);
  ShowBar(3, 1);
}

void BeginProgress(const char* title, const char* unit, uint32_t total) {
  BeginProgress(TempPString(title), TempPString(unit), 0, int32_t(total), 0, total, 0);
}

void StepProgress(uint32_t value, int32_t number3) {
  if (IsOff()) return;
  ShowNumber(2, number3);
  if (value <= progress.lastShown1) return;
  progress.lastShown1 = value;
  ShowBar(2, double(value) * progress.scale1);
}

// The lower edge of the finished part, which lies inside the segment from bar 0 to bar 1.
static void ShowSegmentPart(uint32_t value) {
  const float* bar = host.record->barFraction;
  ShowBar(3, bar[0] + (bar[1] - bar[0]) * double(value) * progress.scale1);
}

void BeginProgress2(const PString& title, const PString& unit, int32_t number1, int32_t number2,
                    int32_t number3, const TwoBarProgress& bars) {
  if (IsOff()) return;
  ShowTexts(title, unit, number1, number2, number3);
  progress = {true, ScaleOf(bars.total1), ScaleOf(bars.total2), bars.value1, bars.value2};
  for (int i = 0; i < 4; ++i) ShowColor(i, bars.colorWords[i]);
  ShowBar(0, double(bars.segmentStart) * progress.scale2);
  ShowBar(1, double(bars.segmentEnd) * progress.scale2);
  ShowBar(2, double(bars.value1) * progress.scale1);
  ShowSegmentPart(bars.value2);
}

void StepProgress2(uint32_t value1, uint32_t value2, int32_t number3) {
  StepProgress(value1, number3);
  if (IsOff() || value2 <= progress.lastShown2) return;
  progress.lastShown2 = value2;
  ShowSegmentPart(value2);
}

void EndProgress() {
  if (IsOff()) return;
  ShowNumber(2, host.record->progressNumber[1]);
  ShowBar(2, 1);
  ShowBar(3, 1);
}

// ---- Meters ----

void ProgressMeterBegin(ProgressMeter& meter, const char* title, const char* unit, uint64_t realTotal,
                        uint32_t shownTotal) {
  BeginProgress(title, unit, shownTotal);
  meter = {.shownTotal = shownTotal, .realTotal = realTotal};
}

static uint32_t ShownValue(const ProgressMeter& meter) {
  if (meter.realTotal == 0) return 0;
  return uint32_t(std::min(double(meter.done) * meter.shownTotal / double(meter.realTotal), 0xFFFFFFFFp0));
}

bool ProgressMeterAdd(ProgressMeter& meter, uint64_t count) {
  meter.done += count;
  const uint32_t value = ShownValue(meter);
  if (value == meter.lastShown) return CheckHostCallback();
  meter.lastShown = value;
  return WorkStep(value, int32_t(value));
}

}  // namespace engine
