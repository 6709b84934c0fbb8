#include "framework/controls/tab_control.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/drop_area.h"
#include "framework/controls/pen.h"

static constexpr int32_t kTabHeight = 17;
static constexpr int32_t kRise = 2;  // of the current tab over the others

void TabControl::Init(FWWindow* window, const FWRect& rect, std::span<const std::string_view> titles) {
  SetWindow(window);
  FWView::SetBounds(rect);
  tabs.clear();
  for (const std::string_view title : titles) tabs.emplace_back().title = title;
  SetBranchCount(int32_t(tabs.size()));
  SetBounds(rect);
}

FWView* TabControl::Duplicate(const FWPoint& offset) {
  std::vector<std::string_view> titles;
  for (const Tab& tab : tabs) titles.push_back(tab.title);
  auto* const copy = new TabControl;
  copy->Init(GetWindow(), GetMovedBounds(offset), titles);
  return copy;
}

void TabControl::SetTabsOnTop(bool flag) {
  tabsOnTop = flag;
  SetBounds(GetBounds());
}

// ---- Layout ----

int32_t TabControl::PlaceTabs() {
  const FWRect& bounds = GetBounds();
  const FWTextStyle font = GetWindowFont();
  int32_t widest = 0;
  for (Tab& tab : tabs) widest = std::max(widest, tab.labelWidth = font.MeasureText(tab.title));

  if (tabsOnTop) {
    panel.top += kTabHeight + 1;
    int32_t left = bounds.left + 10;
    for (Tab& tab : tabs) {
      tab.labelLocation.Set(left + 6, bounds.top + 14);
      tab.rect.Set(left, bounds.top, left + tab.labelWidth + 12, bounds.top + kTabHeight);
      left += tab.labelWidth + 16;
    }
    return tabs.empty() ? 0 : tabs.back().rect.right - bounds.left + 10;
  }

  constexpr int32_t kLabelLeft = 9, kLabelGap = 3;  // the panel's edge would cover a letter that touches it
  panel.left += int16_t(kLabelLeft + widest + kLabelGap);
  int32_t top = bounds.top + 5;
  for (Tab& tab : tabs) {
    tab.labelLocation.Set(bounds.left + kLabelLeft, top + 17);
    tab.rect.Set(bounds.left, top, panel.left, top + 25);
    top += 29;
  }
  return 0;
}

void TabControl::SetBounds(const FWRect& rect) {
  constexpr int32_t kLeastHeight = 80;
  FWView::SetBounds(rect);
  panel = rect;
  const int32_t width = std::max(rect.Width(), PlaceTabs());
  const int32_t height = std::max(rect.Height(), kLeastHeight);
  FWView::SetBounds(FWRect(rect.left, rect.top, rect.left + width, rect.top + height));
  if (!holdsLayout) UpdateBranches();
  holdsLayout = false;
  UpdateDropArea();
}

// ---- Switching ----

void TabControl::UpdateDropArea() {
  FWRect strip = GetWindowBounds();
  strip.bottom = int16_t(strip.top + kTabHeight);
  FWUpdateDropArea(*this, *this, strip);
}

void TabControl::VisibilityChanged() {
  FWView::VisibilityChanged();
  UpdateDropArea();
}

int32_t TabControl::FindTab(const FWPoint& point) const {
  for (int32_t index = 0; index < int32_t(tabs.size()); ++index) {
    FWRect rect = tabs[size_t(index)].rect;
    if (index == GetActiveTab()) rect.top = int16_t(rect.top - kRise);
    if (rect.Contains(point)) return index;
  }
  return -1;
}

bool TabControl::SwitchTo(FWPoint point) {
  GlobalToLocal(&point);
  const int32_t before = GetActiveTab();
  SetCurrentBranch(FindTab(point));
  if (GetActiveTab() == before) return false;
  FWRedraw(*this);
  return true;
}

bool TabControl::DoMouseDown(FWEvent& event) {
  const bool hasSwitched = SwitchTo(event.localPoint);
  if (hasSwitched) NotifyControlHit(this);
  return hasSwitched;
}

int32_t TabControl::GGetActiveTab(FWWindow* window, int32_t id, FWView* view) {
  const auto* const control = FWFindControl<TabControl>(window, id, "GGetActiveTab", view);
  return control ? control->GetActiveTab() : 0;
}

// ---- Drawing ----

