#pragma once

#include <cstddef>
#include <deque>

#include "zavuv/threads.h"

// Those who receive events add the operations that their events call.
class Comm_EventHandler {
 public:
  virtual ~Comm_EventHandler() = default;
};

class Comm_Event {
 public:
  virtual ~Comm_Event() = default;
  virtual void Dispatch(Comm_EventHandler& handler) = 0;
};

// Carries events from any thread to one that takes them. Who takes an event deletes it.
class Comm_EventQueue {
 public:
  void Post(Comm_Event* event);

  // For one more event. Only 10000 are counted: who may fall so far behind asks IsEmpty() instead.
  void Wait() { posted.Wait(); }

  Comm_Event* Front() const;  // null when there is none
  void PopFront();
  size_t Size() const;
  bool IsEmpty() const { return Size() == 0; }
  bool HasEvents() const { return !IsEmpty(); }

 private:
  mutable Zavuv::Thds_Mutex mutex;
  Zavuv::Thds_Semaphore posted;
  std::deque<Comm_Event*> events;
};
