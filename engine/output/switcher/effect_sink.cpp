#include "engine/output/switcher/effect_sink.h"

#include <utility>

namespace engine {

static struct SinkState { std::unique_ptr<EffectSink> sink; } state;

bool EFXSinkBegin(const EFXSettingsRec& settings) {
  state.sink = makeEffectSink ? makeEffectSink() : nullptr;
  if (state.sink && !state.sink->Begin(settings)) state.sink = nullptr;
  return state.sink != nullptr;
}

bool EFXSinkWriteLine(const EffectLine& line) { return state.sink && state.sink->WriteLine(line); }

void EFXSinkFinish() {
  if (const auto sink = std::exchange(state.sink, nullptr)) sink->Finish();
}

void EFXSinkAbort() {
  if (const auto sink = std::exchange(state.sink, nullptr)) sink->Abort();
}

}  // namespace engine
