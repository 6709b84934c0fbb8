#include "plugins/curvane/dialogs/expression_dialog.h"

#include "plugins/sdk/dialogs/control_access.h"

namespace plugins {

constexpr int32_t kLayout = 21006;
enum Item : int32_t { kText = 3, kFirstAtRight = 4, kClear = 6, kGrip = 7 };

static void MoveEdges(ZqControl* control, int32_t left, int32_t right) {
  ZqRect bounds = {};
  Zq_GetControlBounds(control, &bounds);
  bounds.left += left;
  bounds.right += right;
  Zq_SetControlBounds(control, &bounds);
}

CExprDialog::CExprDialog(const std::string& text, int32_t width) : CZqU_Window(kLayout, "Edit Expression") {
  PluginSetControlText(Find(kText), text);
  start = GetClientSize();
  const int32_t wider = PluginLimitSize({width, start.height}, start, Widest()).width - start.width;
  if (wider == 0) return;
  SetClientSize({start.width + wider, start.height});
  MoveEdges(Find(kGrip), wider, wider);
  Resized(wider, 0);
  PlaceOnMonitor(0.5, 0.5);
}

WindowSize CExprDialog::Widest() const {
  constexpr int32_t kMostWider = 2000;
  return {start.width + kMostWider, start.height};
}

std::string CExprDialog::Text() const { return PluginGetControlText(Find(kText)); }

void CExprDialog::ItemHit(int32_t itemId) {
  if (itemId == kClear) {
    PluginSetControlText(Find(kText), "");
    Zq_StopDialog(dialog, 1);
  } else if (itemId == kGrip) {
    TrackSizeGrip(kGrip, start, Widest(), false);
  } else {
    CZqU_Window::ItemHit(itemId);
  }
}

void CExprDialog::Resized(int32_t dx, int32_t) {
  MoveEdges(Find(kText), 0, dx);
  for (int32_t item = kFirstAtRight; item <= kClear; ++item) MoveEdges(Find(item), dx, dx);
}

}  // namespace plugins
