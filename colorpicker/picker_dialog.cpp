#include "colorpicker/picker_dialog.h"

#include <algorithm>

#include "colorpicker/channel_pages.h"
#include "colorpicker/drop_slots.h"
#include "colorpicker/picker_views.h"
#include "colorpicker/swatch_page.h"
#include "framework/application/events/input.h"
#include "framework/controls/static_text.h"

namespace {

// From one picker to the next.
struct PickerMemory {
  bool hasPosition = false;
  int32_t h = 0, v = 0;
  bool showsPercent = true;
  bool isRow = false;
  std::vector<int32_t> openPages;
};
PickerMemory memory;

constexpr int32_t kMargin = 7;  // around what lies in a frame, and left of all frames
constexpr int32_t kGap = 2;     // between frames

}  // namespace

bool FWPickColor(FWFloatColor& color, const char* title, bool withAlpha) {
  FWColorPickerDialog dialog;
  dialog.GetManager().SetHasAlpha(withAlpha);
  dialog.Build(title);
  dialog.GetManager().SetColor(color);
  const bool isAccepted = dialog.DoModal();
  if (isAccepted) color = FWLimitedColor(dialog.GetManager().GetColor());
  Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
  return isAccepted;
}

// ---- Building ----

void FWColorPickerDialog::Build(const char* title) {
  SetTitle("Color Picker");
  CreateInRect(nullptr, FWRect(100, 100, 150, 150));
  marks.Load(905, FourCC("PICT"));
  AddTop(title);
  AddButtons();
  OpenRememberedPages();
  Layout();
}

// The title, and below it the two colours and the icons of all pages.
void FWColorPickerDialog::AddTop(const char* title) {
  FWView& root = *ViewMngr().GetViewTree();
  FWRect titleBox;
  if (title && *title) {
    auto* const text = new StaticText;
    text->Init(this, FWRect(3, 3, 23, 13), title, StaticText::kLabel);
    root.AddLastChild(text);
    titleBox = text->GetBounds();
  }
  FWColorPicker& beforeAfter = *manager.FindPage(FWColorPicker::kBeforeAfterPage);
  const int32_t left = titleBox.left, top = titleBox.bottom + 4;
  beforeAfter.Attach(*this, left, top);
  pagesTop = top + beforeAfter.GetSize().v + 4;
  bin = new PickerBin(*this, left + beforeAfter.GetSize().h + 12, top);
  root.AddLastChild(bin);
  topRight = std::max(titleBox.right, bin->GetBounds().right);
}

void FWColorPickerDialog::AddButtons() {
  cancelButton = new CancelButton;
  okButton = new OKButton;
  const FWRect firstPlace(0, 0, 60, 20);
  cancelButton->Init(this, firstPlace);
  okButton->Init(this, firstPlace);
  cancelButton->SetCancelButton();
  okButton->SetDefaultButton();
  ViewMngr().GetViewTree()->AddLastChild(cancelButton);
  ViewMngr().GetViewTree()->AddLastChild(okButton);
}

static ARGBPicker& GetRGBPage(FWColorPickerManager& manager) {
  return static_cast<ARGBPicker&>(*manager.FindPage(FWColorPicker::kRGBPage));
}

void FWColorPickerDialog::OpenRememberedPages() {
  GetRGBPage(manager).SetUnits(memory.showsPercent);
  isRow = memory.isRow;
  if (memory.openPages.empty())
    memory.openPages = {FWColorPicker::kHSVPage, FWColorPicker::kMixerPage, FWColorPicker::kSwatchPage};
  for (const int32_t id : memory.openPages) OpenPage(*manager.FindPage(id), handles.size());
}

// ---- Pages ----

size_t FWColorPickerDialog::FindHandle(const FWColorPicker& page) const {
  const auto isOfPage = [&](const ColorPickerHandle* handle) { return &handle->GetPage() == &page; };
  return size_t(std::ranges::find_if(handles, isOfPage) - handles.begin());
}

void FWColorPickerDialog::OpenPage(FWColorPicker& page, size_t index) {
  auto* const handle = new ColorPickerHandle(*this, page);
  ViewMngr().GetViewTree()->AddLastChild(handle);
  handles.insert(handles.begin() + ptrdiff_t(index), handle);
  page.Attach(*this, 0, 0);
  page.SetColor(manager.GetColor());
}

void FWColorPickerDialog::ClosePage(size_t index) {
  handles[index]->GetPage().Detach();
  handles[index]->DeleteTree();
  handles.erase(handles.begin() + ptrdiff_t(index));
}

