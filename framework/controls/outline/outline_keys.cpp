#include "framework/application/windows/window.h"
#include "framework/controls/outline/outline_items.h"
#include "framework/controls/outline/outline_view.h"
#include "framework/foundation/objects/weak_reference.h"
#include "framework/foundation/text/text.h"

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
