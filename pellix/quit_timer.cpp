#include "pellix/quit_timer.h"

#include <optional>

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/timers.h"
#include "pellix/link/slave_link_block.h"

namespace {

struct Pel_QuitTimer : FWIdleTimer {
  void Fire() override {
    if (servedSlave && servedSlave->GetRenderRequest()) return StartOneShot(delay);
    FWEventDispatcher::Instance().Quit();
  }

  int32_t delay = 0;
  const SlaveLinkBlock* servedSlave = nullptr;
};

std::optional<Pel_QuitTimer> quitTimer;

}  // namespace

static Pel_QuitTimer& Timer() { return quitTimer ? *quitTimer : quitTimer.emplace(); }

void SetQuitDelay(int32_t delay, const SlaveLinkBlock* servedSlave) {
  Pel_QuitTimer& timer = Timer();
  timer.delay = delay;
  timer.servedSlave = servedSlave;
  if (delay >= 0) timer.StartOneShot(delay);
}

void ArmQuitTimer() {
  Pel_QuitTimer& timer = Timer();
  if (timer.delay == 0) timer.Fire();
  if (timer.delay > 0) timer.StartOneShot(timer.delay);
}

void CancelQuitTimer() {
  if (quitTimer) quitTimer->Stop();
}

void DeleteQuitTimer() { quitTimer.reset(); }
