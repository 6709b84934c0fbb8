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
Items FWOutlineView::GetDraggedItems() const {
  Items dragged;
  VisitOutline(firstRoot, kOutlineRows, [&dragged](FWViewableNode& item) {
    if (item.IsSelected() && item.CanDrag() && !IsAmong(dragged, &item)) dragged.push_back(&item);
  });
  return dragged;
}

std::vector<FWRect> FWOutlineView::GetDraggedOutlines(const Items& dragged) {
  std::vector<FWRect> outlines;
  for (const OutlineRow& row : GetRows()) {
    if (!row.item || !IsAmong(dragged, row.item)) continue;
    outlines.push_back(row.name);
    if (!GetLayout().IsCompact()) outlines.push_back(row.icon);
  }
  return outlines;
}

// Into an item that accepts it, or else behind the row above the nearest gap. Nowhere inside of itself.
FWOutlineView::DropPlace FWOutlineView::FindDropPlace(const FWPoint& mouse, const Items& dragged) {
  DropPlace place;
  const OutlinePart part = HitTest(mouse, &place.row);
  if (place.row < 0) return place;
  place.target = GetVisibleItem(place.row);
  place.isInto = place.target && (part == kOutlinePartIcon || part == kOutlinePartName) &&
                 place.target->CanAccept(dragged[0]);
  const OutlineLayout layout = GetLayout();
  if (!place.isInto && mouse.v < (layout.GetTop(place.row) + layout.GetSeparator(place.row)) / 2)
    place.target = GetVisibleItem(--place.row);
  if (IsAmong(dragged, place.target)) place.target = nullptr;
  return place;
}

void FWOutlineView::DrawDropPlace(FWDrawContext& context, const DropPlace& place) const {
  if (!place.target) return;
  const OutlineRow& row = rows[size_t(place.row)];
  if (place.isInto) return context.HiliteRect(row.name, kFWBlack, kFWWhite);
  const int32_t left = (GetLayout().IsCompact() ? row.name.left : row.icon.left) - 3,
                v = GetLayout().GetSeparator(place.row);
  context.SetForeColor(kFWBlack);
  context.MoveTo(left, v);
  context.LineTo(row.name.right + 20, v);
}

bool FWOutlineView::TrackRowDrag(const FWPoint& start) {
  if (HasFlags(kOutlineNoDragReorder)) return false;
  const Items dragged = GetDraggedItems();
  if (dragged.empty() || !WaitForDrag(start)) return false;

  const std::vector<FWRect> outlines = GetDraggedOutlines(dragged);
  DropPlace place;
  FollowMouse(start, [&](const FWPoint& mouse, const FWPoint& /*scrolled*/) {
    place = FindDropPlace(mouse, dragged);
    RedrawContents([&](FWDrawContext& context) {
      DrawDropPlace(context, place);
      context.SetPenMode(FWDrawContext::kInvert);
      for (FWRect outline : outlines) {
        outline.Offset(mouse.h - start.h, mouse.v - start.v);
        context.FrameRect(outline);
      }
    });
  });
  RedrawContents();
  if (!place.target) return false;

  const bool isOpen = place.target->FirstChild() && place.target->IsExpanded();
  MoveNodes(place.target, place.isInto || (isOpen && place.target->CanAccept(dragged[0])), dragged);
  FWMarkDocumentChanged(GetWindow());
  return true;
}

void FWOutlineView::MoveNodes(FWViewableNode* target, bool isInto, const Items& items) {
  FWViewableNode* newRoot = firstRoot;
  FWViewableNode* last = nullptr;
  for (FWViewableNode* const item : items) {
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
    SetFirstRoot(newRoot);
  } else {
    Refresh();
  }
}
