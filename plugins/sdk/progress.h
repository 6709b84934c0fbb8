#pragma once

#include "plugins/sdk/host.h"

namespace plugins {

// Tells the host how far the work is, as long as it lives. Reporters lie in each other; the steps below are
// those of the innermost one.
class PluginProgress {
 public:
  PluginProgress();
  ~PluginProgress();
  PluginProgress(const PluginProgress&) = delete;
  PluginProgress& operator=(const PluginProgress&) = delete;

 private:
  friend void PluginProgressStart(const char*, uint32_t, const char*);
  friend bool PluginProgressStep(uint32_t);

  PluginProgress* const outer;
  plugin_protocol::StatusBlock block;
  uint32_t done = 0;
  int64_t nextReport = 0;  // in milliseconds
};

// Begins a step of so many units. Without a title it has that of the reporters around it.
void PluginProgressStart(const char* text, uint32_t total, const char* title = "");

// Adds so many units, and says whether to go on. Reports now and then; with 0 at once.
bool PluginProgressStep(uint32_t count);

}  // namespace plugins
