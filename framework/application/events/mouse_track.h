#pragma once

#include "framework/application/events/event.h"

// Follows the mouse from a press to its release. Controls say what happens in between.
class MouseTrack {
 public:
  enum Mode : int32_t { kHorizontal, kVertical, kFree };
  enum Step : int32_t { kMoved, kNotMoved, kReleased };

  MouseTrack() = default;
  virtual ~MouseTrack() = default;
  MouseTrack(const MouseTrack&) = delete;

  // With `wraps`, a mouse at one edge of the bounds goes on from the other.
  virtual void SetConstraint(bool newWraps, Mode newMode) {
    wraps = newWraps;
    mode = newMode;
  }
  virtual bool Begin(FWWindow* newWindow, const FWPoint& point);
  virtual void SetStillDelay(int32_t ticks) { stillDelay = ticks; }
  virtual bool Track();      // returns after the release; whether the mouse moved
  virtual Step TrackStep();  // for loops of the caller's, in place of Track()

  virtual void TrackBegin() {}
  virtual void TrackMove() {}
  virtual void TrackStill() {}  // the mouse rested for the delay
  virtual void TrackEnd() {}

 protected:
  virtual FWRect GetBounds() const;  // in the frame: all of the desktop
  bool Wraps() const { return wraps; }
  bool HasWindow() const;

  // In the content of the window.
  FWPoint anchor, mouse;
  FWPoint tracked;   // as of the last move
  FWPoint newPoint;  // the one it goes to
  FWWindow* window = nullptr;

 private:
  void Start();
  bool ReadMouse();  // whether it moved
  void WrapMouse();

  Mode mode = kFree;
  bool wraps = false;
  FWRect bounds;  // while it tracks
  bool hasBegun = false;
  int32_t stillDelay = 0;
  Step lastStep = kNotMoved;
};

// While the button is down, runs idle processes until the mouse has moved from where it was last time. False
// when the button is up.
bool TrackMouseStillDown(FWWindow* window, int32_t* h, int32_t* v);
void ResetTrackMouse();  // the next call answers at once
