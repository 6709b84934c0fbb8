#include "framework/controls/outline/outline_row_drag.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/outline/outline_items.h"
#include "framework/controls/outline/outline_view.h"

using Items = std::vector<FWViewableNode*>;

static bool IsAmong(const Items& items, const FWViewableNode* node) {
  while (node && std::ranges::find(items, node) == items.end()) node = node->Parent();
  return node;
}

// In the order of the rows. What lies in a dragged item comes along with it.
static Items GetDraggedItems(const FWOutlineView& outline) {
  Items dragged;
  if (outline.HasFlags(kOutlineNoDragReorder)) return dragged;
  VisitOutline(outline.GetFirstRoot(), kOutlineRows, [&dragged](FWViewableNode& item) {
    if (item.IsSelected() && item.CanDrag() && !IsAmong(dragged, &item)) dragged.push_back(&item);
  });
  return dragged;
}

OutlineRowDrag::OutlineRowDrag(FWOutlineView& outline, const OutlineMouse& mouse)
    : outline(outline), mouse(mouse), dragged(GetDraggedItems(outline)) {}

std::vector<FWRect> OutlineRowDrag::GetOutlines() const {
  std::vector<FWRect> outlines;
  for (const OutlineRow& row : outline.GetRows()) {
    if (!row.item || !IsAmong(dragged, row.item)) continue;
    outlines.push_back(row.name);
    if (!outline.GetLayout().IsCompact()) outlines.push_back(row.icon);
  }
  return outlines;
}

// Into an item that accepts it, or else behind the row above the nearest gap. Nowhere inside of itself.
OutlineRowDrag::Place OutlineRowDrag::FindPlace(const FWPoint& point) const {
  const auto [part, row] = mouse.HitTest(point);
  if (row < 0) return {};
  Place place{.target = outline.GetVisibleItem(row), .row = row};
  place.isInto = place.target && (part == kOutlinePartIcon || part == kOutlinePartName) &&
                 place.target->CanAccept(dragged[0]);
  const OutlineLayout layout = outline.GetLayout();
  if (!place.isInto && point.v < (layout.GetTop(row) + layout.GetSeparator(row)) / 2)
    place.target = outline.GetVisibleItem(--place.row);
  if (IsAmong(dragged, place.target)) place.target = nullptr;
  return place;
}

void OutlineRowDrag::DrawPlace(FWDrawContext& context, const Place& place) const {
  if (!place.target) return;
  const OutlineRow& row = outline.rows[size_t(place.row)];
  if (place.isInto) return context.HiliteRect(row.name, kFWBlack, kFWWhite);
  const OutlineLayout layout = outline.GetLayout();
  const int32_t left = (layout.IsCompact() ? row.name.left : row.icon.left) - 3,
                v = layout.GetSeparator(place.row);
  context.SetForeColor(kFWBlack);
  context.MoveTo(left, v);
  context.LineTo(row.name.right + 20, v);
}

bool OutlineRowDrag::Track(const FWPoint& start) {
  if (dragged.empty() || !mouse.WaitForDrag(start)) return false;

  const std::vector<FWRect> outlines = GetOutlines();
  Place place;
  mouse.FollowMouse(start, [&](const FWPoint& point, const FWPoint& /*scrolled*/) {
    place = FindPlace(point);
    outline.RedrawContents([&](FWDrawContext& context) {
      DrawPlace(context, place);
      context.SetPenMode(FWDrawContext::kInvert);
      for (FWRect rect : outlines) {
        rect.Offset(point.h - start.h, point.v - start.v);
        context.FrameRect(rect);
      }
    });
  });
  outline.RedrawContents();
  if (!place.target) return false;

  const bool isOpen = place.target->FirstChild() && place.target->IsExpanded();
  MoveItems(place.target, place.isInto || (isOpen && place.target->CanAccept(dragged[0])));
  FWMarkDocumentChanged(outline.GetWindow());
  return true;
}

void OutlineRowDrag::MoveItems(FWViewableNode* target, bool isInto) const {
  FWViewableNode* const firstRoot = outline.GetFirstRoot();
  FWViewableNode* newRoot = firstRoot;
  FWViewableNode* last = nullptr;
  for (FWViewableNode* const item : dragged) {
    if (item == newRoot) newRoot = item->NextPeer();
    item->Unlink();
    if (last || !isInto) {
      item->InsertAfter(last ? last : target);
    } else {
      item->InsertAsFirstChildOf(target);
    }
    last = item;
  }
  target->SetSelected(false);
  if (newRoot != firstRoot) {
    outline.SetFirstRoot(newRoot);
  } else {
    outline.Refresh();
  }
}
