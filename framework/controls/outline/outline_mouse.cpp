#include <algorithm>

#include "framework/application/events/input.h"
#include "framework/application/events/press_tracker.h"
#include "framework/application/windows/window.h"
#include "framework/controls/outline/outline_items.h"
#include "framework/controls/outline/outline_view.h"
#include "framework/desktop/message.h"
#include "framework/foundation/objects/weak_reference.h"
#include "framework/foundation/text/text.h"

bool FWOutlineView::Notify(OutlineNote newNote, FWViewableNode* item) {
  const WeakReference self(this);
  note = newNote;
  noteItem = item;
  NotifyControlHit(this);
  if (!self) return false;
  note = kOutlineNoNote;
  noteItem = nullptr;
  return true;
}

FWPoint FWOutlineView::GetMouse() const {
  FWPoint mouse;
  GetWindow()->GetMouse(&mouse);
  GlobalToLocal(&mouse);
  return mouse;
}

bool FWOutlineView::WaitForDrag(FWPoint start) const {
  LocalToGlobal(&start);
  return GetWindow()->TrackDragThreshold(start, nullptr, false, 0);
}

void FWOutlineView::FollowMouse(FWPoint last, const Follow& follow) {
  while (FWStillDown()) {
    const FWPoint mouse = GetMouse(), scrolled = AutoScroll(mouse);
    if (mouse == last && scrolled == FWPoint()) continue;
    last = mouse;
    follow(mouse, scrolled);
  }
}

// ---- Clicks ----

OutlinePart FWOutlineView::HitTest(const FWPoint& point, int32_t* row) {
  *row = -1;
  if (!GetContentRect().Contains(point)) return kOutlinePartNone;
  GetRows();
  const OutlineLayout layout = GetLayout();
  const OutlinePart beyond = point.h > layout.GetColumnLeft(4) ? kOutlinePartBeyond : kOutlinePartNone;
  const int32_t found = layout.GetRowAt(point.v);
  if (found >= int32_t(rows.size())) return beyond;
  *row = found;
  if (!GetVisibleItem(found)) return beyond;

  const OutlineRow& hit = rows[size_t(found)];
  if (point.h >= hit.name.left && point.h <= hit.name.right) return kOutlinePartName;
  if (hit.icon.Contains(point)) return kOutlinePartIcon;
  for (int32_t column = 0; column < 4; ++column) {
    if (point.h < layout.GetColumnLeft(column + 1)) return OutlinePart(column);
  }
  const bool isOnTriangle =
      !HasFlags(kOutlineNoTriangles) && hit.item->FirstChild() && layout.GetTriangle(found).Contains(point);
  return isOnTriangle ? kOutlinePartTriangle : beyond;
}

bool FWOutlineView::DoMouseDown(FWEvent& event) {
  FWPoint point = event.localPoint;
  GlobalToLocal(&point);
  if (!GetBounds().Contains(point)) return false;
  if (!HasFlags(kOutlineNoHelpKey) && FWIsKeyPressed(desktop::keys::kF1)) {
    Notify(kOutlineNoNote);
    return true;
  }
  if (editor) {
    if (editor->GetBounds().Contains(point)) return editor->DoMouseDown(event);
    EndRename(true);
  }
  if (Scroller* const scroller = FindScroller(point)) {
    scroller->TrackThumb(event.localPoint, [this](Scroller&, int32_t) { ShowScrolled(); });
  } else if (FWIsKeyPressed(desktop::keys::kSpace)) {
    HandScroll(point);
  } else {
    ClickPart(point, event.GetModifiers());
  }
  return true;
}

