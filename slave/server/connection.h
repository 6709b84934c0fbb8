#pragma once

#include <atomic>
#include <functional>

#include "pellix/link/event_queue.h"
#include "slave/protocol/rtp.h"
#include "slave/server/master_state.h"
#include "slave/server/renderer.h"

// A master's connection: a thread that answers one request after the other.
class Rs_SlaveTransaction : public Zavuv::Thds_Thread {
 public:
  // It calls `ended` last, in its thread.
  Rs_SlaveTransaction(std::unique_ptr<Net_Socket> socket, uint32_t peer, Comm_EventQueue& queue,
                      Rs_Renderer& renderer, std::function<void()> ended);
  ~Rs_SlaveTransaction() override;

  uint32_t Run() override;
  void RequestTerminate() override;  // ends its wait for the master too

  bool IsFinished() const { return finished; }
  uint32_t GetPeer() const { return connection.GetPeer(); }
  double GetLastRequestTime() const { return lastRequestTime; }  // in platform::SteadySeconds()

 private:
  bool AnswerRequest();  // false for the last one

  const RCP_OpenConnection connection;
  RTP_Server server;
  Comm_EventQueue& queue;
  Rs_Renderer& renderer;
  const std::function<void()> ended;
  std::atomic<double> lastRequestTime;
  std::atomic<bool> finished = false;
};
