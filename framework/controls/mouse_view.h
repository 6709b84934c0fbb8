#pragma once

#include "framework/application/views/view.h"

// A view whose owner is told of clicks in it, and of the mouse while that is over it.
class FWMouseView : public FWView {
 public:
  enum MousePhase : int32_t { kEntered = 1, kMoved = 2, kLeft = 4 };

  bool DoMouseDown(FWEvent& event) override;
  bool MouseEnter() override { return TellMouse(kEntered); }
  bool MouseWithin() override { return TellMouse(kMoved); }
  bool MouseLeave() override { return TellMouse(kLeft); }

 protected:
  // Keys are as plug-ins know them: Shift 1, Command 4, Option 8, Control 0x12. Places are in the window. The
  // owner may delete the view meanwhile.
  virtual bool Click(int32_t keys, const FWPoint& mouse) = 0;  // whether the target is told
  virtual void FollowMouse(int32_t keys, const FWPoint& mouse, MousePhase phase) = 0;

 private:
  bool TellMouse(MousePhase phase);

  static constexpr FWPoint kNowhere{-32000, -32000};
  FWPoint lastMouse = kNowhere;
};
