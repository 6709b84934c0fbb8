#include "framework/controls/outline/outline_view.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/foundation/text/text.h"

FWOutlineView::FWOutlineView() = default;
FWOutlineView::~FWOutlineView() = default;

void FWOutlineView::Init(FWWindow* window, const FWRect& rect, uint32_t newFlags) {
  SetWindow(window);
  AddToTabList();
  flags = newFlags;
  FWView::SetBounds(rect);
  AddHScroller();
  AddScroller();
}

// Its parts are in no tree, where they would be told.
bool FWOutlineView::HandleMessage(Dependable* sender, int32_t message) {
  if (sender == this && message == IsBeingDeleted) {
    for (Dependable* const part :
         std::initializer_list<Dependable*>{hScroller.get(), vScroller.get(), editor.get()}) {
      if (part) SendMessage(part, IsBeingDeleted);
    }
  }
  return FWView::HandleMessage(sender, message);
}

// ---- Items ----

void FWOutlineView::ForgetItems(const OutlineMouse::IsGone& areGone) {
  if (areGone(noteItem)) noteItem = nullptr;
  mouse.Forget(areGone);
}

void FWOutlineView::SetFirstRoot(FWViewableNode* node) {
  EndRename(false);
  firstRoot = node;
  ForgetItems([this](const FWViewableNode* item) { return FindRow(item) < 0; });
  ResetHRange();
  Refresh();
}

void FWOutlineView::GSetFirstRoot(FWWindow* window, int32_t id, FWViewableNode* node, bool /*redraws*/) {
  auto* const view = FWFindControl<FWOutlineView>(window, id, "GSetFirstRoot", nullptr, {.line = 233});
  if (view) view->SetFirstRoot(node);
}

void FWOutlineView::Refresh() {
  if (hScroller) hScroller->SetBounds(GetLayout().GetHScroller());
  if (vScroller) vScroller->SetBounds(GetLayout().GetVScroller());
  areRowsFound = false;
  if (CanBeSeen()) Invalidate();
}

static bool IsPartOf(const FWViewableNode* node, const FWViewableNode* item) {
  while (node && node != item) node = node->Parent();
  return node;
}

void FWOutlineView::WillRemove(const FWViewableNode* item) {
  if (editor && IsPartOf(&editor->GetItem(), item)) EndRename(false);
  if (item == firstRoot) firstRoot = firstRoot->NextPeer();
  ForgetItems([item](const FWViewableNode* other) { return IsPartOf(other, item); });
  Refresh();
}

void FWOutlineView::InsertNode(FWViewableNode* item, FWViewableNode* after, FWViewableNode* parent,
                               bool selects, bool renames) {
  if (!item) return;
  EndRename(false);
  if (after) {
    item->InsertAfter(after);
  } else if (parent) {
    item->InsertAsFirstChildOf(parent);
  } else {
    if (firstRoot) item->InsertBefore(firstRoot);
    firstRoot = item;
  }
  Refresh();
  if ((!selects && !renames) || !ClearSelection()) return;
  item->SetSelected(true);
  ScrollToItem(item, false);
  if (renames) BeginRename();
}

int32_t FWOutlineView::CountRows() const {
  int32_t count = 0;
  for (FWViewableIterator items(firstRoot, false, true); items.GetCurrent(); items.Next()) ++count;
  return count;
}

int32_t FWOutlineView::FindRow(const FWViewableNode* item) const {
  int32_t row = 0;
  for (FWViewableIterator items(firstRoot, false, true); items.GetCurrent(); items.Next(), ++row) {
    if (items.GetCurrent() == item) return row;
  }
  return -1;
}

// ---- What can be seen ----

OutlineLayout FWOutlineView::GetLayout() const {
  return {.bounds = GetBounds(),
          .flags = flags,
          .rowHeight = rowHeight,
          .iconWidth = iconWidth,
          .showsHScroller = ShowsHScroller(),
          .showsVScroller = ShowsVScroller(),
          .scrolledH = hScroller ? hScroller->GetValue() : 0,
          .scrolledV = vScroller ? vScroller->GetValue() : 0};
}

void FWOutlineView::FindRows() {
  areRowsFound = true;
  UpdateVRange();
  firstVisibleRow = GetLayout().GetFirstRow();
  rows.assign(size_t(GetLayout().CountVisibleRows()), {});
  if (rows.empty()) return;

  FWViewableIterator items(firstRoot, false, true);
  for (int32_t above = 0; above < firstVisibleRow; ++above) items.Next();
  if (items.GetCurrent()) rows[0] = OutlineRow(items.GetCurrent(), items.GetDepth());
  for (size_t i = 1; i < rows.size(); ++i) rows[i] = NextOutlineRow(rows[i - 1]);
}

FWTextStyle FWOutlineView::GetTextStyle() const {
  return FWGetInternationalText() ? FWTextStyle{.font = -1, .size = 10} : GetWindowFont();
}

// Names may have changed since the last time.
void FWOutlineView::PlaceRows() {
  if (!GetWindow()) return;
  const OutlineLayout layout = GetLayout();
  FWDrawContext measure(GetWindow());
  for (int32_t index = 0; GetVisibleItem(index); ++index) {
    OutlineRow& row = rows[size_t(index)];
    row.nameStyle = GetTextStyle();
    if (row.item->IsBold()) row.nameStyle.style |= FWTextStyle::kBold;
    if (row.item->IsItalic()) row.nameStyle.style |= FWTextStyle::kItalic;
    measure.SetFont(row.nameStyle);
    row.icon = layout.GetIcon(index, row.depth);
    const FWPoint start = row.nameBaseline = layout.GetNameBaseline(index, row.depth);
    row.name = FWRect(start.h, start.v - 10, start.h + row.item->GetNameWidth(measure), start.v + 2);
    widestRight = std::max(widestRight, row.name.right + layout.scrolledH);
  }
  UpdateHRange();
}

const std::vector<OutlineRow>& FWOutlineView::GetRows() {
  if (!areRowsFound) FindRows();
  PlaceRows();
  if (editor) PlaceEditor();
  return rows;
}

int32_t FWOutlineView::FindVisibleRow(const FWViewableNode* item) {
  GetRows();
  const auto found = std::ranges::find(rows, item, &OutlineRow::item);
  return item && found != rows.end() ? int32_t(found - rows.begin()) : -1;
}

FWViewableNode* FWOutlineView::GetVisibleItem(int32_t row) const {
  return row >= 0 && row < int32_t(rows.size()) ? rows[size_t(row)].item : nullptr;
}

void FWOutlineView::InvalidateArea(FWRect area) const {
  LocalToGlobalRect(&area);
  if (GetWindow()) GetWindow()->InvalRect(&area);
}

// ---- Window layouts ----

static constexpr uint32_t kFlagsOfLayouts = kOutlineHideColumn3 | kOutlineHideColumn1 | kOutlineHideNumbers;

void FWOutlineView::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (FWKnowsVersion(version, 1, kClassName, {.line = 954})) {
    stream.ReadLong();  // flags, which programs set anew
    rowHeight = std::max<int16_t>(stream.ReadShort(), 1);
    iconWidth = std::max<int16_t>(stream.ReadShort(), 0);
  }
  flags = kFlagsOfLayouts;
}

void FWOutlineView::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  stream.WriteLong(int32_t(flags));
  stream.WriteShort(rowHeight);
  stream.WriteShort(iconWidth);
}
