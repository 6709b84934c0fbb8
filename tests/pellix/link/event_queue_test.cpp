#include "pellix/link/event_queue.h"

#include <gtest/gtest.h>

#include <memory>
#include <thread>

namespace {

struct Counter : Comm_EventHandler {
  int32_t next[2] = {};  // of each sender
};

struct NumberedEvent : Comm_Event {
  NumberedEvent(int32_t sender, int32_t number) : sender(sender), number(number) {}
  void Dispatch(Comm_EventHandler& handler) override {
    EXPECT_EQ(static_cast<Counter&>(handler).next[sender]++, number);
  }
  const int32_t sender, number;
};

void Send(Comm_EventQueue& queue, int32_t sender, int32_t count) {
  for (int32_t number = 0; number < count; ++number) queue.Post(new NumberedEvent(sender, number));
}

void Take(Comm_EventQueue& queue, Counter& counter) {
  const std::unique_ptr<Comm_Event> event(queue.Front());
  queue.PopFront();
  event->Dispatch(counter);
}

}  // namespace

TEST(EventQueue, WhoWaitsGetsTheEventsOfEachThreadInOrder) {
  Comm_EventQueue queue;
  Counter counter;
  const std::jthread first(Send, std::ref(queue), 0, 3000), second(Send, std::ref(queue), 1, 3000);
  for (int32_t i = 0; i < 6000; ++i) {
    queue.Wait();
    Take(queue, counter);
  }
  EXPECT_TRUE(queue.IsEmpty());
}

TEST(EventQueue, KeepsMoreEventsThanItCounts) {
  Comm_EventQueue queue;
  Counter counter;
  queue.PopFront();
  Send(queue, 0, 12000);
  EXPECT_EQ(queue.Size(), 12000u);
  while (queue.HasEvents()) Take(queue, counter);
  EXPECT_EQ(counter.next[0], 12000);
}
