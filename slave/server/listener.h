#pragma once

#include "pellix/link/slave_link_block.h"
#include "slave/protocol/net_socket.h"
#include "slave/server/status_event.h"

// Waits for masters on the slave's port, and serves each in a thread of its own.
class Rs_Listener : public Zavuv::Thds_Thread {
 public:
  Rs_Listener(Comm_EventQueue& queue, SlaveLinkBlock& link);  // throws when the port can't be had

  uint32_t Run() override;
  void RequestTerminate() override;  // ends all connections; the thread waits for their ends

 private:
  Net_Socket socket;
  Comm_EventQueue& queue;
  SlaveLinkBlock& link;
};
