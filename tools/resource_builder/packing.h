#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Packs resource files. What they look like inside is told in framework/foundation/resources/resource_map.h.
namespace resource_builder {

struct ResourceRecord {
  uint32_t type;
  int16_t id;
  std::string name;
  std::string bytes;
  bool isPreloaded = false;
};

constexpr size_t kLongestResource = 0x7FFFFF;  // none longer is ever loaded, and no empty one

// Types and their resources keep the order they come in. Throws std::length_error when the map's 16-bit
// places or the data's 24-bit ones do not suffice.
std::string PackResourceFork(const std::vector<ResourceRecord>& resources);

// The same forks always make the same bytes: the dates in the file never change.
std::string PackMacBinary(std::string_view fileName, std::string_view resourceFork,
                          std::string_view dataFork = {});

}  // namespace resource_builder
