#pragma once

#include <span>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "plugins/sdk/matrices.h"

// How the host's calls reach the plug-in.
namespace plugins {

struct PluginCallContext {
  template <class Record>
  Record& As() const {  // for selectors that have this record
    return *reinterpret_cast<Record*>(record);
  }
  void Fail(int32_t code) { status = result = code; }

  uint32_t selector = 0;
  uint32_t recordSize = 0;
  plugin_protocol::PluginRecordHeader* record = nullptr;
  int32_t status = 0;  // of the last service that the host did, or refused
  int32_t result = 0;  // what the host gets to know
};

// The one export. Calls from within a call are served too, ten at most, and none while geometry is made.
int32_t PluginServeCall(uint32_t selector, uint32_t recordSize, void* record);

std::span<PluginCallContext> CallsInProgress();
PluginCallContext& CurrentCall();              // the innermost one; there must be one
int32_t PluginFindContext(uint32_t selector);  // its place among the calls in progress, -1 for none

// What is known of the host between its calls.
struct PluginHostEnvironment {
  uint32_t creator = plugin_protocol::Code("ABCD");  // not asked for yet
  bool hasMatrices = false;
  plugin_protocol::SetMatricesRecord matrices = {};  // as they came last
  Matrix cameraInverse = {}, cameraRotationInverse = {};
};
PluginHostEnvironment& GetHostEnvironment();

// Without a record, sees to it that there are matrices when none have come.
void PluginSetMatrices(PluginHostEnvironment& environment, const plugin_protocol::SetMatricesRecord* record);

}  // namespace plugins