// ---- Layout ----

void FWColorPickerDialog::Layout() {
  for (Group* const frame : frames) frame->DeleteTree();
  frames.clear();
  PlaceButtons(PlacePages());
  FitWindow();
  InvalRect(nullptr);
}

// All frames are as wide as the widest page, or as high as the highest one.
FWRect FWColorPickerDialog::PlacePages() {
  int32_t widest = 0, highest = 0;
  for (const ColorPickerHandle* const handle : handles) {
    widest = std::max<int32_t>(widest, handle->GetPage().GetSize().h);
    highest = std::max<int32_t>(highest, handle->GetPage().GetSize().v);
  }
  FWRect rect(kMargin, pagesTop, kMargin, pagesTop);
  for (ColorPickerHandle* const handle : handles) {
    FWColorPicker& page = handle->GetPage();
    const int32_t left = isRow && !frames.empty() ? rect.right + kGap : kMargin;
    const int32_t top = isRow || frames.empty() ? pagesTop : rect.bottom + kGap;
    const int32_t width = isRow ? page.GetSize().h : widest, height = isRow ? highest : page.GetSize().v;
    rect.Set(left, top, left + width + 2 * kMargin, top + ColorPickerHandle::kHeight + height + 2 * kMargin);

    FWRect place = handle->GetBounds();
    place.MoveToOrigin();
    place.Offset(left + kMargin, top + 5);
    handle->SetBounds(place);
    page.MoveTo(place.left, place.bottom + 4);

    // The last view is asked last about clicks, so those that it surrounds get theirs.
    auto* const frame = new Group;
    frame->Init(this, rect, "", Group::kTopLeft, Group::kGroove);
    ViewMngr().GetViewTree()->AddLastChild(frame);
    frames.push_back(frame);
  }
  return rect;
}

void FWColorPickerDialog::PlaceButtons(const FWRect& lastFrame) {
  if (!isRow) {
    const int32_t right = std::max<int32_t>(bin->GetBounds().right, lastFrame.right);
    const int32_t left = (right + manager.FindPage(FWColorPicker::kBeforeAfterPage)->GetOrigin().h - 154) / 2;
    const int32_t top = frames.empty() ? pagesTop : lastFrame.bottom + kGap;
    cancelButton->SetBounds(FWRect(left, top + 6, left + 70, top + 26));
    okButton->SetBounds(FWRect(left + 76, top + 2, left + 154, top + 30));
    return;
  }
  const int32_t end = frames.empty() ? kMargin : lastFrame.right + kGap;
  const int32_t left = std::max(end - 154, topRight + 12);
  cancelButton->SetBounds(FWRect(left, 7, left + 70, 27));
  okButton->SetBounds(FWRect(left + 76, 3, left + 154, 31));
}

static void KeepOnScreen(FWRect& rect) {
  constexpr int32_t kDistance = 5, kMenuBar = 45;
  const FWScreenInfo* const screen = FWGetBestScreen(rect);
  const FWRect room = screen ? screen->bounds : FWGetMainScreenBounds();
  const int32_t left = std::min<int32_t>(rect.left, room.right - kDistance - rect.Width());
  const int32_t top = std::min<int32_t>(rect.top, room.bottom - kDistance - rect.Height());
  rect.MoveToOrigin();
  rect.Offset(std::max<int32_t>(left, room.left + kDistance), std::max<int32_t>(top, room.top + kMenuBar));
}

void FWColorPickerDialog::FitWindow() {
  int32_t right = 0, bottom = pagesTop + 80;  // room for a first page to be dropped
  for (const FWView* view = ViewMngr().GetViewTree()->FirstChild(); view; view = view->NextPeer()) {
    right = std::max<int32_t>(right, view->GetBounds().right);
    bottom = std::max<int32_t>(bottom, view->GetBounds().bottom);
  }
  const int32_t border = GetFrameOffsetH();
  const int32_t width = right + 2 * border + (isRow ? 7 : 3);
  const int32_t height = bottom + border + GetFrameOffsetV() + (isRow ? 3 : 7);
  SetSize(width, height);

  FWRect rect(0, 0, width, height);
  if (memory.hasPosition) {
    rect.Offset(memory.h, memory.v);
  } else {
    rect.CenterIn(FWGetMainScreenBounds());
  }
  KeepOnScreen(rect);
  MoveTo(rect.left, rect.top);
  RememberPosition();
}

// What was pasted or cut counts too, and the field's page must know.
void FWColorPickerDialog::NotifyTypingDone(FWView* target) { target->NotifyControlHit(target); }

