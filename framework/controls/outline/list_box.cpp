#include "framework/controls/outline/list_box.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/drop_area.h"

// ---- Rows ----

ListBoxItem::ListBoxItem(ListBox& list, int32_t id, std::string_view name, ImageBuffer* icon)
    : list(list), id(id), name(name), icon(icon) {}

ListBoxItem* ListBoxItem::NextPeer() const { return index >= 0 ? list.GetItem(index + 1) : nullptr; }
ListBoxItem* ListBoxItem::PreviousPeer() const { return list.GetItem(index - 1); }

void ListBoxItem::Unlink() {
  if (index >= 0) list.loose.push_back(list.TakeOut(index));
}

void ListBoxItem::PutBack(int32_t place) {
  const auto found = std::ranges::find(list.loose, this, &std::unique_ptr<ListBoxItem>::get);
  if (found == list.loose.end()) return;
  std::unique_ptr<ListBoxItem> item = std::move(*found);
  list.loose.erase(found);
  list.PutIn(place, std::move(item));
}

void ListBoxItem::InsertAfter(FWViewableNode* item) { PutBack(list.GetItemIndex(item) + 1); }
void ListBoxItem::InsertBefore(FWViewableNode* item) { PutBack(list.GetItemIndex(item)); }

void ListBoxItem::DrawName(FWDrawContext& context, const FWPoint& baseline) const {
  const FWTextStyleSaver saver(context);
  context.SetFont(Styled(context.GetFont()));
  FWViewableNode::DrawName(context, baseline);
}

int32_t ListBoxItem::GetNameWidth(const FWDrawContext& context) const {
  return Styled(context.GetFont()).MeasureText(name) + 2;
}

// ---- The list ----

ListBox::~ListBox() = default;

void ListBox::Init(FWWindow* window, const FWRect& rect) {
  constexpr uint32_t kFlags = kOutlineNoHelpKey | kOutlineNoHScroller | kOutlineHideNumbers |
                              kOutlineHideColumn1 | kOutlineHideColumn3 | kOutlineNoTriangles |
                              kOutlineNoTreeLines;
  FWOutlineView::Init(window, rect, kFlags);
}

FWView* ListBox::Duplicate(const FWPoint& offset) {
  auto* const copy = new ListBox;
  copy->Init(GetWindow(), GetMovedBounds(offset));
  return copy;
}

ListBoxItem* ListBox::GetItem(int32_t index) const {
  return index >= 0 && index < CountItems() ? items[size_t(index)].get() : nullptr;
}

// The item may be gone already.
int32_t ListBox::GetItemIndex(const FWViewableNode* item) const {
  const auto found = std::ranges::find(items, item, &std::unique_ptr<ListBoxItem>::get);
  return found != items.end() ? int32_t(found - items.begin()) : -1;
}

void ListBox::PutIn(int32_t index, std::unique_ptr<ListBoxItem> item) {
  items.insert(items.begin() + index, std::move(item));
  for (; index < CountItems(); ++index) items[size_t(index)]->index = index;
}

std::unique_ptr<ListBoxItem> ListBox::TakeOut(int32_t index) {
  std::unique_ptr<ListBoxItem> item = std::move(items[size_t(index)]);
  items.erase(items.begin() + index);
  item->index = -1;
  for (; index < CountItems(); ++index) items[size_t(index)]->index = index;
  return item;
}

ListBoxItem* ListBox::InsertItem(int32_t index, int32_t id, std::string_view name, ImageBuffer* icon) {
  index = std::clamp(index, 0, CountItems());
  PutIn(index, std::make_unique<ListBoxItem>(*this, id, name, icon));
  if (index == 0) SetFirstRoot(GetItem(0));
  Refresh();
  return GetItem(index);
}

ListBoxItem* ListBox::AddFirst(std::string_view name, int32_t id, ImageBuffer* icon) {
  return InsertItem(0, id, name, icon);
}

ListBoxItem* ListBox::AddLast(std::string_view name, int32_t id, ImageBuffer* icon) {
  return InsertItem(CountItems(), id, name, icon);
}

bool ListBox::RemoveItem(int32_t index) {
  ListBoxItem* const item = GetItem(index);
  if (!item) return false;
  WillRemove(item);
  TakeOut(index);
  return true;
}

