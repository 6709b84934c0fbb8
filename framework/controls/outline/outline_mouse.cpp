#include "framework/controls/outline/outline_mouse.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/input.h"
#include "framework/application/events/press_tracker.h"
#include "framework/application/windows/window.h"
#include "framework/controls/outline/outline_items.h"
#include "framework/controls/outline/outline_row_drag.h"
#include "framework/controls/outline/outline_view.h"
#include "framework/foundation/objects/weak_reference.h"
#include "framework/foundation/text/text.h"

void OutlineMouse::Forget(const IsGone& isGone) {
  if (isGone(clickedItem)) clickedItem = nullptr;
  lastClicked = nullptr;
}

bool OutlineMouse::WaitForDrag(FWPoint start) const {
  outline.LocalToGlobal(&start);
  return outline.GetWindow()->TrackDragThreshold(start, nullptr, false, 0);
}

// Faster farther out.
static int32_t PullAt(int32_t place, int32_t first, int32_t last, int32_t fast, int32_t farBelow) {
  if (place < first) return place < first - 11 ? -fast : -2;
  if (place > last) return place > last + farBelow ? fast : 2;
  return 0;
}

FWPoint OutlineMouse::AutoScroll(const FWPoint& point) const {
  const FWRect area = outline.GetContentRect();
  const int32_t fast = outline.GetLayout().GetPitch(),
                farBelow = outline.HasFlags(kOutlineNoHScroller) ? 8 : 11;
  const FWPoint way = outline.ScrollBy(PullAt(point.h, area.left + 1, area.right, fast, 11),
                                       PullAt(point.v, area.top + 1, area.bottom, fast, farBelow));
  if (way != FWPoint()) FWDelay(1);
  return way;
}

void OutlineMouse::FollowMouse(FWPoint last, const Follow& follow) const {
  while (FWStillDown()) {
    const FWPoint mouse = outline.GetMouse(), scrolled = AutoScroll(mouse);
    if (mouse == last && scrolled == FWPoint()) continue;
    last = mouse;
    follow(mouse, scrolled);
  }
}

// ---- Clicks ----

OutlineMouse::Hit OutlineMouse::HitTest(const FWPoint& point) const {
  if (!outline.GetContentRect().Contains(point)) return {};
  const std::vector<OutlineRow>& rows = outline.GetRows();
  const OutlineLayout layout = outline.GetLayout();
  const OutlinePart beyond = point.h > layout.GetColumnLeft(4) ? kOutlinePartBeyond : kOutlinePartNone;
  const int32_t row = layout.GetRowAt(point.v);
  if (row >= int32_t(rows.size())) return {beyond};
  if (!outline.GetVisibleItem(row)) return {beyond, row};

  const OutlineRow& hit = rows[size_t(row)];
  if (point.h >= hit.name.left && point.h <= hit.name.right) return {kOutlinePartName, row};
  if (hit.icon.Contains(point)) return {kOutlinePartIcon, row};
  for (int32_t column = 0; column < 4; ++column) {
    if (point.h < layout.GetColumnLeft(column + 1)) return {OutlinePart(column), row};
  }
  const bool isOnTriangle = !outline.HasFlags(kOutlineNoTriangles) && hit.item->FirstChild() &&
                            layout.GetTriangle(row).Contains(point);
  return {isOnTriangle ? kOutlinePartTriangle : beyond, row};
}

void OutlineMouse::Click(const FWPoint& point, int32_t modifiers) {
  const auto [part, row] = HitTest(point);
  FWViewableNode* const item = outline.GetVisibleItem(row);
  switch (part) {
    case kOutlinePartColumn1:
    case kOutlinePartColumn2:
    case kOutlinePartColumn3:
      return TrackColumn(item, part, modifiers);
    case kOutlinePartTriangle:
      if (TrackTriangle(row)) ToggleExpand(row, modifiers);
      return;
    case kOutlinePartIcon:
      if (item->HasIconAction()) return item->IconAction();
      return ClickItem(item, point, modifiers);
    case kOutlinePartName:
      return ClickItem(item, point, modifiers);
    case kOutlinePartBeyond:
      if (modifiers & FWEvent::kShift || outline.ClearSelection()) TrackMarquee(point);
      return;
    default:
      return;
  }
}

void OutlineMouse::HandScroll(FWPoint last) {
  if (!outline.CanScroll()) return;
  FWSetColorCursor(kFWClosedHand);
  while (FWStillDown()) {
    const FWPoint mouse = outline.GetMouse();
    outline.ScrollBy(last.h - mouse.h, last.v - mouse.v);
    last = mouse;
  }
}

