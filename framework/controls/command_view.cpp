#include "framework/controls/command_view.h"

#include <algorithm>
#include <vector>

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/input.h"
#include "framework/controls/control_access.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/inner_scroller.h"
#include "framework/desktop/message.h"
#include "framework/foundation/text/text.h"

static constexpr int32_t kLineHeight = 12, kFirstBaseline = 11, kIconSize = 16, kMargin = 3,
                         kTextLeft = kMargin + 20;

FWCmdView::FWCmdView() : scroller(std::make_unique<FWInnerScroller>(*this)) { scroller->SetRange(0, 0); }
FWCmdView::~FWCmdView() = default;

void FWCmdView::Init(FWWindow* window, const FWRect& rect) {
  SetWindow(window);
  SetBounds(rect);
}

// The scroller is in no tree, where it would be told.
bool FWCmdView::HandleMessage(Dependable* sender, int32_t message) {
  if (sender == this && message == IsBeingDeleted) SendMessage(scroller.get(), IsBeingDeleted);
  return FWView::HandleMessage(sender, message);
}

void FWCmdView::Read(GlobalSerialStream& stream) {
  FWView::Read(stream);
  scroller->SetWindow(GetWindow());
  SetBounds(GetBounds());
}

void FWCmdView::SetWindow(FWWindow* newWindow) {
  FWView::SetWindow(newWindow);
  scroller->SetWindow(newWindow);
}

// ---- Entries ----

// Several breaks in a row are one, and those at the end none.
static std::vector<std::string_view> LinesOf(std::string_view text) {
  std::vector<std::string_view> lines;
  for (;;) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    lines.push_back(text.substr(0, end));
    const size_t next = text.find_first_not_of("\r\n", end);
    if (next == text.npos) return lines;
    text.remove_prefix(next);
  }
}

void FWCmdView::Entry::SetIcon(int32_t id) {
  if (id != 0) icon.Load(id);
}

int32_t FWCmdView::Entry::CountLines() const { return int32_t(LinesOf(text).size()); }

int32_t FWCmdView::Entry::GetHeight() const {
  const int32_t lines = CountLines();
  return lines == 1 ? kIconSize : 25 + kLineHeight * (lines - 2);
}

int32_t FWCmdView::GetHeight() const {
  return entries.empty() ? 0 : entries.back().top + entries.back().GetHeight() + kMargin;
}

int32_t FWCmdView::TotalLines() const {
  return entries.empty() ? 0 : earlierLines + entries.back().CountLines();
}

void FWCmdView::AddEntry(int32_t iconID, const char* text, const char* secondText) {
  if (text) {
    const int32_t top = GetHeight();
    earlierLines = TotalLines();
    Entry& entry = entries.emplace_back();
    entry.top = top;
    entry.text = text;
    entry.SetIcon(iconID);
  }
  if (secondText && !entries.empty()) entries.back().text += std::string("\n") + secondText;
  ShowEnd();
}

void FWCmdView::UpdateLastEntry(int32_t iconID, const char* text, const char* addedText) {
  if (entries.empty()) return AddEntry(iconID, text, addedText);
  Entry& entry = entries.back();
  entry.SetIcon(iconID);
  if (text) entry.text = text;
  if (addedText) {
    const std::vector<std::string_view> lines = LinesOf(entry.text);
    if (lines.size() > 1) {
      entry.text.resize(size_t(lines.back().data() - entry.text.data()));
    } else {
      entry.text += '\n';
    }
    entry.text += addedText;
  }
  ShowEnd();
}

void FWCmdView::Clear() {
  RemovePanes();
  entries.clear();
  earlierLines = 0;
  ShowEnd();
}

// ---- Scrolling ----

FWRect FWCmdView::GetContentRect() const {
  const FWRect& bounds = GetBounds();
  return FWRect(bounds.left, bounds.top, scroller->GetBounds().left, bounds.bottom);
}

void FWCmdView::SetBounds(const FWRect& rect) {
  constexpr int32_t kScrollerWidth = 11;
  FWView::SetBounds(rect);
  scroller->SetBounds(FWRect(rect.right - kScrollerWidth, rect.top, rect.right, rect.bottom));
  UpdateRange();
  PlacePanes();
}

void FWCmdView::UpdateRange() { scroller->SetRange(GetBounds().Height(), GetHeight()); }

void FWCmdView::ShowEnd() {
  UpdateRange();
  scroller->SetValue(scroller->GetMax());
  ShowScrolled();
}

