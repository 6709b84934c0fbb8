#include "framework/application/windows/info_popup.h"

#include <string>
#include <utility>

#include "framework/application/documents/app.h"
#include "framework/application/drawing/draw_context.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/pictures/screens.h"
#include "framework/foundation/text/text_style.h"

namespace {

class InfoWindow : public FWWindow {
 public:
  explicit InfoWindow(std::string_view text) : FWWindow(kOrdinary), text(text) {
    SetKind(kPopup);
    SetSelectOnClick(false);
    SetFrameOffsetV(0);
    SetFrameOffsetH(0);
    ViewMngr().SetHandlesKeys(false);
    SetBackColor(FWColor(255, 255, 255, 119));
  }

  FWEventHandler* NextHandler(FWEvent& /*event*/) override { return FWApp::Instance(); }

  bool Draw(FWDrawContext& context) override {
    context.MoveTo(3, 9);
    context.DrawString(text);
    return true;
  }

 private:
  const std::string text;
};

struct FWPopupInfo {
  bool areEnabled = true;
  InfoWindow* window = nullptr;
  FWEventHandler* targetBefore = nullptr;

  bool Show(std::string_view text);
  void Hide();
};
FWPopupInfo popup;

}  // namespace

// Just below the mouse, as far as there is room.
static FWRect PlaceBesideMouse(std::string_view text) {
  const FWPoint mouse = FWGetMouse();
  const int32_t width = FWTextStyle().MeasureText(text) + 5;
  FWRect rect(mouse.h, mouse.v + 16, mouse.h + width, mouse.v + 28);
  const FWScreenInfo* const screen = FWGetNearestScreen(mouse);
  if (!screen) return rect;
  const FWRect& room = screen->usableBounds;
  if (rect.top < room.top) rect.Offset(0, room.top - rect.top);
  if (rect.left < room.left) rect.Offset(room.left - rect.left, 0);
  if (rect.bottom > room.bottom) rect.Offset(0, room.bottom - rect.bottom);
  if (rect.right > room.right) rect.Offset(room.right - rect.right, 0);
  return rect;
}

bool FWPopupInfo::Show(std::string_view text) {
  Hide();
  if (FWApp::Instance()->IsSuspended()) return false;
  window = new InfoWindow(text);
  if (!window->CreateInRect(nullptr, PlaceBesideMouse(text))) {
    Dependable::Delete(std::exchange(window, nullptr));
    return false;
  }
  window->Show();
  window->Update();
  targetBefore = FWEventDispatcher::Instance().SetModalTarget(window);
  return true;
}

void FWPopupInfo::Hide() {
  if (!window) return;
  InfoWindow* const shown = std::exchange(window, nullptr);
  FWEventDispatcher::Instance().RestoreModalTarget(targetBefore);
  FWEventDispatcher::Instance().GetFrontWindow();
  Dependable::Delete(shown);
}

bool FWShowInfoPopup(std::string_view text) { return popup.areEnabled && popup.Show(text); }

void FWHideInfoPopup() {
  if (popup.areEnabled) popup.Hide();
}

bool FWIsInfoPopupShown() { return popup.window != nullptr; }
FWWindow* FWGetInfoPopupWindow() { return popup.window; }

void FWSetInfoPopupsEnabled(bool areEnabled) {
  if (!areEnabled) popup.Hide();
  popup.areEnabled = areEnabled;
}
