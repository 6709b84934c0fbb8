#include <algorithm>
#include <utility>

#include "framework/application/windows/window.h"
#include "framework/controls/outline/outline_items.h"
#include "framework/controls/outline/outline_view.h"
#include "framework/foundation/text/text.h"

namespace {

// It is in no tree, but lies in the contents of its outline. Nobody is told of the typing, only of the name
// at the end.
class NameEditor : public EditText {
 public:
  explicit NameEditor(FWOutlineView& outline, const FWRect& rect) : outline(outline) {
    SetWindow(outline.GetWindow());
    SetTarget(nullptr);
    SetMarksTyping(false);
    SetUndoKey(true);
    SetInternational(FWGetInternationalText());
    SetBounds(rect);
  }
  FWView* Parent() const override { return &outline; }

 private:
  FWOutlineView& outline;
};

}  // namespace

FWRect FWOutlineView::GetEditorRect(int32_t row) const {
  FWRect rect = rows[size_t(row)].name;
  rect.Expand(3);
  return FWRect(rect.left - 1, rect.top, GetContentRect().right - 2, rect.bottom);
}

// The row may have moved.
void FWOutlineView::PlaceEditor() {
  const auto edited = std::ranges::find(rows, editedItem, &OutlineRow::item);
  if (edited == rows.end()) return EndRename(FindRow(editedItem) >= 0);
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

  editedItem = selected->item;
  editor = std::make_unique<NameEditor>(*this, GetEditorRect(int32_t(selected - rows.begin())));
  editor->SetText(editedItem->GetName());
  GetWindow()->ViewMngr().SetKeyView(this);
  Invalidate();
  return true;
}

void FWOutlineView::EndRename(bool keeps) {
  if (!editor) return;
  const std::unique_ptr<EditText> ended = std::move(editor);
  FWViewableNode* const item = std::exchange(editedItem, nullptr);
  FWDynamicString text;
  ended->GetText(&text);
  Dependable::SendMessage(ended.get(), Dependable::IsBeingDeleted);
  Invalidate();
  if (!keeps || text.GetLength() == 0 || text == item->GetName()) return;
  item->SetName(text);
  FWMarkDocumentChanged(GetWindow());
}
