#pragma once

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "tests/plugins/test_failure.h"

// What the test plug-ins have in common.
// What goes to the engine starts with the reference that came with the call.
template <class Block>
int32_t Ask(const plugin_protocol::PluginRecordHeader& call, uint32_t service, Block& block) {
  block.hostReference = call.hostReference;
  return call.callback(service, sizeof block, &block);
}

// The data block as what the plug-in was told.
template <class Order>
Order OrderOf(const plugin_protocol::PluginRecordHeader& call) {
  Order order;
  if (call.dataSize >= sizeof order) std::memcpy(&order, call.data, sizeof order);
  return order;
}

// For the engine to free, and larger data blocks.
inline int32_t LeaveMemory(const plugin_protocol::PluginRecordHeader& call) {
  plugin_protocol::AllocateBlock block;
  block.size = 1000;
  if (const int32_t failure = Ask(call, plugin_protocol::Code("MMAL"), block)) return failure;
  plugin_protocol::ResizeDataBlock blocks;
  blocks.data = call.data;
  blocks.dataSize = call.dataSize + 1000;
  blocks.secondSize = 1000;
  return Ask(call, plugin_protocol::Code("ALOC"), blocks);
}

inline int32_t Describe(plugin_protocol::DescribeRecord& record) {
  if (record.errorCode != kTestFailure) return plugin_protocol::kUnsupported;
  constexpr std::string_view kText = "The test asked for this";
  record.answer.length = uint8_t(kText.copy(record.answer.characters, 255));
  return plugin_protocol::kDone;
}

// On the standard output.
inline void TellCall(uint32_t selector) {
  for (int shift = 24; shift >= 0; shift -= 8) std::putchar(int(selector >> shift & 255));
  std::putchar(' ');
}

// The calls that all plug-ins answer alike, those that fail on order among them. work(order) answers the
// others.
template <class Order, class Work>
int32_t Serve(uint32_t selector, void* record, Work work) {
  const auto order = OrderOf<Order>(*static_cast<const plugin_protocol::PluginRecordHeader*>(record));
  if (order.tellsCalls) TellCall(selector);
  if (selector == order.failingCall) return order.failure;
  switch (selector) {
    case plugin_protocol::Code("INIT"):
    case plugin_protocol::Code("FINI"):
      return plugin_protocol::kDone;
    case plugin_protocol::Code("DESC"):
      return Describe(*static_cast<plugin_protocol::DescribeRecord*>(record));
    default:
      return work(order);
  }
}
