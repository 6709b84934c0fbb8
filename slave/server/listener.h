#pragma once

#include "slave/server/connection.h"

// Waits for masters on the slave's port, and serves each in a thread of its own.
class Rs_Listener : public Zavuv::Thds_Thread {
 public:
  Rs_Listener(Comm_EventQueue& queue, SlaveLinkBlock& link);  // throws when the port can't be had
  ~Rs_Listener() override;

  uint32_t Run() override;  // until it is asked to end; then all connections have ended too
  void RequestTerminate() override;

 private:
  using Connections = std::vector<std::unique_ptr<Rs_SlaveTransaction>>;
  void ServeNext(Connections& connections);

  Net_Socket socket;
  Comm_EventQueue& queue;
  Rs_Renderer renderer;
};
