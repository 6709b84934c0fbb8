#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "plugins/sdk/host_functions.h"

// The file with the plug-in's dialogs, pictures and texts. It lies beside the library, and is open while the
// host initialises the plug-in or shows its settings.
namespace plugins {

std::string PluginResourceFileName();

// Sees to it that the file is open, as long as it lives.
class PluginOpenedResources {
 public:
  explicit PluginOpenedResources(bool areNeeded = true);
  ~PluginOpenedResources();
  PluginOpenedResources(const PluginOpenedResources&) = delete;
  PluginOpenedResources& operator=(const PluginOpenedResources&) = delete;

  bool areThere = true;  // or nobody needs them: without windows there is nothing to show

 private:
  bool hasOpened = false;
};

ZqResourceFile* PluginResources();  // null while the file is not open

// Empty when there is none.
std::span<const uint8_t> PluginGetResource(uint32_t type, int32_t id);
std::string PluginGetIndexedString(int32_t id, int32_t index);  // of a list, from 1

}  // namespace plugins