// ---- What is remembered ----

void FWColorPickerDialog::RememberPosition() {
  GetPosition(&memory.h, &memory.v);
  memory.hasPosition = true;
}

void FWColorPickerDialog::DragWindow(FWEvent& event) {
  FWModalDialog::DragWindow(event);
  RememberPosition();
}

bool FWColorPickerDialog::DoModal() {
  const bool isAccepted = FWModalDialog::DoModal();
  memory.showsPercent = GetRGBPage(manager).ShowsPercent();
  memory.isRow = isRow;
  memory.openPages.clear();
  for (const ColorPickerHandle* const handle : handles) memory.openPages.push_back(handle->GetPage().GetID());
  SwatchPicker::StoreSwatches();
  return isAccepted;
}

// ---- Dragging pages ----

std::vector<FWRect> FWColorPickerDialog::GetFrameRects() const {
  std::vector<FWRect> rects;
  for (const Group* const frame : frames) rects.push_back(frame->GetBounds());
  return rects;
}

// Two caps from the picture, and two lines between them.
void FWColorPickerDialog::DrawMark(FWDrawContext& context, const FWRect& mark) const {
  constexpr int32_t kCap = 6, kThickness = 12;
  const bool isUpright = mark.Height() > mark.Width();
  const FWRect from[] = {
      isUpright ? FWRect(0, 0, kThickness, kCap) : FWRect(12, 0, 12 + kCap, kThickness),
      isUpright ? FWRect(0, kCap, kThickness, 2 * kCap) : FWRect(18, 0, 18 + kCap, kThickness)};
  FWRect to = from[0];
  to.MoveToOrigin();
  to.Offset(mark.left, mark.top);
  context.DrawImage(marks.Get(), from[0], to);
  to.Offset(isUpright ? 0 : mark.Width() - kCap, isUpright ? mark.Height() - kCap : 0);
  context.DrawImage(marks.Get(), from[1], to);
  for (const int32_t line : {0, 1}) {
    const uint8_t grey = line == 0 ? 153 : 51;
    const int32_t across = 5 + line;
    FWRect between(mark.left + kCap, mark.top + across, mark.right - kCap, mark.top + across + 1);
    if (isUpright)
      between.Set(mark.left + across, mark.top + kCap, mark.left + across + 1, mark.bottom - kCap);
    context.FillRectWithColor(between, FWColor(255, grey, grey, grey));
  }
}

void FWColorPickerDialog::DragPage(const FWPoint& start, FWColorPicker& page, const FWRect& iconPlace) {
  constexpr int32_t kSlack = 3;
  const FWRect room = GetContentRect();
  FWRect image = iconPlace, mark;
  image.Expand(-1);
  const FWRect imageAtStart = image;
  FWPoint mouse = start;
  bool isDragged = false;
  while (TrackDragThreshold(mouse, &mouse, false, 0)) {
    const int32_t dh = mouse.h - start.h, dv = mouse.v - start.v;
    isDragged = isDragged || std::abs(dh) > kSlack || std::abs(dv) > kSlack;
    if (!isDragged) continue;

    InvalRect(&image);
    if (!mark.IsEmpty()) InvalRect(&mark);
    Update();
    image = imageAtStart;
    image.Offset(std::clamp(dh, room.left - image.left, room.right - image.right),
                 std::clamp(dv, room.top - image.top, room.bottom - image.bottom));
    const auto slot = FindDropSlot(mouse, GetFrameRects(), isRow, pagesTop);
    mark = slot ? slot->mark : FWRect();
    FWDrawContext context(this);
    if (slot) DrawMark(context, mark);
    context.DrawImageAt(page.GetDimmedIcon(), image);
  }
  if (isDragged) DropPage(page, mouse);
}

void FWColorPickerDialog::DropPage(FWColorPicker& page, const FWPoint& point) {
  const auto slot = FindDropSlot(point, GetFrameRects(), isRow, pagesTop);
  const size_t index = FindHandle(page);
  const bool isOpen = index < handles.size();
  if (slot) {
    isRow = !slot->makesColumn;
    size_t place = size_t(slot->index);
    if (isOpen) {
      ColorPickerHandle* const handle = handles[index];
      if (place > index) --place;
      handles.erase(handles.begin() + ptrdiff_t(index));
      handles.insert(handles.begin() + ptrdiff_t(place), handle);
    } else {
      OpenPage(page, place);
    }
  } else if (isOpen) {
    ClosePage(index);
  } else if (handles.empty() && point.v > pagesTop) {
    OpenPage(page, 0);
  }
  Layout();
}
