#pragma once

#include <string>

#include "framework/application/views/view_manager.h"
#include "framework/application/windows/window.h"

namespace sample {

// A window with one of each control, from its layout. It says at the bottom what was done to them.
class ControlGallery : public FWWindow {
 public:
  ControlGallery();
  bool ControlHit(FWView* view) override;
  bool ControlChanged(FWView* view, int32_t phase) override;
  bool CanClose() override;  // never: it hides

 private:
  template <class Control>
  Control& Get(int32_t id) {
    return dynamic_cast<Control&>(*ViewMngr().FindViewByID(id));
  }
  void ShowState(const std::string& text);
};

}  // namespace sample
