#include "engine/runtime/map_progress.h"

#include "engine/runtime/progress.h"
#include "engine/runtime/rounding.h"

namespace engine {

struct MapProgress {
  uint32_t total = 0, done = 0;
  bool isOpen = false;
};
static MapProgress progress;

constexpr uint32_t kWhole = 65536;

void BeginMapProgress(uint32_t total) { progress = {.total = total}; }
void CountMapDone() { ++progress.done; }

void EndMapProgress() {
  if (progress.isOpen) EndProgress();
  progress = {};
}

bool RfrmMapProgress(double fraction) {
  return GiveTurn([=] {
    if (progress.total == 0) return;
    const auto value = uint32_t(RoundToInt((progress.done + fraction) * kWhole / progress.total));
    if (progress.isOpen) return StepProgress(value, 0);
    progress.isOpen = true;
    BeginProgress(TempPString("Reading Maps"), TempPString("Map"), 0, 0, 0, kWhole, value);
  });
}

}  // namespace engine
