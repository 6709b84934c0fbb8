#include "pellix/link/host_names.h"

#include <algorithm>

#include "platform/network_names.h"

uint32_t Net_NameToAddress(const std::string& name) {
  if (const std::optional<uint32_t> address = platform::FindAddress(name)) return *address;
  throw Net_BadNameX();
}

std::string Net_AddressToName(uint32_t address) {
  const std::string name = platform::FindNameOfAddress(address);
  return name.empty() ? Net_FormatAddress(address) : name;
}

std::string Net_FormatAddress(uint32_t address) {
  std::string text;
  for (const int shift : {24, 16, 8, 0}) text += std::to_string(address >> shift & 255) + '.';
  text.pop_back();
  return text;
}

// Many systems give their own name to the loopback interface, where nobody else can reach them.
uint32_t Net_GetLocalAddress() {
  const std::string name = platform::HostName();
  if (name.empty()) throw Net_ExceptionX();
  const uint32_t named = platform::FindAddress(name).value_or(platform::kLoopbackNetwork | 1);
  if (!platform::IsLoopback(named)) return named;
  const std::vector<uint32_t> addresses = platform::AddressesOfInterfaces();
  const auto reachable = std::ranges::find_if_not(addresses, platform::IsLoopback);
  return reachable == addresses.end() ? named : *reachable;
}
