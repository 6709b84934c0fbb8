#pragma once

#include <unistd.h>

#include "slave/protocol/net_socket.h"

// Listens on this machine, on a port that nobody else uses. Tests that run side by side begin at others,
// since some only look for one that is free.
struct LocalListener {
  Net_Socket socket;

  explicit LocalListener(uint16_t first = uint16_t(12000 + getpid() % 20000)) : port(first) {
    while (socket.GetState() != Net_Socket::kListening) {
      try {
        socket.Listen({0, port});
      } catch (const Net_BindAddressUnavailableX&) {
        ++port;
      }
    }
  }

  Net_Address Address() const { return {0x7F000001, port}; }

 private:
  uint16_t port;
};
