#include "framework/controls/user_control.h"

#include "framework/application/events/input.h"
#include "framework/application/events/mouse_track.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/objects/weak_reference.h"
#include "zavuv/home_directory.h"

void FWUserControl::Draw(FWDrawContext& context) {
  if (const DrawFunction function = draw) function(this, &context);
}

bool FWUserControl::DoMouseDown(FWEvent& event) {
  lastMouse = kNowhere;
  bool isHit = true;
  const WeakReference self(this);
  if (const ClickFunction function = click) {
    FWDrawContext context(GetWindow());
    ResetTrackMouse();
    isHit = function(this, &context, ConvertMacModifiers(event.modifiers), event.localPoint.h,
                     event.localPoint.v) != 0;
  }
  if (isHit && self) NotifyControlHit(this);
  return true;
}

bool FWUserControl::TellMouse(MousePhase phase) {
  const MouseMovedFunction function = mouseMoved;
  if (!function) return true;
  FWPoint mouse;
  GetWindow()->GetMouse(&mouse);
  if (phase == kMoved && mouse == lastMouse) return true;
  if (phase != kLeft) lastMouse = mouse;
  // The mouse leaves when another page has come in front too, which is not to be drawn over.
  FWDrawContext context = CanBeSeen() ? FWDrawContext(GetWindow()) : FWDrawContext();
  function(this, &context, ConvertMacModifiers(FWGetModifiers()), mouse.h, mouse.v, phase);
  return true;
}

void FWUserControl::Read(GlobalSerialStream& stream) {
  stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
}

void FWUserControl::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
}
