#include "plugins/sdk/resource_file.h"

#include <algorithm>

#include "plugins/sdk/plugin.h"

namespace plugins {

using plugin_protocol::Code;

static ZqResourceFile* opened;

ZqResourceFile* PluginResources() { return opened; }

std::string PluginResourceFileName() { return std::string(kPlugin.name) + ".rsc"; }

static bool PluginOpenResourceFile() {
  ZqDirectory* const folder = Zq_GetHomeDirectory();
  ZqFile* const file = Zq_MakeFileRef(folder, PluginResourceFileName().c_str(), Code("rsrc"), "rsc");
  opened = Zq_OpenResourceFile(file);
  Zq_DestroyFileRef(file);
  Zq_DestroyDirectoryRef(folder);
  return opened;
}

static void PluginCloseResourceFile() {
  Zq_CloseResourceFile(opened);
  opened = nullptr;
}

PluginOpenedResources::PluginOpenedResources(bool areNeeded) {
  if (!areNeeded || opened || !Zq_OpenResourceFile.IsThere()) return;
  areThere = hasOpened = PluginOpenResourceFile();
}

PluginOpenedResources::~PluginOpenedResources() {
  if (hasOpened) PluginCloseResourceFile();
}

std::span<const uint8_t> PluginGetResource(uint32_t type, int32_t id) {
  int32_t size = 0;
  const void* const data = opened ? Zq_GetResource(opened, type, id, &size) : nullptr;
  return {static_cast<const uint8_t*>(data), data ? size_t(std::max(size, 0)) : 0};
}

// A count of 16 bits, then each text behind its length.
std::string PluginGetIndexedString(int32_t id, int32_t index) {
  std::span<const uint8_t> rest = PluginGetResource(Code("STR#"), id);
  if (rest.size() < 3 || index > (rest[0] << 8 | rest[1])) return "";
  rest = rest.subspan(2);
  while (!rest.empty() && rest.size() > rest[0]) {
    const std::span<const uint8_t> text = rest.subspan(1, rest[0]);
    if (--index <= 0) return {text.begin(), text.end()};
    rest = rest.subspan(text.size() + 1);
  }
  return "";
}

}  // namespace plugins
