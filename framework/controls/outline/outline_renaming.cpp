#include "framework/controls/outline/outline_renaming.h"

#include <algorithm>
#include <utility>

#include "framework/application/windows/window.h"
#include "framework/controls/outline/outline_items.h"
#include "framework/controls/outline/outline_view.h"
#include "framework/foundation/text/text.h"

// ---- The field ----

OutlineNameEditor::OutlineNameEditor(FWOutlineView& outline, FWViewableNode& item, const FWRect& rect)
    : outline(outline), item(item) {
  SetWindow(outline.GetWindow());
  SetTarget(nullptr);
  SetMarksTyping(false);
  SetUndoKey(true);
  SetInternational(FWGetInternationalText());
  SetBounds(rect);
  SetText(item.GetName());
}

FWView* OutlineNameEditor::Parent() const { return &outline; }

bool OutlineNameEditor::RenameItem() {
  FWDynamicString name;
  GetText(&name);
  if (name.GetLength() == 0 || name == item.GetName()) return false;
  item.SetName(name);
  return true;
}

// ---- In its outline ----

FWRect FWOutlineView::GetEditorRect(int32_t row) const {
  FWRect rect = rows[size_t(row)].name;
  rect.Expand(3);
  return FWRect(rect.left - 1, rect.top, GetContentRect().right - 2, rect.bottom);
}

// The row may have moved.
void FWOutlineView::PlaceEditor() {
  const auto edited = std::ranges::find(rows, &editor->GetItem(), &OutlineRow::item);
  if (edited == rows.end()) return EndRename(FindRow(&editor->GetItem()) >= 0);
  editor->SetBounds(GetEditorRect(int32_t(edited - rows.begin())));
}

bool FWOutlineView::BeginRename() {
  if (editor || HasFlags(kOutlineNoRename) || !GetWindow()) return false;
  const auto selected = std::ranges::find_if(GetRows(), &OutlineRow::IsSelected);
  if (selected == rows.end() || std::ranges::count_if(rows, &OutlineRow::IsSelected) != 1) return false;
  const FWRect area = GetContentRect();
  if (!selected->item->CanRename() || !selected->name.Intersects(area) ||
      selected->name.left >= area.right - 10)
    return false;

  const FWRect rect = GetEditorRect(int32_t(selected - rows.begin()));
  editor = std::make_unique<OutlineNameEditor>(*this, *selected->item, rect);
  GetWindow()->ViewMngr().SetKeyView(this);
  Invalidate();
  return true;
}

void FWOutlineView::EndRename(bool keeps) {
  if (!editor) return;
  const std::unique_ptr<OutlineNameEditor> ended = std::move(editor);
  Dependable::SendMessage(ended.get(), Dependable::IsBeingDeleted);
  Invalidate();
  if (keeps && ended->RenameItem()) FWMarkDocumentChanged(GetWindow());
}
