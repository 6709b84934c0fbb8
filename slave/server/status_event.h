#pragma once

#include <string>

#include "pellix/link/event_queue.h"

class Rs_SlaveEventStatus;

struct Rs_SlaveEventHandler : Comm_EventHandler {
  virtual void HandleSlaveStatus(const Rs_SlaveEventStatus& event) = 0;
};

// What the threads that serve masters have to show. An empty text leaves what stands there.
class Rs_SlaveEventStatus : public Comm_Event {
 public:
  Rs_SlaveEventStatus(std::string master, std::string job, std::string status)
      : master(std::move(master)), job(std::move(job)), status(std::move(status)) {}

  const std::string& GetMaster() const { return master; }
  const std::string& GetJob() const { return job; }
  const std::string& GetStatus() const { return status; }

  void Dispatch(Comm_EventHandler& handler) override {
    dynamic_cast<Rs_SlaveEventHandler&>(handler).HandleSlaveStatus(*this);
  }

 private:
  const std::string master, job, status;
};