void FWCmdView::ShowScrolled() {
  PlacePanes();
  FWRedraw(*this);
}

void FWCmdView::ScrollBy(int32_t way) {
  const int32_t before = scroller->GetValue();
  scroller->SetValue(std::clamp(before + way, 0, scroller->GetMax()));
  if (scroller->GetValue() != before) ShowScrolled();
}

// The transcript sticks to the hand.
void FWCmdView::HandScroll(int32_t last) {
  FWSetColorCursor(kFWClosedHand);
  const WeakReference self(this);
  while (FWStillDown() && self) {
    FWPoint mouse;
    GetWindow()->GetMouse(&mouse);
    GlobalToLocal(&mouse);
    ScrollBy(last - mouse.v);
    last = mouse.v;
  }
}

// ---- Drawing ----

void FWCmdView::Draw(FWDrawContext& context) {
  const FWDrawingSaver settings(context);
  scroller->Draw(context);
  FWRect area = GetVisibleRect();
  GlobalToLocalRect(&area);
  if (!area.Intersect(GetContentRect(), &area)) return;
  const FWClipSaver clip(context, &area);
  context.ResetPenMode();
  context.EraseRect(area);
  context.SetForeColor(IsDisabled() ? FWGetInterfaceColor(kFWDimmed) : kFWBlack);

  const int32_t scrolled = scroller->GetValue() - GetBounds().top;
  auto entry = std::ranges::upper_bound(entries, area.top + scrolled, {}, &Entry::top);
  if (entry != entries.begin()) --entry;
  for (; entry != entries.end() && entry->top - scrolled < area.bottom; ++entry)
    DrawEntry(context, *entry, area);
}

void FWCmdView::DrawEntry(FWDrawContext& context, const Entry& entry, const FWRect& area) const {
  const int32_t left = GetBounds().left, top = GetBounds().top + entry.top - scroller->GetValue();
  if (top + kIconSize > area.top)
    context.DrawImageAt(entry.icon.Get(),
                        FWRect(left + kMargin, top, left + kMargin + kIconSize, top + kIconSize));

  FWTextStyle style = GetWindowFont();
  style.style |= FWTextStyle::kBold;
  int32_t baseline = top + kFirstBaseline;
  for (const std::string_view line : LinesOf(entry.text)) {
    if (baseline + kLineHeight > area.top && baseline - kLineHeight < area.bottom) {
      context.SetFont(style);
      context.MoveTo(left + kTextLeft, baseline);
      context.DrawString(line);
    }
    style = GetWindowFont();
    baseline += kLineHeight;
  }
}

// ---- Panes ----

// A field for a reply. It leaves the keys for pages to the transcript.
class FWCmdView::Pane : public EditText {
 public:
  Pane(FWCmdView& view, int32_t index) : view(view), index(index) {}
  bool SetKeyFocus(bool hasFocus) override {
    if (hasFocus) view.activePane = index;
    return EditText::SetKeyFocus(hasFocus);
  }
  bool DoKeyDown(FWEvent& event) override {
    return IsPageKey(event) ? view.DoKeyDown(event) : EditText::DoKeyDown(event);
  }
  bool DoAutoKey(FWEvent& event) override { return view.DoAutoKey(event); }

  static bool IsPageKey(const FWEvent& event) {
    return event.GetCharacter() == key_characters::kPageUp ||
           event.GetCharacter() == key_characters::kPageDown;
  }

 private:
  FWCmdView& view;
  const int32_t index;
};

void FWCmdView::SetPaneText(std::string_view text, int32_t pane) {
  if (!GetWindow()) return;
  if (EditText* const shown = GetPane(pane)) {
    shown->SetText(text);
    return FWRedraw(*shown);
  }
  auto* const made = new Pane(*this, pane);
  made->Init(GetWindow(), FWRect());
  made->SetText(text);
  AddLastChild(made);
  panes[size_t(pane)].Set(made);
  ShowScrolled();
  GetWindow()->ViewMngr().SetKeyView(made);
}

void FWCmdView::RemovePanes() {
  for (const auto& pane : panes) {
    if (pane) pane->DeleteTree();
  }
  FWRedraw(*this);
}

