#include "framework/controls/popup.h"

#include <algorithm>
#include <string>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/pen.h"

void Popup::Init(FWWindow* window, const FWRect& rect, const char* newLabel, int32_t newSelected,
                 bool newShows) {
  constexpr int32_t kLeastHeight = 16;
  SetWindow(window);
  showsSelection = newShows;
  selected = std::clamp(newSelected, -1, CountItems() - 1);
  FWRect newBounds = rect;
  if (showsSelection && rect.Height() < kLeastHeight) newBounds.bottom = int16_t(rect.top + kLeastHeight);
  const FWUserOp* const item = GetItem(selected);
  if (item && showsSelection) boxText = item->GetTitle();
  label.SetText(newLabel);
  arrow.Load(700);
  SetBounds(newBounds);
}

void Popup::SetBounds(const FWRect& rect) {
  FWView::SetBounds(rect);
  PlaceLabel();
}

void Popup::PlaceLabel() {
  const FWRect& bounds = GetBounds();
  labelLocation.Set(bounds.left, bounds.top + 11);
  labelWidth = 0;
  if (label.GetLength() == 0) return;
  int32_t room = bounds.Width() - 6 - arrow.GetBounds().Width();
  if (showsSelection && boxText.GetLength() > 0) room -= 15;
  labelWidth = std::min(GetWindowFont().MeasureText(label), std::max(room, 0)) + 2;
}

int32_t Popup::ConstrainHandle(int32_t code) const { return FWConstrainToSides(code); }

FWView* Popup::Duplicate(const FWPoint& offset) {
  auto* const copy = new Popup;
  copy->Init(GetWindow(), GetMovedBounds(offset), label.GetText(), 0, true);
  return copy;
}

void Popup::SetLabel(std::string_view text) {
  label = text;
  PlaceLabel();
}

void Popup::SetBoxText(std::string_view text) {
  boxText = text;
  if (showsSelection) Invalidate();
}

// ---- The menu ----

const FWUserOp* Popup::GetItem(int32_t index) const {
  return menu && index >= 0 ? menu->GetMenu()->GetItem(index) : nullptr;
}

void Popup::SetMenu(FWOpMenu* newMenu, bool ownsMenu) {
  menu = std::make_shared<FWPopupMenu>(newMenu, ownsMenu);
  selected = 0;
  if (const FWUserOp* const item = GetItem(0)) SetBoxText(item->GetTitle());
}

void Popup::SetSelectedItem(int32_t index) {
  const int32_t wanted = std::clamp(index, -1, CountItems() - 1);
  if (wanted == selected) return;
  selected = wanted;
  const FWUserOp* const item = GetItem(wanted);
  if (item && showsSelection && !item->HasFlags(kActsOnly)) SetBoxText(item->GetTitle());
}

bool Popup::DoMouseDown(FWEvent& /*event*/) {
  if (!menu) return false;
  const FWRect place = GetWindowBounds();
  FWPoint corner{int16_t(place.top + 1),
                 int16_t((showsSelection ? place.left : place.right) + labelWidth + 1)};
  GetWindow()->LocalToGlobal(&corner);
  const WeakReference self(this);
  NotifyControlChanged(this, 0);
  if (!self) return true;
  const std::shared_ptr<FWPopupMenu> openMenu = menu;
  FWUserOp* item = nullptr;
  const int32_t chosen = openMenu->Track(corner, showsSelection ? selected : -1, &item);
  if (chosen < 0 || !self) return true;

  NotifyControlChanged(this, 2);
  if (!self) return true;
  const int32_t before = selected;
  const bool changes =
      chosen != before && !item->HasFlags(FWUserOp::kSeparator) && !item->HasFlags(FWUserOp::kDisabled);
  const bool actsOnly = changes && item->HasFlags(kActsOnly);
  const bool notifiesAlways = notifiesEveryChoice;
  if (changes) SetSelectedItem(chosen);
  if (changes && !notifiesAlways) NotifyControlHit(this);
  if (!self) return true;
  if (actsOnly) selected = before;
  if (notifiesAlways) NotifyControlHit(this);
  return true;
}

