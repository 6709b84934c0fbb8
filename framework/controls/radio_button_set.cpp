#include "framework/controls/radio_button_set.h"

#include <algorithm>

#include "framework/application/events/press_tracker.h"
#include "framework/application/views/shared_images.h"
#include "framework/controls/control_access.h"

static constexpr int32_t kPitch = 14;

void RadioButtonSet::Init(FWWindow* window, const FWPoint& corner, std::span<const std::string_view> titles) {
  SetWindow(window);
  buttons.clear();
  for (const std::string_view title : titles) buttons.emplace_back().title = title;
  SetBounds(FWRect(corner.h, corner.v, 0, 0));
}

// A hit rectangle is one larger than the room of its button, since its edges are no part of it.
void RadioButtonSet::SetBounds(const FWRect& rect) {
  const FWTextStyle font = GetWindowFont();
  widestTitle = 0;
  for (const Button& button : buttons) widestTitle = std::max(widestTitle, font.MeasureText(button.title));

  int32_t top = rect.top;
  for (Button& button : buttons) {
    button.circle.Set(rect.left + 1, top + 1, rect.left + 13, top + 13);
    button.hitRect.Set(rect.left, top, rect.left + widestTitle + 17, top + kPitch + 1);
    button.titleLocation.Set(rect.left + 16, top + 11);
    top += kPitch;
  }
  FWView::SetBounds(FWRect(rect.left, rect.top, rect.left + widestTitle + 16, top));
}

void RadioButtonSet::SetButton(int32_t index) {
  const auto letUseLink = [this](bool flag) {
    if (selected >= 0 && selected < CountButtons())
      FWSetLinkDisabled(*this, buttons[size_t(selected)].linkedView, !flag);
  };
  letUseLink(true);
  selected = std::min(index, CountButtons() - 1);
  letUseLink(false);
}

FWView* RadioButtonSet::Duplicate(const FWPoint& offset) {
  std::vector<std::string_view> titles;
  for (const Button& button : buttons) titles.push_back(button.title);
  const FWRect place = GetMovedBounds(offset);
  auto* const copy = new RadioButtonSet;
  copy->Init(GetWindow(), FWPoint{place.top, place.left}, titles);
  return copy;
}

// ---- Drawing and clicks ----

const ImageBuffer* RadioButtonSet::GetPicture(int32_t index) const {
  const FWSharedImages& pictures = FWGetSharedImages();
  if (IsDisabled()) return pictures.radioDisabled;
  if (index == pressed) return pictures.radioPressed;
  return index == selected ? pictures.radioOn : pictures.radioOff;
}

void RadioButtonSet::Draw(FWDrawContext& context) {
  for (int32_t index = 0; index < CountButtons(); ++index) {
    const Button& button = buttons[size_t(index)];
    context.DrawImageAt(GetPicture(index), button.circle);
    context.DrawLabelText(button.titleLocation.h, button.titleLocation.v, button.title, IsDisabled());
  }
}

bool RadioButtonSet::DoMouseDown(FWEvent& event) {
  FWPoint point = event.localPoint;
  GlobalToLocal(&point);
  const auto hit =
      std::ranges::find_if(buttons, [&](const Button& each) { return each.hitRect.Contains(point); });
  const int32_t index = int32_t(hit - buttons.begin());
  if (hit == buttons.end() || index == selected) return true;

  const auto contains = [&](FWPoint mouse) {
    GlobalToLocal(&mouse);
    return hit->hitRect.Contains(mouse);
  };
  const bool isHit = FWTrackPress(GetWindow(), event.localPoint, contains, [&](bool isPressed) {
    pressed = isPressed ? index : -1;
    FWRedraw(*this);
  });
  pressed = -1;
  if (isHit) SetButton(index);
  FWRedraw(*this);
  if (!isHit) return true;
  NotifyControlHit(this);
  return true;
}

void RadioButtonSet::GSetButton(FWWindow* window, int32_t id, int32_t index, FWDrawContext* context) {
  auto* const set = FWFindControl<RadioButtonSet>(window, id, "GSetButton");
  if (!set) return;
  set->SetButton(index);
  FWRedraw(*set, context);
}

int32_t RadioButtonSet::GGetButton(FWWindow* window, int32_t id, FWView* view) {
  const auto* const set = FWFindControl<RadioButtonSet>(window, id, "GGetButton", view);
  return set ? set->selected : 0;
}

// ---- Window layouts ----

// Places follow from the titles, and links are set by programs; so these are skipped: two rectangles and an
// id for a button, a point for its title.
static constexpr int32_t kStoredRecord = 2 * sizeof(FWRect) + sizeof(int32_t);

void RadioButtonSet::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  buttons.clear();
  for (int32_t count = stream.ReadLong(); count > 0; --count) {
    stream.Skip(kStoredRecord + int32_t(sizeof(FWPoint)));
    stream.ReadCString(buttons.emplace_back().title);
  }
  const int32_t stored = stream.ReadLong();
  reserved = stream.ReadLong();
  stream.ReadLong();  // the widest title
  SetBounds(GetBounds());
  SetButton(stored);
}

void RadioButtonSet::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  stream.WriteLong(CountButtons());
  for (const Button& button : buttons) {
    stream.WriteFormat(&button.circle, "ssss");
    stream.WriteFormat(&button.hitRect, "ssss");
    stream.WriteLong(button.linkedView);
    stream.WriteFormat(&button.titleLocation, "ss");
    stream.WriteString(button.title);
  }
  stream.WriteLong(selected);
  stream.WriteLong(reserved);
  stream.WriteLong(widestTitle);
}