// An outline with cut corners, light inside at the top and left and dark at the other sides, over a shadow.
void TabControl::DrawPanel(FWDrawContext& context) const {
  const int32_t l = panel.left, t = panel.top, r = panel.right - 4, b = panel.bottom - 4;
  FWPen pen(context);
  pen.Color(9).Line(l + 3, b + 1, r - 1, b + 1).Line(l + 3, b + 2, r, b + 2);
  pen.Line(r + 1, t + 3, r + 1, b - 1).Line(r + 2, t + 3, r + 2, b).Dot(r, b).Dot(r + 1, b).Dot(r, b + 1);

  pen.Color(kFWLight).Line(l + 2, t + 1, r - 2, t + 1).Line(l + 2, t + 2, r - 3, t + 2);
  pen.Line(l + 1, t + 2, l + 1, b - 2).Line(l + 2, t + 2, l + 2, b - 3);
  pen.Color(kFWDark).Line(l + 2, b - 1, r - 2, b - 1).Line(l + 3, b - 2, r - 2, b - 2);
  pen.Line(r - 1, t + 2, r - 1, b - 2).Line(r - 2, t + 3, r - 2, b - 2);
  pen.Color(3).Dot(r - 2, t + 2).Dot(l + 2, b - 2);

  pen.Color(IsDisabled() ? FWGetInterfaceColor(kFWDimmed) : kFWBlack);
  pen.Line(l + 2, t, r - 2, t).To(r, t + 2).To(r, b - 2).To(r - 2, b).To(l + 2, b).To(l, b - 2);
  pen.To(l, t + 2).To(l + 2, t);
}

// Open towards the panel. The current one covers its edge.
void TabControl::DrawTab(FWDrawContext& context, int32_t index) const {
  const bool isCurrent = index == GetActiveTab();
  FWRect rect = tabs[size_t(index)].rect;
  if (!isCurrent) (tabsOnTop ? rect.top : rect.left) += kRise;
  const int32_t l = rect.left, t = rect.top, r = rect.right - 1, b = rect.bottom;
  const FWColor outline = IsDisabled() ? FWGetInterfaceColor(kFWDimmed) : kFWBlack;
  if (isCurrent) {
    FWRect opening = tabsOnTop ? FWRect(l + 1, b, r, b + 4) : FWRect(r, t + 1, r + 4, b - 1);
    context.FillRectWithColor(opening, FWGetInterfaceColor(kFWFace));
  }

  FWPen pen(context);
  if (tabsOnTop) {
    const int32_t end = isCurrent ? b + 2 : b;
    pen.Color(kFWLight).Line(l + 2, t + 1, r - 2, t + 1).Line(l + 1, t + 2, l + 1, end);
    pen.Color(kFWDark).Line(r - 1, t + 2, r - 1, end);
    pen.Color(5).Dot(r - 2, t + 2);
    pen.Color(outline).Line(l, end, l, t + 2).To(l + 2, t).To(r - 2, t).To(r, t + 2).To(r, end);
  } else {
    const int32_t end = isCurrent ? r + 2 : r;
    pen.Color(isCurrent ? kFWDark : kFWLight).Line(l + 2, t + 1, end, t + 1).Line(l + 1, t + 2, l + 1, b - 3);
    pen.Color(isCurrent ? kFWLight : kFWDark).Line(l + 2, b - 2, end, b - 2);
    pen.Color(9).Line(l + 2, b, end, b);
    pen.Color(outline).Line(end, t, l + 2, t).To(l, t + 2).To(l, b - 3).To(l + 2, b - 1).To(end, b - 1);
  }
}

void TabControl::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  for (const Tab& tab : tabs)
    context.DrawLabelText(tab.labelLocation.h, tab.labelLocation.v, tab.title, IsDisabled());
  DrawPanel(context);
  for (int32_t index = 0; index < int32_t(tabs.size()); ++index) DrawTab(context, index);
}

// ---- Window layouts ----

void TabControl::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWBranchingControl::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  stream.Skip(2 * sizeof(int32_t));
  storedFlag = stream.ReadByte() != 0;
  stream.ReadFormat(&panel, "4s", sizeof panel);
  tabsOnTop = stream.ReadByte() != 0;
  tabs.clear();
  for (int32_t count = GetBranchCount(); count > 0; --count) {
    Tab& tab = tabs.emplace_back();
    stream.ReadFormat(&tab.rect, "4s", sizeof tab.rect);
    stream.ReadFormat(&tab.labelLocation, "2s", sizeof tab.labelLocation);
    tab.labelWidth = stream.ReadLong();
    stream.ReadCString(tab.title);
  }
  holdsLayout = true;
  SetBounds(GetBounds());
}

void TabControl::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWBranchingControl::Write(stream);
  stream.WriteLong(0);
  stream.WriteLong(0);
  stream.WriteByte(storedFlag);
  stream.WriteFormat(&panel, "ssss");
  stream.WriteByte(tabsOnTop);
  for (const Tab& tab : tabs) {
    stream.WriteFormat(&tab.rect, "ssss");
    stream.WriteFormat(&tab.labelLocation, "ss");
    stream.WriteLong(tab.labelWidth);
    stream.WriteString(tab.title);
  }
}
