#pragma once

#include "framework/application/views/view.h"
#include "framework/application/windows/drag_and_drop.h"

// Things can be dropped on a control as long as it can be seen. To be called whenever that, or the area in
// the window's content, may have changed.
inline void FWUpdateDropArea(FWDragReceiver& receiver, const FWView& view, const FWRect& area) {
  if (view.CanBeSeen()) {
    RegisterDragReceiver(&receiver, view.GetWindow(), area);
  } else {
    UnregisterDragReceiver(&receiver);
  }
}
