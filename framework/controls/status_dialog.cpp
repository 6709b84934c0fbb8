#include "framework/controls/status_dialog.h"

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/input.h"

static constexpr int32_t kBarWidth = 195, kBarHeight = 48, kBarDistance = 46;

FWStatusDialog::FWStatusDialog(const char* title) : FWWindow(kOrdinary) {
  SetKind(kModal);  // without parts in its title, but beside other windows
  FWRect rect(0, 0, 2 * GetFrameOffsetH() + kBarWidth, GetFrameOffsetV() + kBarHeight);
  rect.CenterIn(FWGetMainScreenBounds());
  SetTitle(FWShortText<31>(title));
  CreateInRect(nullptr, rect);
}

void FWStatusDialog::Relayout(bool resizes) {
  if (resizes) {
    SetSize(2 * GetFrameOffsetH() + kBarWidth, processes.GetCount() * kBarHeight + GetFrameOffsetV() + 5);
  }
  Show();
  int32_t top = 4;
  ListTraversal<Process> traversal(processes);
  while (Process* const process = traversal.Next()) {
    process->SetBounds(FWRect(4, top, 191, top + kBarHeight - 4));
    top += kBarDistance;
  }
  InvalRect(nullptr);
  Update();
}

bool FWStatusDialog::Draw(FWDrawContext& context) {
  const FWForeColorSaver color(context);
  FWRect content = GetContentRect();
  context.DrawSunkenBevel(content);
  content.Expand(-1);
  context.SetForeColor(kFWBlack);
  context.FrameRect(content);
  ListTraversal<Process> traversal(processes);
  while (Process* const process = traversal.Next()) process->Draw(context);
  return true;
}
