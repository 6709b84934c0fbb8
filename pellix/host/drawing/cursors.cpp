#include "framework/application/events/input.h"
#include "pellix/host/calls.h"

ZqCursor* Zq_MakeCursor(int32_t id) {
  if (id != int16_t(id)) return nullptr;  // no resource has such an id
  return Guarded<ZqCursor*>(nullptr, [=] { return HandleOf<ZqCursor>(FWLoadColorCursor(id)); });
}

void Zq_DestroyCursor(ZqCursor* cursor) { FWDestroyCursor(Behind(cursor)); }

void Zq_SetCursor(ZqCursor* cursor) {
  Guarded([=] { cursor ? FWSetCursorHandle(Behind(cursor)) : FWSetCursor(kFWArrowCursor); });
}
