#pragma once

#include "framework/application/windows/window.h"
#include "framework/controls/command_view.h"

namespace sample {

// Asks for a name and a place, and remembers what was said.
class TranscriptWindow : public FWWindow {
 public:
  TranscriptWindow();
  bool DoKeyDown(FWEvent& event) override;  // Return answers
  bool CanClose() override;                 // never: it hides

 private:
  void Ask();

  FWCmdView* transcript;
};

}  // namespace sample
