#include "framework/application/events/timers.h"

#include <map>

#include "framework/desktop/desktop.h"

namespace {

struct TimerList {
  std::map<int32_t, FWIdleTimer*> alive;  // by their ids, which the desktop knows them by too
  int32_t lastID = 0;
};

}  // namespace

static TimerList& Timers() {
  static TimerList timers;
  return timers;
}

FWIdleTimer::FWIdleTimer() : id(++Timers().lastID) { Timers().alive[id] = this; }

FWIdleTimer::~FWIdleTimer() {
  Stop();
  Timers().alive.erase(id);
}

bool FWIdleTimer::Exists(int32_t id) { return Timers().alive.contains(id); }

void FWIdleTimer::Start(int32_t milliseconds, State newState) {
  state = newState;
  desktop::Get().messages.StartTimer(id, milliseconds);
}

void FWIdleTimer::Stop() {
  if (state != State::stopped) desktop::Get().messages.StopTimer(id);
  state = State::stopped;
}

void Win32FireTimer(int32_t number) {
  const auto found = Timers().alive.find(number);
  if (found == Timers().alive.end()) return;
  FWIdleTimer* timer = found->second;
  if (timer->state == FWIdleTimer::State::stopped) return;
  if (timer->state == FWIdleTimer::State::oneShot) timer->Stop();
  timer->Fire();
}
