#include "pellix/link/event_queue.h"

using Zavuv::Thds_Lock;

void Comm_EventQueue::Post(Comm_Event* event) {
  {
    const Thds_Lock lock(mutex);
    events.push_back(event);
  }
  posted.Signal();
}

Comm_Event* Comm_EventQueue::Front() const {
  const Thds_Lock lock(mutex);
  return events.empty() ? nullptr : events.front();
}

void Comm_EventQueue::PopFront() {
  const Thds_Lock lock(mutex);
  if (!events.empty()) events.pop_front();
}

size_t Comm_EventQueue::Size() const {
  const Thds_Lock lock(mutex);
  return events.size();
}
