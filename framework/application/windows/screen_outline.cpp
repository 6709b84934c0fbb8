#include "framework/application/windows/screen_outline.h"

#include "framework/application/events/input.h"
#include "framework/desktop/desktop.h"

void FWScreenOutline::SetRect(const FWRect& newRect) {
  if (newRect == rect) return;
  rect = newRect;
  if (isShown) Display();
}

void FWScreenOutline::Show() {
  if (isShown) return;
  isShown = true;
  Display();
}

void FWScreenOutline::Hide() {
  if (!isShown) return;
  isShown = false;
  desktop::Get().windows.SetOutline({});
}

void FWScreenOutline::Display() {
  std::optional<desktop::Rect> outline;
  if (!rect.IsEmpty()) outline = FWScaleRect(rect);
  desktop::Get().windows.SetOutline(outline);
}
