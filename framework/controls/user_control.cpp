#include "framework/controls/user_control.h"

#include "framework/application/windows/window.h"

void FWUserControl::Draw(FWDrawContext& context) {
  if (const DrawFunction function = draw) function(this, &context);
}

bool FWUserControl::Click(int32_t keys, const FWPoint& mouse) {
  const ClickFunction function = click;
  if (!function) return true;
  FWDrawContext context(GetWindow());
  return function(this, &context, keys, mouse.h, mouse.v) != 0;
}

void FWUserControl::FollowMouse(int32_t keys, const FWPoint& mouse, MousePhase phase) {
  const MouseMovedFunction function = mouseMoved;
  if (!function) return;
  // The mouse leaves when another page has come in front too, which is not to be drawn over.
  FWDrawContext context = CanBeSeen() ? FWDrawContext(GetWindow()) : FWDrawContext();
  function(this, &context, keys, mouse.h, mouse.v, phase);
}

void FWUserControl::Read(GlobalSerialStream& stream) {
  stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
}

void FWUserControl::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
}
