#include "framework/application/events/idle.h"

#include <algorithm>
#include <vector>

#include "framework/foundation/text/text.h"

namespace {

struct IdleList {
  std::vector<FWIdleProcess*> processes;  // in the order in which they started
  size_t next = 0;                        // where the next pass begins
  int64_t pass = 0;
  int32_t budget = 30;  // ticks
};

}  // namespace

static IdleList& Idle() {
  static IdleList idle;
  return idle;
}

// The list is there before the first process, so static ones can still leave it at the end of the program.
FWIdleProcess::FWIdleProcess() { Idle(); }

FWIdleProcess::~FWIdleProcess() { StopIdling(); }

void FWIdleProcess::StartIdling() {
  if (isIdling) return;
  isIdling = true;
  Idle().processes.push_back(this);
}

void FWIdleProcess::StopIdling() {
  if (!isIdling) return;
  isIdling = false;
  IdleList& idle = Idle();
  const auto place = std::ranges::find(idle.processes, this);
  if (size_t(place - idle.processes.begin()) < idle.next) --idle.next;
  idle.processes.erase(place);
}

static void RunAll() {
  const auto processes = Idle().processes;
  for (FWIdleProcess* process : processes) {
    // One that ran before it may have ended it.
    if (std::ranges::count(Idle().processes, process)) process->DoIdle();
  }
}

// A process that already ran in this pass ends it; so does one that ran in a pass which another process made
// meanwhile.
void RunIdleProcesses() {
  IdleList& idle = Idle();
  if (idle.budget <= 0) return RunAll();

  const int64_t pass = ++idle.pass, start = FWTickCount();
  while (!idle.processes.empty()) {
    if (idle.next >= idle.processes.size()) idle.next = 0;
    FWIdleProcess* process = idle.processes[idle.next];
    if (process->lastPass >= pass) return;
    process->lastPass = pass;
    ++idle.next;
    process->DoIdle();
    if (FWTickCount() - start >= idle.budget) return;
  }
}

void SetIdleTimeBudget(int32_t ticks) { Idle().budget = ticks; }
int32_t GetIdleTimeBudget() { return Idle().budget; }