// ---- Selecting ----

static bool Select(FWViewableNode* item, bool withContents, bool state) {
  bool hasChanged = false;
  VisitOutline(item, withContents ? kOutlineSubtree : kOutlineItem, [&](FWViewableNode& each) {
    if (each.IsSelected() == state) return;
    each.SetSelected(state);
    hasChanged = true;
  });
  return hasChanged;
}

void OutlineMouse::ClickItem(FWViewableNode* item, const FWPoint& point, int32_t modifiers) {
  const bool isShift = modifiers & FWEvent::kShift, isOption = modifiers & FWEvent::kOption;
  const int64_t now = FWTickCount();
  const bool isDoubleClick = item == lastClicked && now - lastClick < FWGetDoubleClickTicks();
  clickedItem = item;
  const auto isGone = [this, item] { return clickedItem != item || outline.FindRow(item) < 0; };
  bool hasChanged = false;
  if (!item->IsSelected()) {
    if (!outline.Notify(kOutlineNoteWillSelect) || isGone()) return;
    if ((!isShift || outline.HasFlags(kOutlineSingleSelection)) && (!outline.ClearSelection() || isGone()))
      return;
    hasChanged = Select(item, isOption, true);
  } else if (isShift || isOption) {
    hasChanged = Select(item, isOption, false);
  } else if (isDoubleClick) {
    const WeakReference self(&outline);
    item->Open();
    if (!self || isGone() || !outline.Notify(kOutlineNoteOpened, item) || isGone()) return;
  }
  lastClicked = item;
  lastClick = now;
  outline.RedrawContents();

  const int32_t row = outline.FindVisibleRow(item);
  const bool isOnIcon = row >= 0 && outline.rows[size_t(row)].icon.Contains(point);
  if (!isShift && isOnIcon && (!outline.Notify(kOutlineNoteIconClick, item) || isGone())) return;
  if (item->IsSelected() && OutlineRowDrag(outline, *this).Track(point)) {
    outline.Notify(kOutlineNoteMoved);
  } else if (hasChanged) {
    outline.Notify(kOutlineNoteSelected, item);
  }
}

// To a place that may be scrolled out of the plane of windows.
static FWRect GetBand(int32_t h, int32_t v, const FWPoint& mouse) {
  constexpr int32_t kFar = INT16_MAX - 1;
  h = std::clamp(h, -kFar, kFar);
  v = std::clamp(v, -kFar, kFar);
  return FWRect(std::min<int32_t>(h, mouse.h), std::min<int32_t>(v, mouse.v),
                std::max<int32_t>(h, mouse.h) + 1, std::max<int32_t>(v, mouse.v) + 1);
}

// A row changes whenever the band reaches or leaves it.
void OutlineMouse::TrackMarquee(const FWPoint& start) {
  if (outline.HasFlags(kOutlineNoMarquee) || !WaitForDrag(start) || !outline.Notify(kOutlineNoteWillSelect))
    return;
  int32_t anchorH = start.h, anchorV = start.v;
  FWPoint last;
  FWRect band;
  bool hasChanged = false;
  FollowMouse(start, [&](FWPoint mouse, const FWPoint& scrolled) {
    mouse.Pin(outline.GetContentRect());
    anchorH -= scrolled.h;
    anchorV -= scrolled.v;
    last.Offset(-scrolled.h, -scrolled.v);
    const FWRect before = band.IsEmpty() ? band : GetBand(anchorH, anchorV, last);
    band = GetBand(anchorH, anchorV, mouse);
    last = mouse;
    for (const OutlineRow& row : outline.GetRows()) {
      const auto isIn = [&row](const FWRect& area) {
        return !area.IsEmpty() && (row.icon.Intersects(area) || row.name.Intersects(area));
      };
      if (!row.item || isIn(before) == isIn(band)) continue;
      row.item->SetSelected(!row.item->IsSelected());
      hasChanged = true;
    }
    outline.RedrawContents([&band](FWDrawContext& context) {
      context.SetPenMode(FWDrawContext::kInvert);
      context.FrameRect(band);
    });
  });
  outline.RedrawContents();
  if (hasChanged) outline.Notify(kOutlineNoteSelected);
}

// ---- Columns of flags ----

namespace {
struct FlagColumn {
  bool (FWViewableNode::*has)() const;
  bool (FWViewableNode::*get)() const;
  void (FWViewableNode::*set)(bool state);
  OutlineNote note;
};
}  // namespace

