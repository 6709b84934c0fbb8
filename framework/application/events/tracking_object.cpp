#include "framework/application/events/tracking_object.h"

#include "framework/application/events/input.h"
#include "framework/application/windows/window.h"

namespace {

// The pointer is back at a point of the frame when this ends, however that comes.
class HiddenPointer {
 public:
  explicit HiddenPointer(const FWPoint& back) : back(back) { FWHideCursor(); }
  ~HiddenPointer() {
    FWSetMouse(back);
    FWShowCursor();
  }
  HiddenPointer(const HiddenPointer&) = delete;

 private:
  const FWPoint back;
};

}  // namespace

FWRect TrackingObject::GetBounds() const { return ownBounds.IsEmpty() ? MouseTrack::GetBounds() : ownBounds; }

bool TrackingObject::Track() {
  if (!HasWindow()) return false;
  if (!Wraps()) {
    MouseTrack::Track();
    return true;
  }
  FWPoint start = anchor;
  window->LocalToGlobal(&start);
  const HiddenPointer hidden(start);
  MouseTrack::Track();
  return true;
}
