#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

// IPv4 addresses are numbers with the first part of the dotted text in the highest byte.
constexpr uint32_t kLoopbackNetwork = 127u << 24;
constexpr bool IsLoopback(uint32_t address) { return (address & 0xFFu << 24) == kLoopbackNetwork; }

std::string HostName();                                        // empty on failure
std::optional<uint32_t> FindAddress(const std::string& name);  // its first one; dotted texts are names too
std::string FindNameOfAddress(uint32_t address);               // empty when it has none
std::vector<uint32_t> AddressesOfInterfaces();                 // of those that are up

}  // namespace platform