void FWOutlineView::ClickPart(const FWPoint& point, int32_t modifiers) {
  int32_t row;
  const OutlinePart part = HitTest(point, &row);
  FWViewableNode* const item = GetVisibleItem(row);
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
      if (modifiers & FWEvent::kShift || ClearSelection()) TrackMarquee(point);
      return;
    default:
      return;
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

bool FWOutlineView::ClearSelection() {
  VisitOutline(firstRoot, kOutlineForest, [](FWViewableNode& item) {
    if (item.IsSelected()) item.SetSelected(false);
  });
  RedrawContents();
  return Notify(kOutlineNoteSelected);
}

// Whoever is told may remove the item, or close the window.
void FWOutlineView::ClickItem(FWViewableNode* item, const FWPoint& point, int32_t modifiers) {
  const bool isShift = modifiers & FWEvent::kShift, isOption = modifiers & FWEvent::kOption;
  const int64_t now = FWTickCount();
  const bool isDoubleClick = item == lastClicked && now - lastClick < FWGetDoubleClickTicks();
  clickedItem = item;
  const auto isGone = [this, item] { return clickedItem != item || FindRow(item) < 0; };
  bool hasChanged = false;
  if (!item->IsSelected()) {
    if (!Notify(kOutlineNoteWillSelect) || isGone()) return;
    if ((!isShift || HasFlags(kOutlineSingleSelection)) && (!ClearSelection() || isGone())) return;
    hasChanged = Select(item, isOption, true);
  } else if (isShift || isOption) {
    hasChanged = Select(item, isOption, false);
  } else if (isDoubleClick) {
    const WeakReference self(this);
    item->Open();
    if (!self || isGone() || !Notify(kOutlineNoteOpened, item) || isGone()) return;
  }
  lastClicked = item;
  lastClick = now;
  RedrawContents();

  const int32_t row = FindVisibleRow(item);
  const bool isOnIcon = row >= 0 && rows[size_t(row)].icon.Contains(point);
  if (!isShift && isOnIcon && (!Notify(kOutlineNoteIconClick, item) || isGone())) return;
  if (item->IsSelected() && TrackRowDrag(point)) {
    Notify(kOutlineNoteMoved);
  } else if (hasChanged) {
    Notify(kOutlineNoteSelected, item);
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
void FWOutlineView::TrackMarquee(const FWPoint& start) {
  if (HasFlags(kOutlineNoMarquee) || !WaitForDrag(start) || !Notify(kOutlineNoteWillSelect)) return;
  int32_t anchorH = start.h, anchorV = start.v;
  FWPoint last;
  FWRect band;
  bool hasChanged = false;
  FollowMouse(start, [&](FWPoint mouse, const FWPoint& scrolled) {
    mouse.Pin(GetContentRect());
    anchorH -= scrolled.h;
    anchorV -= scrolled.v;
    last.Offset(-scrolled.h, -scrolled.v);
    const FWRect before = band.IsEmpty() ? band : GetBand(anchorH, anchorV, last);
    band = GetBand(anchorH, anchorV, mouse);
    last = mouse;
    for (const OutlineRow& row : GetRows()) {
      const auto isIn = [&row](const FWRect& area) {
        return !area.IsEmpty() && (row.icon.Intersects(area) || row.name.Intersects(area));
      };
      if (!row.item || isIn(before) == isIn(band)) continue;
      row.item->SetSelected(!row.item->IsSelected());
      hasChanged = true;
    }
    RedrawContents([&band](FWDrawContext& context) {
      context.SetPenMode(FWDrawContext::kInvert);
      context.FrameRect(band);
    });
  });
  RedrawContents();
  if (hasChanged) Notify(kOutlineNoteSelected);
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
void FWOutlineView::TrackColumn(FWViewableNode* item, int32_t column, int32_t modifiers) {
  const bool state = !GetState(*item, column);
  std::vector<const FWViewableNode*> passed{item};
  if (!ClickColumn(item, column, modifiers) || column == 3) return;
  while (FWStillDown()) {
    int32_t row;
    if (HitTest(GetMouse(), &row) != column) continue;
    FWViewableNode* const reached = GetVisibleItem(row);
    if (std::ranges::find(passed, reached) != passed.end()) continue;
    passed.push_back(reached);
    if (GetState(*reached, column) != state && !ClickColumn(reached, column, modifiers)) return;
  }
}

bool FWOutlineView::ClickColumn(FWViewableNode* item, int32_t column, int32_t modifiers) {
  const FlagColumn& flags = GetFlagColumn(column);
  const bool state = !GetState(*item, column), withContents = modifiers & FWEvent::kOption;
  const bool hasColumn = (item->*flags.has)();
  if (hasColumn && column == 3) {
    if (state) MoveMark(item);
  } else if (hasColumn) {
    VisitOutline(item, withContents ? kOutlineSubtree : kOutlineItem, [&](FWViewableNode& each) {
      if ((each.*flags.get)() != state) (each.*flags.set)(state);
    });
    RedrawContents();
  }
  FWMarkDocumentChanged(GetWindow());
  return !hasColumn || column == 3 || Notify(flags.note, withContents ? nullptr : item);
}

// A single item has the mark of the third column.
void FWOutlineView::MoveMark(FWViewableNode* item) {
  VisitOutline(firstRoot, kOutlineForest, [](FWViewableNode& each) {
    if (each.GetColumn3()) each.SetColumn3(false);
  });
  item->SetColumn3(true);
  RedrawContents();
}

// ---- Triangles ----

bool FWOutlineView::TrackTriangle(int32_t row) {
  const bool isExpanded = GetVisibleItem(row)->IsExpanded();
  const auto normal = isExpanded ? OutlineImagesUser::kExpanded : OutlineImagesUser::kCollapsed;
  const auto pressed =
      isExpanded ? OutlineImagesUser::kExpandedPressed : OutlineImagesUser::kCollapsedPressed;
  const auto contains = [&](FWPoint point) {
    GlobalToLocal(&point);
    return GetLayout().GetTriangle(row).Contains(point);
  };
  FWPoint start;
  GetWindow()->GetMouse(&start);
  return FWTrackPress(GetWindow(), start, contains,
                      [&](bool isInside) { DrawTriangle(row, isInside ? pressed : normal); });
}

void FWOutlineView::ToggleExpand(int32_t row, int32_t modifiers) {
  using Images = OutlineImagesUser;
  FWViewableNode* const item = GetVisibleItem(row);
  const bool expands = !item->IsExpanded();
  for (const Images::Index image :
       {Images::kHalfWay, expands ? Images::kExpandedPressed : Images::kCollapsedPressed,
        expands ? Images::kExpanded : Images::kCollapsed}) {
    DrawTriangle(row, image);
    FWDelay(3);
  }
  VisitOutline(item, modifiers & FWEvent::kOption ? kOutlineSubtree : kOutlineItem,
               [expands](FWViewableNode& each) { each.SetExpanded(expands); });
  Refresh();
}
