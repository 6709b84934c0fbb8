#pragma once

#include <functional>
#include <utility>

#include "plugins/sdk/host_functions.h"

namespace plugins {

// Does something again and again while it exists.
class PluginTimer {
 public:
  PluginTimer(int32_t milliseconds, std::function<void()> newAction) : action(std::move(newAction)) {
    Zq_SetTimerExtraData(timer, reinterpret_cast<intptr_t>(this));
    Zq_SetTimerFunction(timer, [](ZqTimer* expired) {
      reinterpret_cast<PluginTimer*>(Zq_GetTimerExtraData(expired))->action();
    });
    Zq_StartPeriodicTimer(timer, milliseconds);
  }
  ~PluginTimer() { Zq_DestroyTimer(timer); }
  PluginTimer(const PluginTimer&) = delete;

 private:
  const std::function<void()> action;
  ZqTimer* const timer = Zq_MakeTimer();
};

}  // namespace plugins
