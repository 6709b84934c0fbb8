#include "framework/desktop/silent_side.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <utility>

namespace desktop {

void SilentSide::PlaceFrame(const Rect& insideOnScreen) {
  inside = insideOnScreen;
  inside.right = std::max(inside.right, inside.left + leastWidth);
  inside.bottom = std::max(inside.bottom, inside.top + leastHeight);
}

void SilentSide::SetLeastInside(int32_t width, int32_t height) {
  leastWidth = width;
  leastHeight = height;
  SilentSide::PlaceFrame(inside);
}

void SilentSide::ReadInput(const Put& /*put*/, int32_t waitMilliseconds) {
  std::unique_lock lock(mutex);
  const auto isOver = [this] { return isWoken; };
  if (waitMilliseconds < 0) woken.wait(lock, isOver);
  if (waitMilliseconds > 0) woken.wait_for(lock, std::chrono::milliseconds(waitMilliseconds), isOver);
  isWoken = false;
}

void SilentSide::Wake() {
  const std::lock_guard lock(mutex);
  isWoken = true;
  woken.notify_all();
}

bool SilentSide::TakeWake() {
  const std::lock_guard lock(mutex);
  return std::exchange(isWoken, false);
}

int32_t SilentSide::ShowAlert(const FWAlert& alert) {
  std::string text = alert.text;
  std::ranges::replace(text, '\r', '\n');
  std::fprintf(stderr, "%s\n", text.c_str());
  return alert.icon != FWAlert::kAssertion;
}

std::unique_ptr<NativeSide> MakeSilentSide() { return std::make_unique<SilentSide>(); }

}  // namespace desktop