void Popup::GSetItemSelected(FWWindow* window, int32_t id, int32_t index, FWDrawContext* context) {
  auto* const popup = FWFindControl<Popup>(window, id, "GSetItemSelected");
  if (!popup) return;
  popup->SetSelectedItem(index);
  FWRedraw(*popup, context);
}

int32_t Popup::GItemSelected(FWWindow* window, int32_t id, FWView* view) {
  const auto* const popup = FWFindControl<Popup>(window, id, "GItemSelected", view);
  return popup ? popup->selected : -1;
}

// ---- Drawing ----

void Popup::DrawBox(FWDrawContext& context) const {
  FWRect box = GetBounds();
  box.left = int16_t(labelLocation.h + labelWidth);
  FWRect inside = box;
  inside.Expand(-1);
  context.FillRectWithColor(inside, FWGetInterfaceColor(kFWFace));
  const int32_t l = box.left, t = box.top, r = box.right - 1, b = box.bottom - 1;
  FWPen pen(context);
  pen.Color(kFWBlack).Line(l + 1, t, r - 1, t).Line(r, t + 1, r, b - 1);
  pen.Line(r - 1, b, l + 1, b).Line(l, b - 1, l, t + 1);
  context.DrawRaisedBevel(FWRect(l + 1, t + 1, r, b));
}

void Popup::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  if (label.GetLength() > 0)
    context.DrawLabelText(labelLocation.h, labelLocation.v, label, IsDisabled(), labelWidth, true);

  const FWTextStyleSaver font(context);
  context.SetFont(context.GetFont().OrInternational());
  DrawBox(context);
  const FWRect& bounds = GetBounds();
  FWRect arrowRect = arrow.GetBounds();
  arrowRect.Offset(bounds.right - 4 - arrowRect.right, bounds.top + 2 - arrowRect.top);
  context.DrawImageAt(arrow.Get(), arrowRect);
  if (IsDisabled()) context.BlendRect(arrowRect, 0.6, FWGetInterfaceColor(kFWFace));

  const int32_t textLeft = labelLocation.h + labelWidth + 4;
  const int32_t room = bounds.right - arrowRect.Width() - 4 - textLeft;
  if (boxText.GetLength() > 0 && room > 0)
    context.DrawLabelText(textLeft, labelLocation.v, boxText, IsDisabled(), room, true);
}

// ---- Window layouts ----

static std::unique_ptr<FWPopupMenu> ReadMenu(GlobalSerialStream& stream) {
  int32_t count = stream.ReadLong();
  if (count <= 0) return nullptr;
  auto items = std::make_unique<FWOpMenu>(FWMenuDescription{});
  for (; count > 0; --count) {
    FWDynamicString title;
    stream.ReadCString(title);
    items->AppendItem(new FWOpItem({.title = title}));
  }
  return std::make_unique<FWPopupMenu>(items.release(), true);
}

void Popup::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 2, kClassName)) return;
  const bool hasLabelWidth = version == 2;
  FWDynamicString storedLabel;
  stream.ReadCString(storedLabel);
  const bool storedShows = stream.ReadByte() != 0;
  const int32_t storedIndex = stream.ReadLong();
  notifiesEveryChoice = stream.ReadByte() != 0;
  const int32_t storedWidth = hasLabelWidth ? stream.ReadShort() : 0;
  menu = ReadMenu(stream);
  Init(GetWindow(), GetBounds(), storedLabel.GetText(), storedIndex, storedShows);
  if (!hasLabelWidth) return;

  // The box stays where it was, with a font of other widths too.
  const int32_t shift = storedWidth - labelWidth;
  FWRect moved = GetBounds();
  moved.left = int16_t(moved.left + shift);
  FWView::SetBounds(moved);
  labelLocation.h = moved.left;
}

void Popup::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 2);
  FWView::Write(stream);
  stream.WriteString(label);
  stream.WriteByte(showsSelection);
  stream.WriteLong(selected);
  stream.WriteByte(notifiesEveryChoice);
  stream.WriteShort(labelWidth);
  stream.WriteLong(CountItems());
  for (int32_t index = 0; index < CountItems(); ++index) stream.WriteString(GetItem(index)->GetTitle());
}
