#include "platform/network_names.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <memory>

namespace platform {

static uint32_t AddressIn(const sockaddr* stored) {
  return ntohl(reinterpret_cast<const sockaddr_in*>(stored)->sin_addr.s_addr);
}

std::string HostName() {
  char name[256];
  return gethostname(name, sizeof name) == 0 ? std::string(name, strnlen(name, sizeof name)) : "";
}

std::optional<uint32_t> FindAddress(const std::string& name) {
  addrinfo hints = {};
  hints.ai_family = AF_INET;
  hints.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(name.c_str(), nullptr, &hints, &found) != 0) return std::nullopt;
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(found, freeaddrinfo);
  return AddressIn(found->ai_addr);
}

std::string FindNameOfAddress(uint32_t address) {
  sockaddr_in wanted = {};
  wanted.sin_family = AF_INET;
  wanted.sin_addr.s_addr = htonl(address);
  char name[NI_MAXHOST];
  const int error = getnameinfo(reinterpret_cast<const sockaddr*>(&wanted), sizeof wanted, name, sizeof name,
                                nullptr, 0, NI_NAMEREQD);
  return error == 0 ? name : "";
}

std::vector<uint32_t> AddressesOfInterfaces() {
  ifaddrs* first = nullptr;
  if (getifaddrs(&first) != 0) return {};
  const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(first, freeifaddrs);
  std::vector<uint32_t> addresses;
  for (const ifaddrs* each = first; each; each = each->ifa_next) {
    const bool isUp = each->ifa_flags & IFF_UP;
    if (isUp && each->ifa_addr && each->ifa_addr->sa_family == AF_INET) {
      addresses.push_back(AddressIn(each->ifa_addr));
    }
  }
  return addresses;
}

}  // namespace platform
