#include "framework/controls/mouse_view.h"

#include "framework/application/events/input.h"
#include "framework/application/events/mouse_track.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/objects/weak_reference.h"

bool FWMouseView::DoMouseDown(FWEvent& event) {
  lastMouse = kNowhere;
  ResetTrackMouse();
  const WeakReference self(this);
  if (Click(ConvertMacModifiers(event.modifiers), event.localPoint) && self) NotifyControlHit(this);
  return true;
}

bool FWMouseView::TellMouse(MousePhase phase) {
  FWPoint mouse;
  GetWindow()->GetMouse(&mouse);
  if (phase == kMoved && mouse == lastMouse) return true;
  if (phase != kLeft) lastMouse = mouse;
  FollowMouse(ConvertMacModifiers(FWGetModifiers()), mouse, phase);
  return true;
}
