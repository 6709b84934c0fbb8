#pragma once

#include "framework/application/events/mouse_track.h"

// Follows the mouse as its base does, but a drag that wraps has no pointer, and can have bounds of its own.
// So a value can be dragged without end. Afterwards the pointer is where it began.
class TrackingObject : public MouseTrack {
 public:
  void Start(FWWindow* newWindow, const FWPoint& point) { Begin(newWindow, point); }
  void SetBounds(const FWRect& rect) {
    ownBounds = rect;
  }                       // in the frame; an empty one is all of the desktop
  bool Track() override;  // false without a window

 protected:
  FWRect GetBounds() const override;

 private:
  FWRect ownBounds;
};
