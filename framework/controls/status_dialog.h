#pragma once

#include "framework/application/windows/window.h"
#include "framework/controls/progress_bars.h"

// Stacks progress bars, which belong to others.
class FWStatusDialog : public FWWindow {
 public:
  explicit FWStatusDialog(const char* title);

  void AddProcess(Process* process) { processes.AddLast(&process->node, process); }
  void RemoveProcess(Process* process) { processes.Remove(&process->node); }
  void Relayout(bool resizes);  // shows and draws them
  bool Draw(FWDrawContext& context) override;

 private:
  FWList<Process> processes;
};
