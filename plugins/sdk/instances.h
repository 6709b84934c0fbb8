#pragma once

#include <algorithm>
#include <memory>
#include <random>
#include <span>
#include <utility>
#include <vector>

#include "plugins/sdk/host.h"
#include "plugins/sdk/streams.h"

namespace plugins {

// The plug-in's instances: one for each object of the scene that uses it. An object's data block has the
// number of its instance, and behind it the parameters. A number from an older run of the host is none of
// these, as the first one is chosen at random. Instances have a `hostReference`, derive from
// std::enable_shared_from_this, since the host may finish an object while its settings are open, and are read
// and written by
//
//   bool Read(CStream& stream);
//   void Write(CStream& stream) const;
template <class Instance>
class InstanceTable {
 public:
  // The one that the data block of this call names. Hosts copy objects with their blocks; the copy gets its
  // own.
  Instance* Find() {
    const uint32_t number = GetInstanceNumber();
    const auto found = std::ranges::find(entries, number, &Entry::number);
    if (number == 0 || found == entries.end()) return nullptr;
    Instance* const instance = found->instance.get();
    if (IsInRenderer() || instance->hostReference == CurrentCall().record->hostReference) return instance;
    return Add(std::make_unique<Instance>(*instance));
  }

  // Also stores it, unless the data block has it already. Null when the host has no room for it, or had none
  // for the copy that this call should have got.
  Instance* Add(std::unique_ptr<Instance> added, bool isStored = false) {
    if (CurrentCall().result != plugin_protocol::kDone) return nullptr;
    added->hostReference = CurrentCall().record->hostReference;
    Instance* const instance = added.get();
    entries.push_back({NewNumber(), std::move(added)});
    if (isStored) SetInstanceNumber(entries.back().number);
    if (isStored || Store(*instance)) return instance;
    Remove(instance);
    return nullptr;
  }

  // Into the data block of this call.
  bool Store(const Instance& instance) {
    constexpr size_t kNumber = sizeof(uint32_t);
    CStream measured;
    instance.Write(measured);
    const auto entry = std::ranges::find(entries, &instance, [](const Entry& e) { return e.instance.get(); });
    if (entry == entries.end() || !PluginResizeData(int64_t(measured.count + kNumber), 0)) return false;
    SetInstanceNumber(entry->number);
    const plugin_protocol::PluginRecordHeader& record = *CurrentCall().record;
    CMemStream stream(std::span(static_cast<uint8_t*>(record.data), record.dataSize).subspan(kNumber));
    instance.Write(stream);
    return true;
  }

  void Remove(const Instance* instance) {
    std::erase_if(entries, [&](const Entry& entry) { return entry.instance.get() == instance; });
    SetInstanceNumber(0);
  }

 private:
  struct Entry {
    uint32_t number;
    std::shared_ptr<Instance> instance;
  };

  uint32_t NewNumber() {
    do {
      ++lastNumber;
    } while (lastNumber == 0 || std::ranges::count(entries, lastNumber, &Entry::number) > 0);
    return lastNumber;
  }

  std::vector<Entry> entries;
  uint32_t lastNumber = std::random_device()();
};

// The parameters in the data block of this call. False when there are none, or they are damaged.
template <class Instance>
bool ReadStored(Instance& instance) {
  const plugin_protocol::PluginRecordHeader& record = *CurrentCall().record;
  if (!record.data || record.dataSize <= sizeof(uint32_t)) return false;
  CMemStream stream(std::span(static_cast<uint8_t*>(record.data), record.dataSize).subspan(sizeof(uint32_t)));
  return instance.Read(stream);
}

}  // namespace plugins