// They share what the last line leaves, but for a least width.
void FWCmdView::PlacePanes() {
  constexpr int32_t kGap = 6, kLeastWidth = 60, kFrame = 3;
  const int32_t count = int32_t(std::ranges::count_if(panes, [](const auto& pane) { return bool(pane); }));
  if (count == 0) return;
  FWTextStyle style = GetWindowFont();
  int32_t baseline = kFirstBaseline, lineWidth = 0;
  if (!entries.empty()) {
    const std::vector<std::string_view> lines = LinesOf(entries.back().text);
    if (lines.size() == 1) style.style |= FWTextStyle::kBold;
    lineWidth = style.MeasureText(lines.back());
    baseline += entries.back().top + kLineHeight * int32_t(lines.size() - 1) - scroller->GetValue();
  }
  const FWRect content = GetContentRect();
  const int32_t right = content.right - kMargin;
  int32_t left = std::min(content.left + kTextLeft + lineWidth + kGap, right - count * (kLeastWidth + kGap));
  const int32_t width = (right - left + kGap) / count - kGap;
  // Far below, it would not fit into the bounds of a view.
  const int32_t top = std::min<int32_t>(
      content.top + baseline - GetWindowFont().GetFontMetrics().ascent - kFrame, content.bottom);
  for (const auto& pane : panes) {
    if (!pane) continue;
    pane->SetBounds(FWRect(left, top, left + width, top));  // as high as its line
    left += width + kGap;
  }
}

// ---- Mouse and keys ----

void FWCmdView::TakeKeyboard() {
  FWViewMngr& views = GetWindow()->ViewMngr();
  FWView* const keyView = views.GetKeyView();
  if (keyView && (keyView == this || keyView->Parent() == this)) return;
  views.SetKeyView(GetActivePane() ? GetActivePane() : static_cast<FWView*>(this));
}

bool FWCmdView::DoMouseDown(FWEvent& event) {
  FWPoint point = event.localPoint;
  GlobalToLocal(&point);
  if (!GetBounds().Contains(point)) return false;
  if (event.IsControl()) {
    NotifyControlHit(this);
    return true;
  }
  TakeKeyboard();
  if (scroller->GetBounds().Contains(point)) {
    scroller->TrackThumb(event.localPoint, [this](Scroller&, int32_t) { ShowScrolled(); });
  } else if (FWIsKeyPressed(desktop::keys::kSpace)) {
    HandScroll(point.v);
  }
  return true;
}

bool FWCmdView::DoKeyDown(FWEvent& event) {
  if (!Pane::IsPageKey(event)) return GetActivePane() && GetActivePane()->DoKeyDown(event);
  const int32_t page = GetBounds().Height() - kLineHeight;
  ScrollBy(event.GetCharacter() == key_characters::kPageUp ? -page : page);
  return true;
}

bool FWCmdView::DoAutoKey(FWEvent& event) {
  const int32_t character = event.GetCharacter();
  const bool isTyping = character == key_characters::kBackspace || character == key_characters::kDelete ||
                        FWIsPrintableChar(char(character));
  return (Pane::IsPageKey(event) || (GetActivePane() && isTyping)) && DoKeyDown(event);
}

bool FWCmdView::SetKeyFocus(bool hasFocus) {
  return GetActivePane() && GetActivePane()->SetKeyFocus(hasFocus);
}

bool FWCmdView::DoCut(FWEvent& event) { return GetActivePane() && GetActivePane()->DoCut(event); }
bool FWCmdView::DoCopy(FWEvent& event) { return GetActivePane() && GetActivePane()->DoCopy(event); }
bool FWCmdView::DoPaste(FWEvent& event) { return GetActivePane() && GetActivePane()->DoPaste(event); }
bool FWCmdView::DoClear(FWEvent& event) { return GetActivePane() && GetActivePane()->DoClear(event); }
bool FWCmdView::DoSelectAll(FWEvent& event) { return GetActivePane() && GetActivePane()->DoSelectAll(event); }
bool FWCmdView::DoSelectNone(FWEvent& event) {
  return GetActivePane() && GetActivePane()->DoSelectNone(event);
}
bool FWCmdView::CanCut() { return GetActivePane() && GetActivePane()->CanCut(); }
bool FWCmdView::CanCopy() { return GetActivePane() && GetActivePane()->CanCopy(); }
bool FWCmdView::CanPaste() { return GetActivePane() && GetActivePane()->CanPaste(); }
bool FWCmdView::CanClear() { return GetActivePane() && GetActivePane()->CanClear(); }
bool FWCmdView::CanSelectAll() { return GetActivePane() && GetActivePane()->CanSelectAll(); }
bool FWCmdView::CanSelectNone() { return GetActivePane() && GetActivePane()->CanSelectNone(); }
