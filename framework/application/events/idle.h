#pragma once

#include <cstdint>

// Does a little work between events, again and again.
class FWIdleProcess {
 public:
  FWIdleProcess();
  virtual ~FWIdleProcess();
  FWIdleProcess(const FWIdleProcess&) = delete;

  virtual void DoIdle() = 0;

  void StartIdling();
  void StopIdling();

 private:
  friend void RunIdleProcesses();

  bool isIdling = false;
  int64_t lastPass = 0;
};

// One pass: each process once, as far as the time suffices; the next pass goes on from there. Without a
// budget all run.
void RunIdleProcesses();
void SetIdleTimeBudget(int32_t ticks);
int32_t GetIdleTimeBudget();
