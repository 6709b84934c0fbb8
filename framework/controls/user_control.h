#pragma once

#include <functional>

#include "framework/controls/mouse_view.h"

// A view whose owner draws it and follows the mouse in it, through functions.
class FWUserControl : public FWMouseView {
 public:
  static constexpr const char* kClassName = "FWUserControl";

  using DrawFunction = std::function<void(FWUserControl* control, FWDrawContext* context)>;
  using ClickFunction = std::function<int32_t(FWUserControl* control, FWDrawContext* context, int32_t keys,
                                              int32_t h, int32_t v)>;  // not 0: the target is told
  using MouseMovedFunction = std::function<void(FWUserControl* control, FWDrawContext* context, int32_t keys,
                                                int32_t h, int32_t v, int32_t phase)>;

  void Draw(FWDrawContext& context) override;
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetDrawFunction(DrawFunction function) { draw = std::move(function); }
  void SetClickFunction(ClickFunction function) { click = std::move(function); }
  void SetMouseMovedFunction(MouseMovedFunction function) { mouseMoved = std::move(function); }

 private:
  bool Click(int32_t keys, const FWPoint& mouse) override;
  void FollowMouse(int32_t keys, const FWPoint& mouse, MousePhase phase) override;

  // They may be set anew, or the control deleted, while they run.
  DrawFunction draw;
  ClickFunction click;
  MouseMovedFunction mouseMoved;
};
