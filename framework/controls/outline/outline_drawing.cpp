#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/outline/outline_painter.h"
#include "framework/controls/outline/outline_view.h"

void FWOutlineView::Draw(FWDrawContext& context) {
  const FWDrawingSaver settings(context);
  GetRows();
  FWRect frame = GetBounds();
  context.SetForeColor(kFWBlack);
  if (isSunken) {
    context.DrawSunkenBevel(frame, true);
  } else {
    frame.Expand(-1);
    context.FrameRect(frame);
  }
  if (ShowsHScroller()) hScroller->Draw(context);
  if (ShowsVScroller()) vScroller->Draw(context);
  DrawContents(context, GetContentRect());
}

// Less than all in a page that is too small for the view.
FWRect FWOutlineView::GetVisibleContent() const {
  FWRect area = GetVisibleRect();
  GlobalToLocalRect(&area);
  area.Intersect(GetContentRect(), &area);
  return area;
}

// Draws everything in an area again, so that it doesn't matter what was there.
void FWOutlineView::DrawContents(FWDrawContext& context, const FWRect& wanted) {
  FWRect area;
  if (!GetVisibleContent().Intersect(wanted, &area)) return;
  const FWDrawingSaver settings(context);
  const FWClipSaver clip(context, &area);
  context.ResetPenMode();
  context.FillRectWithColor(area, FWGetInterfaceColor(kFWFace));

  const OutlinePainter painter(context, *this);
  for (int32_t index = 0; index < int32_t(rows.size()); ++index) {
    if (!GetLayout().GetBand(index).Intersects(area)) continue;
    painter.DrawSeparator(index, area);
    const OutlineRow& row = rows[size_t(index)];
    const bool isEdited = editor && row.item == &editor->GetItem();
    if (row.item) painter.DrawRow(index, row, !isEdited);
  }
  painter.DrawColumnLines(area);
  if (editor) editor->Draw(context);
}

void FWOutlineView::RedrawContents(const DrawOver& drawOver) {
  if (!CanBeSeen()) return;
  GetRows();
  FWDrawContext context(this);
  DrawContents(context, GetContentRect());
  if (!drawOver) return;
  const FWRect area = GetVisibleContent();
  const FWClipSaver clip(context, &area);
  drawOver(context);
}

void FWOutlineView::RedrawNode(const FWViewableNode* item) {
  const int32_t row = FindVisibleRow(item);
  if (row < 0 || !CanBeSeen()) return;
  FWDrawContext context(this);
  DrawContents(context, GetLayout().GetBand(row));
}

void FWOutlineView::InvalidateNodeRow(const FWViewableNode* item) {
  const int32_t row = FindVisibleRow(item);
  if (row >= 0) InvalidateArea(GetLayout().GetBand(row));
}

void FWOutlineView::InvalidateColumn(int32_t column) {
  const OutlineLayout layout = GetLayout();
  const FWRect area = layout.GetContents();
  InvalidateArea(
      FWRect(layout.GetColumnLeft(column), area.top, layout.GetColumnLeft(column + 1), area.bottom));
}
