#include "framework/application/events/input.h"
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

bool FWOutlineView::ClearSelection() {
  VisitOutline(firstRoot, kOutlineForest, [](FWViewableNode& item) {
    if (item.IsSelected()) item.SetSelected(false);
  });
  RedrawContents();
  return Notify(kOutlineNoteSelected);
}

// ---- Mouse ----

FWPoint FWOutlineView::GetMouse() const {
  FWPoint place;
  GetWindow()->GetMouse(&place);
  GlobalToLocal(&place);
  return place;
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
    mouse.HandScroll(point);
  } else {
    mouse.Click(point, event.GetModifiers());
  }
  return true;
}

bool FWOutlineView::MouseWithin() {
  const bool isHand = FWIsKeyPressed(desktop::keys::kSpace),
             isHelp = !HasFlags(kOutlineNoHelpKey) && FWIsKeyPressed(desktop::keys::kF1);
  if (isHand && CanScroll() && GetContentRect().Contains(GetMouse())) {
    FWSetColorCursor(FWButtonDown() ? kFWClosedHand : kFWOpenHand);
  } else if (!isHand && isHelp) {
    FWSetColorCursor(kFWHelpCursor);
  } else {
    FWSetCursor(kFWArrowCursor);
  }
  return true;
}

// ---- Keys ----

bool FWOutlineView::DoKeyDown(FWEvent& event) {
  using namespace key_characters;
  if (!firstRoot) return false;
  const int32_t key = event.GetCharacter();
  if (key == kReturn) {
    if (editor) {
      EndRename(true);
    } else {
      BeginRename();
    }
    return true;
  }
  if (editor && key == kEscape) {
    EndRename(false);
    return true;
  }
  if (editor && key != kPageUp && key != kPageDown) return editor->DoKeyDown(event);
  HandleNavigationKey(event);
  return false;
}

bool FWOutlineView::DoAutoKey(FWEvent& event) {
  const int32_t key = event.GetCharacter();
  if (!editor) {
    HandleNavigationKey(event);
  } else if (FWIsNavigationKey(key) || key == key_characters::kBackspace || key == key_characters::kDelete) {
    editor->DoAutoKey(event);
  }
  return true;
}

void FWOutlineView::HandleNavigationKey(const FWEvent& event) {
  using namespace key_characters;
  if (event.IsCommand()) return;
  const int32_t key = event.GetCharacter();
  const int32_t page = GetLayout().GetPage();
  if (key == kPageUp) ScrollBy(0, -page);
  if (key == kPageDown) ScrollBy(0, page);
  if (key == kLeft || key == kUp) MoveActivation(false);
  if (key == kRight || key == kDown) MoveActivation(true);
}

// From the selected row that is nearest to the end of the way. The items decide what activation means.
void FWOutlineView::MoveActivation(bool isForwards) {
  GetRows();
  int32_t row = -1;
  for (int32_t each = 0; each < int32_t(rows.size()); ++each) {
    if (rows[size_t(each)].IsSelected() && (row < 0 || isForwards)) row = each;
  }
  if (row < 0) return;
  const bool isAtEdge = isForwards ? row >= int32_t(rows.size()) - 3 : row <= 1;

  const auto step = [&](const OutlineRow& from) {
    return isForwards ? NextOutlineRow(from) : PreviousOutlineRow(from, firstRoot);
  };
  const auto isSkipped = [](FWViewableNode* item) {
    return item && item->GetColumn1() && !item->CanAccept(nullptr);
  };
  OutlineRow reached = step(rows[size_t(row)]);
  while (isSkipped(reached.item)) reached = step(reached);
  if (!reached.item || !Notify(kOutlineNoteWillSelect) || FindRow(reached.item) < 0) return;

  const WeakReference self(this);
  reached.item->Activate();
  if (!self) return;
  if (isAtEdge) ScrollToItem(reached.item, false);
  Invalidate();
}

// ---- The Edit commands ----

bool FWOutlineView::DoSelectAll(FWEvent& event) {
  if (editor) return editor->DoSelectAll(event);
  if (!Notify(kOutlineNoteWillSelect)) return true;
  VisitOutline(firstRoot, kOutlineRows, [](FWViewableNode& item) {
    if (!item.IsSelected()) item.SetSelected(true);
  });
  RedrawContents();
  Notify(kOutlineNoteSelected);
  return true;
}

bool FWOutlineView::DoSelectNone(FWEvent& event) {
  if (editor) return editor->DoSelectNone(event);
  ClearSelection();
  return true;
}

bool FWOutlineView::CanClear() {
  if (editor) return editor->CanClear();
  bool canDelete = false;
  VisitOutline(firstRoot, kOutlineForest,
               [&canDelete](FWViewableNode& item) { canDelete |= item.IsSelected() && item.CanDelete(); });
  return canDelete;
}
