#include "pellix/host/dialogs/timers.h"

#include <algorithm>

#include "pellix/host/calls.h"

void Zq_IdleTimer::Fire() {
  if (!function) return;
  const int32_t id = GetID();
  function(HandleOf<ZqTimer>(this));
  if (Exists(id)) hasRestartedItself = IsOneShotPending();
}

bool Zq_IdleTimer::IsAnyOneShotPending() {
  return std::ranges::any_of(
      all, [](const Zq_IdleTimer* timer) { return timer->IsOneShotPending() && !timer->hasRestartedItself; });
}

ZqTimer* Zq_MakeTimer() {
  return Guarded<ZqTimer*>(nullptr, [] { return HandleOf<ZqTimer>(new Zq_IdleTimer); });
}

void Zq_DestroyTimer(ZqTimer* timer) {
  With(timer, [](Zq_IdleTimer& idleTimer) { delete &idleTimer; });
}

void Zq_SetTimerFunction(ZqTimer* timer, ZqTimerFunction function) {
  if (timer) Behind(timer)->function = function;
}

void Zq_SetTimerExtraData(ZqTimer* timer, intptr_t data) {
  if (timer) Behind(timer)->extraData = data;
}

intptr_t Zq_GetTimerExtraData(ZqTimer* timer) { return timer ? Behind(timer)->extraData : 0; }

// For null there is nothing to start or stop, and so nothing that could fail.
template <class Work>
static int32_t ChangeTimer(ZqTimer* timer, Work work) {
  return timer && StatusWith(timer, work) != 0 ? -1 : 0;
}

int32_t Zq_StartPeriodicTimer(ZqTimer* timer, int32_t milliseconds) {
  return ChangeTimer(timer, [=](Zq_IdleTimer& idleTimer) { idleTimer.StartPeriodic(milliseconds); });
}

int32_t Zq_StartOneShotTimer(ZqTimer* timer, int32_t milliseconds) {
  return ChangeTimer(timer, [=](Zq_IdleTimer& idleTimer) { idleTimer.StartOneShot(milliseconds); });
}

int32_t Zq_StopTimer(ZqTimer* timer) {
  return ChangeTimer(timer, [](Zq_IdleTimer& idleTimer) { idleTimer.Stop(); });
}
