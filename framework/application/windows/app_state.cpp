#include "framework/application/windows/app_state.h"

#include "common/four_char_code.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/resources/resources.h"
#include "framework/foundation/text/exceptions.h"

Win32AppState& GetWin32AppState() {
  static Win32AppState state;
  return state;
}

std::string GetProgramIcon() {
  const FWHeldResource file(MacGetResource(FourCC("PNGf"), 101));
  const auto icon = file.GetBytes();
  return std::string(icon.begin(), icon.end());
}

void Win32AppState::FitFrameToWindow(FWWindow* window) {
  const desktop::WindowID id = window->GetHWND();
  if (!hasFrame || id == desktop::kFrame) {
    FWReportAssertion("", "Win32_Private");
    return;
  }
  desktop::Desktop& desktop = desktop::Get();
  const desktop::Rect inside = desktop.windows.Inside(id);
  desktop.windows.Place(id, {0, 0, inside.Width(), inside.Height()});
  desktop.native->PlaceFrame(inside);
  desktop.native->ShowFrame(false);
}

// The lowest shown dialog, popup or the like above an ordinary window.
static desktop::WindowID FindLimit(const FWWindow& window) {
  if (window.GetKind() != FWWindow::kOrdinary) return desktop::kFrame;
  const desktop::WindowTree& windows = desktop::Get().windows;
  desktop::WindowID above = window.GetHWND();
  while ((above = windows.NextAbove(above)) != desktop::kFrame) {
    const FWWindow* const other = FWWindow::FWWindowFromHWND(above);
    if (other && other->GetKind() != FWWindow::kOrdinary && other->IsVisible()) break;
  }
  return above;
}

void BringWindowToFront(desktop::WindowID window) {
  desktop::WindowTree& windows = desktop::Get().windows;
  const FWWindow* const own = FWWindow::FWWindowFromHWND(window);
  if (const desktop::WindowID limit = own ? FindLimit(*own) : desktop::kFrame) {
    windows.PutBelow(window, limit);
  } else {
    windows.Raise(window);
  }
  windows.Show(window);
}
