#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <vector>

// Memory from the host, for what a plug-in works with during a call: so it counts as the host's own does.
// What lives between calls lies on the ordinary heap, since hosts free their memory when they like.
namespace plugins {

// Where the memory comes from. Each call of the host sets it.
struct PluginAllocatorHooks {
  void* (*allocate)(size_t size) = nullptr;  // answers null or throws when there is none
  void (*release)(void* block) = nullptr;
};
inline PluginAllocatorHooks allocatorHooks;

struct PluginOutOfMemory : std::bad_alloc {
  const char* what() const noexcept override { return "mem"; }
};

template <class T>
struct PluginAllocator {
  using value_type = T;
  PluginAllocator() = default;
  template <class Other>
  PluginAllocator(const PluginAllocator<Other>&) {}

  T* allocate(size_t count) {
    void* const block = count <= SIZE_MAX / sizeof(T) ? allocatorHooks.allocate(count * sizeof(T)) : nullptr;
    if (!block) throw PluginOutOfMemory();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, size_t) { allocatorHooks.release(block); }

  bool operator==(const PluginAllocator&) const = default;
};

template <class T>
using PluginArray = std::vector<T, PluginAllocator<T>>;

}  // namespace plugins
