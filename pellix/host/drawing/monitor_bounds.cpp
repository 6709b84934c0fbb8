#include "framework/foundation/pictures/screens.h"
#include "pellix/host/calls.h"
#include "pellix/host/geometry.h"

void Zq_GetMonitorBounds(ZqRect* out) {
  Guarded([=] {
    const FWScreenInfo* const screen = FWFindMainScreen();
    SetOut(out, screen ? FWRectToZqRect(screen->bounds) : ZqRect());
  });
}
