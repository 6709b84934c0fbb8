#pragma once

#include "framework/foundation/pictures/geometry.h"

// A rectangle over everything, while a window is moved or resized. The newest one shows.
class FWScreenOutline {
 public:
  FWScreenOutline() = default;
  explicit FWScreenOutline(const FWRect& rect) : rect(rect) {}
  ~FWScreenOutline() { Hide(); }
  FWScreenOutline(const FWScreenOutline&) = delete;

  void SetRect(const FWRect& newRect);  // in the frame
  void Show();
  void Hide();

 private:
  void Display();

  FWRect rect;
  bool isShown = false;
};
