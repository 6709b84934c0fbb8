#pragma once

#include "slave/protocol/net_socket.h"

// Listens on this machine, on a port that nobody else uses.
struct LocalListener {
  Net_Socket socket;

  explicit LocalListener(uint16_t first = 21000) : port(first) {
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
