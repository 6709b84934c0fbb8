#include "pellix/host/dialogs/control_calls.h"

#include "framework/controls/control_access.h"

void RedrawControl(FWView& view) {
  if (!view.CanBeSeen()) return;
  view.GetDrawImmediate() ? FWRedraw(view) : view.Invalidate();
}
