#include "colorpicker/swatch_display.h"

#include <algorithm>

#include "framework/controls/control_access.h"
#include "framework/desktop/message.h"

constexpr int32_t kColumns = 14, kRows = 8;  // that can be seen
constexpr int32_t kCell = 10;                // with the line at its left and top

CSwatchDisplay::~CSwatchDisplay() {
  for (const FWCursorHandle cursor : {pickCursor, addCursor, deleteCursor}) FWDestroyCursor(cursor);
}

void CSwatchDisplay::Init(FWWindow* window, const FWRect& rect, CSwatch* newSwatch) {
  const int32_t left = rect.left + 1, top = rect.top + 1;
  const int32_t right = left + kColumns * kCell + 1, bottom = top + kRows * kCell + 1;
  SetWindow(window);
  SetBounds(FWRect(left, top, right, bottom));
  scroller = new Scroller;
  scroller->Init(window, FWRect(right - 1, top, right + 6, bottom));
  SetSwatch(newSwatch);
}

void CSwatchDisplay::SetSwatch(CSwatch* newSwatch) {
  swatch = newSwatch;
  firstRow = 0;
  Refresh();
}

// After a change of how many colours there are.
void CSwatchDisplay::Refresh() {
  const int32_t rows = int32_t(swatch->colors.size()) / kColumns + 1;
  firstRow = std::clamp(firstRow, 0, std::max(rows - kRows, 0));
  scroller->SetRange(kRows, rows);
  scroller->SetValue(firstRow);
  scroller->Invalidate();
  Invalidate();
}

bool CSwatchDisplay::ControlChanged(FWView* /*view*/, int32_t /*phase*/) {
  if (scroller->GetValue() == firstRow) return true;
  firstRow = scroller->GetValue();
  FWRedraw(*this);
  return true;
}

// ---- Drawing ----

void CSwatchDisplay::DrawRow(FWDrawContext& context, int32_t row) const {
  const auto& colors = swatch->colors;
  const size_t first = size_t(row) * kColumns, end = std::min(first + kColumns, colors.size());
  if (first >= end) return;
  const int32_t left = GetBounds().left, top = GetBounds().top + (row - firstRow) * kCell;
  FWRect cell(left + 1, top + 1, left + kCell, top + kCell);
  context.FillRectWithColor(FWRect(left, top, left + int32_t(end - first) * kCell + 1, top + kCell + 1),
                            kFWBlack);
  for (size_t i = first; i < end; ++i) {
    context.FillRectWithColor(cell, FWColor(255, colors[i].red, colors[i].green, colors[i].blue));
    cell.Offset(kCell, 0);
  }
}

void CSwatchDisplay::Draw(FWDrawContext& context) {
  const FWRect& bounds = GetBounds();
  context.DrawSunkenBevel(FWRect(bounds.left - 1, bounds.top - 1, bounds.right + 7, bounds.bottom + 1));
  context.FillRectWithColor(bounds, FWGetInterfaceColor(kFWFace));
  for (int32_t row = firstRow; row < firstRow + kRows; ++row) DrawRow(context, row);
  scroller->Draw(context);  // whose left line is that of the last column
}

// ---- Mouse ----

int32_t CSwatchDisplay::HitTest(FWPoint point) const {
  GlobalToLocal(&point);
  FWRect cells = GetBounds();
  cells.Expand(-1);
  if (!cells.Contains(point)) return kOutside;
  const int32_t column = (point.h - cells.left) / kCell, row = (point.v - cells.top) / kCell + firstRow;
  const int32_t index = column + row * kColumns;
  return index < int32_t(swatch->colors.size()) ? index : kEmptyCell;
}

bool CSwatchDisplay::MouseWithin() {
  FWPoint mouse;
  GetWindow()->GetMouse(&mouse);
  const int32_t index = HitTest(mouse);
  if (index == kOutside) return true;
  const bool deletes = FWIsKeyPressed(desktop::keys::kF1) && swatch->colors.size() > 1;
  FWSetCursorHandle(index == kEmptyCell ? addCursor : deletes ? deleteCursor : pickCursor);
  return true;
}

// A second click soon after the first one comes as a double click, which doesn't tell its button. The first
// one may have been beside the display.
bool CSwatchDisplay::DoMouseDown(FWEvent& event) {
  const bool isDoubleClick = event.message != 0;
  if (isDoubleClick && event.when < contextClickEnd) return DoContextClick(event);
  contextClickEnd = 0;
  const int32_t index = HitTest(event.localPoint);
  if (index == kEmptyCell) AddColor();
  if (index >= 0) PickColors(index, event.localPoint);
  return true;
}

bool CSwatchDisplay::DoContextClick(FWEvent& event) {
  contextClickEnd = event.when + FWGetDoubleClickTicks();
  if (swatch->colors.size() <= 1) return true;
  const int32_t index = HitTest(event.localPoint);
  if (index == kEmptyCell) AddColor();
  if (index >= 0) RemoveColor(index);
  return true;
}

void CSwatchDisplay::PickColors(int32_t index, const FWPoint& start) {
  const auto pick = [&](int32_t phase) { page.PickRGB(swatch->colors[size_t(index)], phase); };
  pick(0);
  FWPoint mouse = start;
  while (GetWindow()->TrackDragThreshold(mouse, &mouse, false, 0)) {
    const int32_t under = HitTest(mouse);
    if (under < 0 || under == index) continue;
    index = under;
    pick(1);
  }
  pick(2);
}

void CSwatchDisplay::AddColor() {
  if (swatch->colors.size() >= CSwatch::kMostColors) return;
  const FWColor color(page.GetColor());
  swatch->colors.push_back({color.red, color.green, color.blue});
  SwatchPicker::SwatchesChanged();
  Refresh();
}

void CSwatchDisplay::RemoveColor(int32_t index) {
  swatch->colors.erase(swatch->colors.begin() + index);
  SwatchPicker::SwatchesChanged();
  Refresh();
}
