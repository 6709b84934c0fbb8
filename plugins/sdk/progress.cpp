#include "plugins/sdk/progress.h"

#include <chrono>

#include "plugins/sdk/texts.h"

namespace plugins {

static PluginProgress* current;

static int64_t Now() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}
constexpr int64_t kBetweenReports = 40 * 1000 / 60;

PluginProgress::PluginProgress() : outer(current) {
  block.numbers[1] = 100;
  current = this;
}
PluginProgress::~PluginProgress() { current = outer; }

void PluginProgressStart(const char* text, uint32_t total, const char* title) {
  if (!current) return;
  plugin_protocol::StatusBlock& block = current->block;
  block.item = MakePStr(text);
  if (*title) {
    block.title = MakePStr(title);
  } else {
    const PluginProgress* titled = current->outer;
    while (titled && titled->block.title.length == 0) titled = titled->outer;
    if (titled) block.title = titled->block.title;
  }
  block.numbers[1] = total;
  block.numbers[2] = 0;
  block.started = 0;
  current->done = 0;
  current->nextReport = Now() + kBetweenReports;
}

bool PluginProgressStep(uint32_t count) {
  if (!current) return true;
  current->done += count;
  const int64_t now = Now();
  if (now < current->nextReport && count != 0) return true;
  current->nextReport = now + kBetweenReports;
  plugin_protocol::StatusBlock& block = current->block;
  const uint32_t total = block.numbers[1], reported = block.numbers[2];
  block.fraction = total == 0 ? 0 : float(double(reported) / total);
  if (!PluginCallHost(plugin_protocol::Code("STAT"), block)) return false;
  block.numbers[2] = current->done;
  return true;
}

}  // namespace plugins
