#pragma once

#include <set>

#include "engine/plugins/protocol/host_interface.h"
#include "framework/application/events/timers.h"

// A timer of a plug-in.
class Zq_IdleTimer : public FWIdleTimer {
 public:
  Zq_IdleTimer() { all.insert(this); }
  ~Zq_IdleTimer() override { all.erase(this); }
  void Fire() override;  // which may delete it

  // But for those that started themselves again, as they might do for ever.
  static bool IsAnyOneShotPending();

  ZqTimerFunction function = nullptr;
  intptr_t extraData = 0;

 private:
  bool hasRestartedItself = false;
  static inline std::set<const Zq_IdleTimer*> all;
};
