#pragma once

#include <cstdint>

// Fires in whatever loop fetches messages. One that is deleted is silent.
class FWIdleTimer {
 public:
  FWIdleTimer();
  virtual ~FWIdleTimer();
  FWIdleTimer(const FWIdleTimer&) = delete;

  virtual void Fire() = 0;

  // A running one starts again.
  void StartPeriodic(int32_t milliseconds) { Start(milliseconds, State::periodic); }
  void StartOneShot(int32_t milliseconds) { Start(milliseconds, State::oneShot); }
  void Stop();
  bool IsOneShotPending() const { return state == State::oneShot; }

  int32_t GetID() const { return id; }
  static bool Exists(int32_t id);

 private:
  enum class State : uint8_t { stopped, periodic, oneShot };
  friend void Win32FireTimer(int32_t number);
  void Start(int32_t milliseconds, State newState);

  const int32_t id;
  State state = State::stopped;
};

// For the number that a timer message carries.
void Win32FireTimer(int32_t number);