void ListBox::RemoveAllItems() {
  items.clear();
  SetFirstRoot(nullptr);
}

// ---- Selection ----

void ListBox::SelectItem(int32_t index) {
  ListBoxItem* const item = GetItem(index);
  if (!item || item->IsSelected()) return;
  if (HasFlags(kOutlineSingleSelection)) DeselectAll();
  item->SetSelected(true);
  Refresh();
}

void ListBox::DeselectItem(int32_t index) {
  ListBoxItem* const item = GetItem(index);
  if (!item || !item->IsSelected()) return;
  item->SetSelected(false);
  Refresh();
}

bool ListBox::DeselectAll() {
  if (!HasSelection()) return false;
  for (const auto& item : items) item->SetSelected(false);
  Refresh();
  return true;
}

int32_t ListBox::GetSelectedIndex() const {
  const auto found = std::ranges::find_if(items, [](const auto& item) { return item->IsSelected(); });
  return found != items.end() ? (*found)->index : -1;
}

bool ListBox::HasSingleSelection() const {
  return std::ranges::count_if(items, [](const auto& item) { return item->IsSelected(); }) == 1;
}

bool ListBox::ListHasSelection(FWWindow* window, int32_t id, FWView* view) {
  const auto* const list = FWFindControl<ListBox>(window, id, "ListHasSelection", view, {"FWListBox", 440});
  return list && list->HasSelection();
}

// ---- Pictures ----

void ListBox::ShowColumn2(bool flag) {
  if (flag) {
    ClearFlags(kOutlineHideColumn2);
  } else {
    SetFlags(kOutlineHideColumn2);
  }
}

ImageBuffer* ListBox::GetImage(int32_t index) const {
  ImageBuffer* const own =
      index >= 0 && index < int32_t(ownImages.size()) ? ownImages[size_t(index)] : nullptr;
  return own ? own : FWOutlineView::GetImage(index);
}

int32_t ListBox::SetImage(int32_t index, ImageBuffer* image) {
  if (index >= 0 && index < int32_t(ownImages.size())) ownImages[size_t(index)] = image;
  return index;
}

// ---- Dropping ----

void ListBox::UpdateDropArea() {
  if (dropHandler) FWUpdateDropArea(*this, *this, GetWindowBounds());
}

void ListBox::SetDropHandler(ListBoxDrop* handler) {
  dropHandler = handler;
  if (!handler) UnregisterDragReceiver(this);
  UpdateDropArea();
}

void ListBox::SetBounds(const FWRect& rect) {
  FWOutlineView::SetBounds(rect);
  UpdateDropArea();
}

void ListBox::VisibilityChanged() {
  FWOutlineView::VisibilityChanged();
  UpdateDropArea();
}

bool ListBox::DoMouseDown(FWEvent& event) {
  if (dropHandler && event.IsOption()) return dropHandler->MouseDown(event, *this);
  return FWOutlineView::DoMouseDown(event);
}

static constexpr int32_t kMarkWidth = 2;  // outside of the bounds

void ListBox::MarkForDrop(bool flag) {
  if (flag == isMarked) return;
  isMarked = flag;
  FWRect area = GetBounds();
  area.Expand(kMarkWidth);
  InvalidateArea(area);
}

void ListBox::Draw(FWDrawContext& context) {
  FWOutlineView::Draw(context);
  if (!isMarked) return;
  const FWPenModeSaver mode(context);
  context.SetPenMode(FWDrawContext::kInvert);
  FWRect frame = GetBounds();
  for (int32_t distance = 0; distance <= kMarkWidth; ++distance, frame.Expand(1)) context.FrameRect(frame);
}

void ListBox::DragEnter(const FWPoint& /*point*/, const FWDragScrapList& scraps) {
  MarkForDrop(dropHandler && CanBeSeen() && dropHandler->Accepts(scraps));
}

void ListBox::Drop(const FWDragScrapList& scraps) {
  MarkForDrop(false);
  if (dropHandler && CanBeSeen()) dropHandler->Drop(scraps, *this);
}

// ---- Window layouts ----

void ListBox::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWOutlineView::Read(stream);
  FWKnowsVersion(version, 1, kClassName, {"FWListBox", 536});
}

void ListBox::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWOutlineView::Write(stream);
}
