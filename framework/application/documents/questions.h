#pragma once

#include <string>
#include <vector>

#include "framework/desktop/native_side.h"

// The questions of the application layer, which the controls above it can ask better than it can. Until they
// put their own function here, the alert of the platform serves.
struct FWQuestion {
  enum Answer : int32_t { kNone = -1, kFirst = 2, kSecond = 3, kThird = 4 };
  std::string text;  // "\r" breaks lines
  int32_t icon = 140;
  const char* first = "OK";
  const char* second = nullptr;  // Escape takes it
  const char* third = nullptr;
  bool isAlert = false;  // beeps first
};
extern FWQuestion::Answer (*fwAskQuestion)(const FWQuestion& question);

// As the platform does it, with the first button alone.
FWQuestion::Answer FWAskWithAlert(const FWQuestion& question);

// Timers rest while the platform asks. Empty when the person cancelled.
std::vector<std::string> FWAskForFiles(const desktop::FileQuestion& question);
