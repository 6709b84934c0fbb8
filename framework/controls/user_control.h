#pragma once

#include <functional>

#include "framework/application/views/view.h"

// A view whose owner draws it and follows the mouse in it, through functions.
class FWUserControl : public FWView {
 public:
  static constexpr const char* kClassName = "FWUserControl";
  enum MousePhase : int32_t { kEntered = 1, kMoved = 2, kLeft = 4 };

  // Keys are as plug-ins know them: Shift 1, Command 4, Option 8, Control 0x12. Places are in the window.
  using DrawFunction = std::function<void(FWUserControl* control, FWDrawContext* context)>;
  using ClickFunction = std::function<int32_t(FWUserControl* control, FWDrawContext* context, int32_t keys,
                                              int32_t h, int32_t v)>;  // not 0: the target is told
  using MouseMovedFunction = std::function<void(FWUserControl* control, FWDrawContext* context, int32_t keys,
                                                int32_t h, int32_t v, int32_t phase)>;

  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  bool MouseEnter() override { return TellMouse(kEntered); }
  bool MouseWithin() override { return TellMouse(kMoved); }
  bool MouseLeave() override { return TellMouse(kLeft); }
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetDrawFunction(DrawFunction function) { draw = std::move(function); }
  void SetClickFunction(ClickFunction function) { click = std::move(function); }
  void SetMouseMovedFunction(MouseMovedFunction function) { mouseMoved = std::move(function); }

 private:
  bool TellMouse(MousePhase phase);

  // They may be set anew, or the control deleted, while they run.
  DrawFunction draw;
  ClickFunction click;
  MouseMovedFunction mouseMoved;
  static constexpr FWPoint kNowhere{-32000, -32000};
  FWPoint lastMouse = kNowhere;
};
