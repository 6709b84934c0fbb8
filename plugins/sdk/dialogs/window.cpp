#include "plugins/sdk/dialogs/window.h"

#include <algorithm>

#include "plugins/sdk/dialogs/control_access.h"
#include "plugins/sdk/resource_file.h"

namespace plugins {

// ---- Place and size ----

WindowSize PluginGetMonitorSize() {
  ZqRect monitor = {};
  Zq_GetMonitorBounds(&monitor);
  return {monitor.right, monitor.bottom};
}

WindowSize CZqU_Win::GetClientSize() const {
  int32_t width = 0, height = 0, frameX = 0, frameY = 0;
  Zq_GetDialogSize(dialog, &width, &height);
  Zq_GetDialogFrameOffset(dialog, &frameX, &frameY);
  return {width - frameX, height - frameY};
}

void CZqU_Win::SetClientSize(WindowSize size) const {
  int32_t frameX = 0, frameY = 0;
  Zq_GetDialogFrameOffset(dialog, &frameX, &frameY);
  Zq_SetDialogSize(dialog, size.width + frameX, size.height + frameY);
}

void CZqU_Win::PlaceOnMonitor(double fractionX, double fractionY) const {
  ZqRect monitor = {};
  Zq_GetMonitorBounds(&monitor);
  int32_t width = 0, height = 0;
  Zq_GetDialogSize(dialog, &width, &height);
  const auto x = int32_t(monitor.left + (monitor.right - monitor.left) * fractionX) - width / 2;
  const auto y = int32_t(monitor.bottom - (monitor.bottom - monitor.top) * fractionY) - height / 2;
  Zq_MoveDialog(dialog, std::max(x, monitor.left), std::max(y, monitor.top));
}

// ---- Life ----

static int32_t FilterKey(ZqDialog* dialog, int32_t character, int32_t modifiers) {
  CZqU_Window* const window = CZqU_Window::Of(dialog);
  if (!window) return 0;
  window->reportedModifiers = uint32_t(modifiers);
  return window->KeyFilter(character, modifiers);
}

CZqU_Window::CZqU_Window(int32_t layoutId, const char* title) {
  const PluginOpenedResources resources;
  dialog = Zq_MakeDialog(PluginResources(), layoutId);
  if (!dialog) return;
  Adopt();
  PlaceOnMonitor(0.5, 0.5);
  if (title) Zq_SetDialogTitle(dialog, title);
}

CZqU_Window::~CZqU_Window() {
  if (dialog) Zq_DestroyDialog(dialog);
}

void CZqU_Window::Adopt() {
  Zq_SetDialogExtraData(dialog, reinterpret_cast<intptr_t>(this));
  Zq_SetDialogKeyFilterFunction(dialog, FilterKey);
}

CZqU_Window* CZqU_Window::Of(ZqDialog* dialog) {
  return reinterpret_cast<CZqU_Window*>(Zq_GetDialogExtraData(dialog));
}

void CZqU_Window::Attach(ZqDialog* other, const char* title) {
  dialog = other;
  Adopt();
  WriteAll();
  HookItems();
  if (title) Zq_SetDialogTitle(dialog, title);
}

bool CZqU_Window::Run() {
  if (!dialog) return false;
  WriteAll();
  HookItems();
  const bool isConfirmed = Zq_ExecuteDialog(dialog);
  if (isConfirmed) ReadAll();
  return isConfirmed;
}

// ---- What happens in it ----

template <class Action>
void CZqU_Window::ForEachItem(Action action) {
  const int32_t count = Zq_CountControls(dialog);
  for (int32_t i = 0; i < count; ++i) {
    ZqControl* const control = Zq_FindControlByIndex(dialog, i);
    action(control, Zq_GetControlID(control));
  }
}

static void HitItem(ZqControl* control, ZqContext*) {
  CZqU_Window* const window = CZqU_Window::Of(Zq_GetControlDialog(control));
  if (window) window->ItemHit(Zq_GetControlID(control));
}

static int32_t FilterText(ZqControl* field, const char* text) {
  CZqU_Window* const window = CZqU_Window::Of(Zq_GetControlDialog(field));
  const RangeValue range = window ? window->GetItemRange(Zq_GetControlID(field)) : RangeValue();
  return range && range.Validate(text);
}

void CZqU_Window::HookItems() {
  ForEachItem([&](ZqControl* control, int32_t itemId) {
    if (!IsUserControl(control)) Zq_SetControlHitFunction(control, HitItem);
    if (GetItemRange(itemId).NeedsFilter()) Zq_SetEditTextFilter(control, kZqOwnFilter, FilterText);
  });
}

void CZqU_Window::ItemHit(int32_t itemId) {
  if (itemId == 1 || itemId == 2) Zq_StopDialog(dialog, itemId == 1);
}

int32_t CZqU_Window::KeyFilter(int32_t character, int32_t) {
  constexpr int32_t kEnter = 3, kReturn = 13, kEscape = 27;
  if (character != kEnter && character != kReturn && character != kEscape) return 0;
  const int32_t button = character == kEscape ? 2 : 1;
  if (Zq_GetControlEnable(Find(button))) ItemHit(button);
  return 1;
}

void CZqU_Window::PollModifiers() {
  const uint32_t changed = modifiers ^ reportedModifiers;
  modifiers = reportedModifiers;
  if (changed) ModifiersChanged(changed);
}

// ---- Variables ----

void CZqU_Window::WriteAll() {
  ForEachItem([&](ZqControl*, int32_t itemId) { WriteItem(itemId); });
}

void CZqU_Window::ReadAll() {
  ForEachItem([&](ZqControl*, int32_t itemId) { ReadItem(itemId); });
}

void CZqU_Window::WriteItem(int32_t itemId) {
  const RangeValue range = GetItemRange(itemId);
  ZqControl* const control = Find(itemId);
  if (!range || !control) return;
  range.WriteToControl(control);
  if (IsTextItem(control)) shownTexts[itemId] = PluginGetControlText(control);
}

void CZqU_Window::ShowText(int32_t itemId, std::string_view text) {
  PluginSetControlText(Find(itemId), text);
  shownTexts[itemId] = PluginGetControlText(Find(itemId));
}

void CZqU_Window::ReadItem(int32_t itemId) {
  const RangeValue range = GetItemRange(itemId);
  ZqControl* const control = Find(itemId);
  if (!range || !control) return;
  if (IsTextItem(control)) {
    std::string text = PluginGetControlText(control);
    std::string& shown = shownTexts[itemId];
    if (text == shown) return;
    shown = std::move(text);
  }
  range.ReadFromControl(control);
}

// ---- The grip ----

namespace {

struct Place {
  int32_t x = 0, y = 0;
  bool operator==(const Place&) const = default;
};

}  // namespace

static Place MiddleOf(ZqControl* control) {
  ZqRect bounds = {};
  Zq_GetControlBounds(control, &bounds);
  return {(bounds.left + bounds.right) / 2, (bounds.top + bounds.bottom) / 2};
}

WindowSize PluginLimitSize(WindowSize size, const std::optional<WindowSize>& least,
                           const std::optional<WindowSize>& most) {
  const WindowSize monitor = PluginGetMonitorSize();
  size = {std::min(size.width, monitor.width - 10), std::min(size.height, monitor.height - 10)};
  if (least) size = {std::max(size.width, least->width), std::max(size.height, least->height)};
  if (most) size = {std::min(size.width, most->width), std::min(size.height, most->height)};
  return size;
}

static void MoveAndDraw(ZqControl* control, int32_t dx, int32_t dy) {
  ZqRect bounds = {};
  Zq_GetControlBounds(control, &bounds);
  const ZqRect moved{bounds.left + dx, bounds.top + dy, bounds.right + dx, bounds.bottom + dy};
  Zq_SetControlBounds(control, &moved);
  const bool isImmediate = Zq_GetControlDrawImmediate(control);
  if (!isImmediate) Zq_SetControlDrawImmediate(control, 1);
  Zq_InvalControl(control);
  if (!isImmediate) Zq_SetControlDrawImmediate(control, 0);
}

void CZqU_Window::TrackSizeGrip(int32_t itemId, std::optional<WindowSize> least,
                                std::optional<WindowSize> most, bool keepSquare) {
  ZqControl* const grip = Find(itemId);
  Place mouse, last;
  if (!Zq_TrackMouseDown(grip, &last.x, &last.y)) return;
  const WindowSize start = GetClientSize();
  while (Zq_TrackMouseDown(grip, &mouse.x, &mouse.y)) {
    if (mouse == last) continue;
    last = mouse;
    const Place middle = MiddleOf(grip);
    int32_t dx = mouse.x - middle.x, dy = mouse.y - middle.y;
    if (keepSquare && !(modifiers & kShift)) dx = dy = std::min(dx, dy);
    const WindowSize size = GetClientSize();
    const WindowSize wanted = PluginLimitSize({size.width + dx, size.height + dy}, least, most);
    dx = (wanted.width - size.width) / 2 * 2;
    dy = (wanted.height - size.height) / 2 * 2;
    if (dx == 0 && dy == 0) continue;
    SetClientSize({size.width + dx, size.height + dy});
    MoveAndDraw(grip, dx, dy);
  }
  const WindowSize end = GetClientSize();
  if (end.width != start.width || end.height != start.height) {
    Resized(end.width - start.width, end.height - start.height);
  }
}

}  // namespace plugins
