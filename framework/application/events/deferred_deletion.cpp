#include "framework/application/events/deferred_deletion.h"

#include <deque>
#include <memory>

#include "framework/application/events/idle.h"

namespace {

class IdleDeleter : public FWIdleProcess {
 public:
  ~IdleDeleter() override {
    for (DeleteEntry* entry : queue) delete entry;  // what they stand for goes with the program
  }

  void Add(DeleteEntry* entry) {
    queue.push_back(entry);
    StartIdling();
  }

  // What is deleted may queue more, or have the queue emptied.
  void DoIdle() override {
    while (!queue.empty()) {
      const std::unique_ptr<DeleteEntry> entry(queue.front());
      queue.pop_front();
      entry->Delete();
    }
    StopIdling();
  }

 private:
  std::deque<DeleteEntry*> queue;
};

}  // namespace

static IdleDeleter& Deleter() {
  static IdleDeleter deleter;
  return deleter;
}

DeleteEntry::DeleteEntry() { Deleter().Add(this); }

void FWFlushDeferredDeletions() { Deleter().DoIdle(); }