static const FlagColumn& GetFlagColumn(int32_t column) {
  static constexpr FlagColumn kColumns[] = {{&FWViewableNode::HasColumn1, &FWViewableNode::GetColumn1,
                                             &FWViewableNode::SetColumn1, kOutlineNoteColumn1},
                                            {&FWViewableNode::HasColumn2, &FWViewableNode::GetColumn2,
                                             &FWViewableNode::SetColumn2, kOutlineNoteColumn2},
                                            {&FWViewableNode::HasColumn3, &FWViewableNode::GetColumn3,
                                             &FWViewableNode::SetColumn3, kOutlineNoNote}};
  return kColumns[column - 1];
}

static bool GetState(const FWViewableNode& item, int32_t column) {
  const FlagColumn& flags = GetFlagColumn(column);
  return (item.*flags.has)() && (item.*flags.get)();
}

// Rows that the mouse is drawn over get the state of the first one.
void OutlineMouse::TrackColumn(FWViewableNode* item, int32_t column, int32_t modifiers) {
  const bool state = !GetState(*item, column);
  std::vector<const FWViewableNode*> passed{item};
  if (!ClickColumn(item, column, modifiers) || column == 3) return;
  while (FWStillDown()) {
    const auto [part, row] = HitTest(outline.GetMouse());
    if (part != column) continue;
    FWViewableNode* const reached = outline.GetVisibleItem(row);
    if (std::ranges::find(passed, reached) != passed.end()) continue;
    passed.push_back(reached);
    if (GetState(*reached, column) != state && !ClickColumn(reached, column, modifiers)) return;
  }
}

bool OutlineMouse::ClickColumn(FWViewableNode* item, int32_t column, int32_t modifiers) {
  const FlagColumn& flags = GetFlagColumn(column);
  const bool state = !GetState(*item, column), withContents = modifiers & FWEvent::kOption;
  const bool hasColumn = (item->*flags.has)();
  if (hasColumn && column == 3) {
    if (state) MoveMark(item);
  } else if (hasColumn) {
    VisitOutline(item, withContents ? kOutlineSubtree : kOutlineItem, [&](FWViewableNode& each) {
      if ((each.*flags.get)() != state) (each.*flags.set)(state);
    });
    outline.RedrawContents();
  }
  FWMarkDocumentChanged(outline.GetWindow());
  return !hasColumn || column == 3 || outline.Notify(flags.note, withContents ? nullptr : item);
}

// A single item has the mark of the third column.
void OutlineMouse::MoveMark(FWViewableNode* item) {
  VisitOutline(outline.GetFirstRoot(), kOutlineForest, [](FWViewableNode& each) {
    if (each.GetColumn3()) each.SetColumn3(false);
  });
  item->SetColumn3(true);
  outline.RedrawContents();
}

// ---- Triangles ----

void OutlineMouse::DrawTriangle(int32_t row, int32_t image) const {
  const FWRect area = outline.GetVisibleContent(), cell = outline.GetLayout().GetTriangle(row);
  FWDrawContext context(&outline);
  const FWClipSaver clip(context, &area);
  context.FillRectWithColor(cell, FWGetInterfaceColor(kFWFace));
  context.DrawImageAt(outline.images.Get(image), cell);
}

bool OutlineMouse::TrackTriangle(int32_t row) {
  const bool isExpanded = outline.GetVisibleItem(row)->IsExpanded();
  const auto normal = isExpanded ? OutlineImagesUser::kExpanded : OutlineImagesUser::kCollapsed;
  const auto pressed =
      isExpanded ? OutlineImagesUser::kExpandedPressed : OutlineImagesUser::kCollapsedPressed;
  const auto contains = [&](FWPoint point) {
    outline.GlobalToLocal(&point);
    return outline.GetLayout().GetTriangle(row).Contains(point);
  };
  FWPoint start;
  outline.GetWindow()->GetMouse(&start);
  return FWTrackPress(outline.GetWindow(), start, contains,
                      [&](bool isInside) { DrawTriangle(row, isInside ? pressed : normal); });
}

void OutlineMouse::ToggleExpand(int32_t row, int32_t modifiers) {
  using Images = OutlineImagesUser;
  FWViewableNode* const item = outline.GetVisibleItem(row);
  const bool expands = !item->IsExpanded();
  for (const Images::Index image :
       {Images::kHalfWay, expands ? Images::kExpandedPressed : Images::kCollapsedPressed,
        expands ? Images::kExpanded : Images::kCollapsed}) {
    DrawTriangle(row, image);
    FWDelay(3);
  }
  VisitOutline(item, modifiers & FWEvent::kOption ? kOutlineSubtree : kOutlineItem,
               [expands](FWViewableNode& each) { each.SetExpanded(expands); });
  outline.Refresh();
}
