#include <algorithm>

#include "framework/controls/control_access.h"
#include "framework/controls/inner_scroller.h"
#include "framework/controls/outline/outline_view.h"

// ---- The scrollers ----

static std::unique_ptr<Scroller> MakeScroller(const FWOutlineView& outline) {
  auto scroller = std::make_unique<FWInnerScroller>(outline);
  scroller->Init(outline.GetWindow(), outline.GetBounds());
  scroller->SetRange(0, 0);
  return scroller;
}

void FWOutlineView::AddScroller() {
  if (vScroller || !GetWindow()) return;
  vScroller = MakeScroller(*this);
  Refresh();
}

void FWOutlineView::AddHScroller() {
  if (hScroller || !GetWindow()) return;
  hScroller = MakeScroller(*this);
  Refresh();
}

void FWOutlineView::RemoveScroller() {
  Dependable::Delete(vScroller.release());
  Refresh();
}

void FWOutlineView::RemoveHScroller() {
  Dependable::Delete(hScroller.release());
  Refresh();
}

Scroller* FWOutlineView::FindScroller(const FWPoint& point) const {
  if (ShowsHScroller() && hScroller->GetBounds().Contains(point)) return hScroller.get();
  return ShowsVScroller() && vScroller->GetBounds().Contains(point) ? vScroller.get() : nullptr;
}

bool FWOutlineView::CanScroll() const {
  const auto canMove = [](const auto& scroller) { return scroller && scroller->GetMax() > 0; };
  return canMove(hScroller) || canMove(vScroller);
}

void FWOutlineView::SetBounds(const FWRect& rect) {
  FWView::SetBounds(rect);
  ResetHRange();
  Refresh();
}

void FWOutlineView::SetRange(Scroller& scroller, int32_t visible, int64_t total) const {
  const int32_t before = scroller.GetMax();
  scroller.SetRange(std::max(visible, 0), int32_t(std::min<int64_t>(total, INT32_MAX)));
  if (scroller.GetMax() != before) InvalidateArea(scroller.GetBounds());
}

void FWOutlineView::UpdateVRange() {
  if (vScroller)
    SetRange(*vScroller, GetContentRect().Height(), int64_t(GetLayout().GetPitch()) * CountRows() + 8);
}

void FWOutlineView::UpdateHRange() {
  const FWRect area = GetContentRect();
  if (hScroller) SetRange(*hScroller, area.Width(), widestRight - area.left + 5);
}

// It grows again with the names that come into sight.
void FWOutlineView::ResetHRange() {
  widestRight = 0;
  if (!hScroller) return;
  hScroller->SetValue(0);
  hScroller->SetRange(0, 0);
}

// ---- Scrolling ----

void FWOutlineView::ShowScrolled() {
  if (!areRowsFound) return Refresh();
  const int32_t way = GetLayout().GetFirstRow() - firstVisibleRow, count = int32_t(rows.size());
  firstVisibleRow += way;
  if (std::abs(way) >= count || !GetVisibleItem(0)) {
    FindRows();
  } else if (way > 0) {
    std::rotate(rows.begin(), rows.begin() + way, rows.end());
    for (int32_t row = count - way; row < count; ++row)
      rows[size_t(row)] = NextOutlineRow(rows[size_t(row - 1)]);
  } else if (way < 0) {
    std::rotate(rows.begin(), rows.end() + way, rows.end());
    for (int32_t row = -way; row-- > 0;)
      rows[size_t(row)] = PreviousOutlineRow(rows[size_t(row + 1)], firstRoot);
  }
  RedrawContents();
}

static int32_t MoveScroller(Scroller* scroller, int32_t distance, bool isShown) {
  if (!scroller || distance == 0) return 0;
  const int32_t before = scroller->GetValue();
  scroller->SetValue(int32_t(std::clamp<int64_t>(int64_t(before) + distance, 0, scroller->GetMax())));
  if (isShown && scroller->GetValue() != before) FWRedraw(*scroller);
  return scroller->GetValue() - before;
}

FWPoint FWOutlineView::ScrollBy(int32_t dh, int32_t dv) {
  const int32_t wayH = MoveScroller(hScroller.get(), dh, ShowsHScroller()),
                wayV = MoveScroller(vScroller.get(), dv, ShowsVScroller());
  if (wayH != 0 || wayV != 0) ShowScrolled();
  FWPoint way;
  way.Set(wayH, wayV);
  return way;
}

int32_t FWOutlineView::ScrollToItem(FWViewableNode* item, bool selects) {
  if (!item || !vScroller) return -1;
  const int32_t row = FindRow(item);
  if (row < 0) return -1;
  UpdateVRange();
  const OutlineLayout layout = GetLayout();
  const int64_t first = std::max(row - layout.CountVisibleRows() / 2, 0);
  const int32_t value = int32_t(std::min<int64_t>(first * layout.GetPitch(), vScroller->GetMax()));
  if (value != layout.scrolledV || layout.scrolledH != 0) {
    EndRename(false);
    ScrollBy(-layout.scrolledH, value - layout.scrolledV);
  }
  if (selects && !item->IsSelected()) {
    item->SetSelected(true);
    Invalidate();
  }
  return row;
}
