#pragma once

#include "framework/application/events/mouse_track.h"
#include "framework/application/views/view.h"

// Follows a press until the button is up. `show` is called at once, and whenever `contains` changes its
// answer about the mouse. Answers whether it was released inside.
template <class Contains, class Show>
bool FWTrackPress(FWWindow* window, const FWPoint& start, Contains contains, Show show) {
  class Tracker : public MouseTrack {
   public:
    Tracker(Contains& contains, Show& show) : contains(contains), show(show) {}
    void TrackMove() override {
      if (contains(newPoint) == isInside) return;
      isInside = !isInside;
      show(isInside);
    }
    bool isInside = true;

   private:
    Contains& contains;
    Show& show;
  } tracker(contains, show);

  show(true);
  tracker.Begin(window, start);
  tracker.Track();
  return tracker.isInside;
}

template <class Show>
bool FWTrackPress(FWView& view, const FWEvent& event, Show show) {
  const auto contains = [&view](FWPoint point) {
    view.GlobalToLocal(&point);
    return view.Contains(point);
  };
  return FWTrackPress(view.GetWindow(), event.localPoint, contains, show);
}
