#include "framework/application/views/view_manager.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "common/four_char_code.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/input.h"
#include "framework/application/views/container_views.h"
#include "framework/application/views/window_layout.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/resources/resources.h"

static struct { FWWindow* window = nullptr; } loading;

FWWindow* FWViewMngr::GetLoadingWindow() { return loading.window; }

FWViewMngr::FWViewMngr(FWWindow* window) : window(window) {}

FWViewMngr::~FWViewMngr() {
  DeleteTree();
  if (loading.window == window) loading.window = nullptr;
}

// In preorder, until one answers true, which is the result.
template <class Test>
static FWView* FindView(FWView* root, Test test) {
  PreorderTraversal<FWView> views(root, false);
  FWView* view = views.First();
  while (view && !test(*view)) view = views.Next();
  return view;
}

template <class Visit>
static void VisitViews(FWView* root, Visit visit) {
  FindView(root, [&](FWView& view) {
    visit(view);
    return false;
  });
}

bool FWViewMngr::HandleMessage(Dependable* sender, int32_t message) {
  Dependable::HandleMessage(sender, message);
  if (message == IsBeingDeleted && sender == this) {
    VisitViews(root, [](FWView& view) { SendMessage(&view, IsBeingDeleted); });
  }
  return true;
}

// ---- The tree ----

void FWViewMngr::DeleteTree() {
  keyView = nullptr;
  tabList.clear();
  if (FWView* const tree = std::exchange(root, nullptr)) tree->DeleteTree();
}

void FWViewMngr::Forget(FWView* view) {
  std::erase(tabList, view);
  if (view == root) root = nullptr;
  if (view == keyView) SetKeyView(nullptr);
}

bool FWViewMngr::MakeEmptyTree() {
  constexpr int32_t kEmptyLayout = 1000;
  DeleteTree();
  idCounter = layoutID = kEmptyLayout;
  root = new ParentWindow;
  root->SetWindow(window);
  root->SetBounds(window->GetContentRect());
  return true;
}

bool FWViewMngr::LoadFromResource(int32_t newLayoutID) {
  if (newLayoutID != int16_t(newLayoutID)) return false;
  const FWResourceBuffer resource(FourCC("WINT"), int16_t(newLayoutID));
  if (!resource.GetData()) return false;
  FWWindow* const loadedBefore = std::exchange(loading.window, window);
  try {
    GlobalSerialStream stream(resource.GetData(), resource.GetSize(), 1);
    TakeLayout(FWWindowLayout::Read(stream), stream);
  } catch (const FWStreamException&) {
    loading.window = loadedBefore;
    return false;
  }
  layoutID = newLayoutID;
  return true;
}

void FWViewMngr::TakeLayout(FWWindowLayout layout, GlobalSerialStream& stream) {
  const bool isFirstTime = !root;
  DeleteTree();
  idCounter = layout.lastID;
  std::vector<FWView*> views;
  for (auto& view : layout.views) views.push_back(view.release());
  root = views[0];
  std::ranges::copy_if(views, std::back_inserter(tabList), &FWView::IsInTabList);
  std::ranges::stable_sort(tabList, {}, &FWView::GetTabOrder);
  std::for_each(views.rbegin(), views.rend(), [&](FWView* view) { view->ResolveReferences(stream); });
  keyView = tabList.empty() ? nullptr : tabList[0];
  focusPending = true;
  FitWindow(isFirstTime);
  HideViews();
}

void FWViewMngr::FitWindow(bool isFirstTime) {
  FWRect rect = root->GetBounds();
  if (isFirstTime) {
    rect.CenterIn(FWGetMainScreenBounds());
    window->MoveTo(rect.left, rect.top);
  }
  const int32_t border = window->GetFrameOffsetH(), title = window->GetFrameOffsetV();
  window->SetSize(rect.Width() + 2 * border, rect.Height() + title + border);
  window->RecordUserState();
}

FWView* FWViewMngr::FindViewByID(int32_t id) const {
  return FindView(root, [id](const FWView& view) { return view.GetID() == id; });
}

FWView* FWViewMngr::FindFlagged(bool FWView::*flag) const {
  return FindView(root, [flag](const FWView& view) { return view.*flag; });
}
FWView* FWViewMngr::GetDefaultButton() const { return FindFlagged(&FWView::isDefaultButton); }
FWView* FWViewMngr::GetCancelButton() const { return FindFlagged(&FWView::isCancelButton); }

void FWViewMngr::SetViewDisabled(int32_t id, bool flag, FWView* view) {
  if (!view) view = FindViewByID(id);
  if (!view || view->IsDisabled() == flag) return;
  view->SetDisabled(flag);
  view->Invalidate();
}

void FWViewMngr::ShowViews() {
  if (root) root->SetVisible(true);
}
void FWViewMngr::HideViews() {
  if (root) root->SetVisible(false);
}

// ---- Typing ----

static bool CanBeTypedInto(const FWView* view) { return view && view->CanBeSeen() && !view->IsDisabled(); }

void FWViewMngr::AddToTabList(FWView* view) {
  if (std::ranges::find(tabList, view) == tabList.end()) tabList.push_back(view);
}

void FWViewMngr::SetKeyView(FWView* view) {
  if (keyView && keyView != view) keyView->SetKeyFocus(false);
  keyView = view;
  if (keyView) keyView->SetKeyFocus(true);
  window->KeyViewChanged(view);
}

void FWViewMngr::FinishTyping() {
  if (keyView) keyView->FinishTyping();
}

void FWViewMngr::CheckKeyView() {
  if (keyView && !keyView->CanBeSeen()) SetKeyView(nullptr);
}

// To the next view that can be typed into. After a full turn all stays as it is.
void FWViewMngr::MoveKeyView(bool isBackwards) {
  const size_t count = tabList.size(), step = isBackwards ? count - 1 : 1;
  const auto current = std::ranges::find(tabList, keyView);
  const bool hasStart = current != tabList.end();
  size_t place = hasStart ? size_t(current - tabList.begin()) + step : 0;
  for (size_t left = hasStart ? count - 1 : count; left > 0; --left, place += step) {
    FWView* const view = tabList[place % count];
    if (CanBeTypedInto(view)) return SetKeyView(view);
  }
}

// False when that has closed the window.
static bool EndTyping(FWWindow* window) {
  window->SetKeyTarget(nullptr);
  return FWWindow::IsLiveWindow(window);
}

FWView* FWViewMngr::HandleKey(FWEvent& event) {
  if (window->FilterKey(event)) return nullptr;
  const int32_t character = event.GetCharacter();
  if (character == key_characters::kReturn && !EndTyping(window)) return nullptr;
  if (character != key_characters::kTab || event.IsCommand()) return keyView;
  FinishTyping();
  MoveKeyView(event.IsShift());
  return CanBeTypedInto(keyView) ? keyView : nullptr;
}

// ---- Events ----

FWView* FWViewMngr::HitTest(const FWPoint& point, bool includeDisabled) const {
  FWView* best = nullptr;
  for (FWView* view = root ? root->FirstChild() : nullptr; view;) {
    FWPoint local = point;
    view->GlobalToLocal(&local);
    const bool isHit = view->CanBeSeen() && view->Contains(local) && (includeDisabled || !view->IsDisabled());
    if (!isHit) {
      view = view->NextPeer();
      continue;
    }
    if (view->AcceptsHits()) {
      best = view;
      if (view->StopsHitSearch()) break;
    }
    view = view->FirstChild();
  }
  return best;
}

void FWViewMngr::GivePendingFocus() {
  if (std::exchange(focusPending, false) && keyView) keyView->SetKeyFocus(true);
}

// A field that is pressed is typed into next. A press beside all views ends typing.
FWView* FWViewMngr::HandlePress(const FWEvent& event) {
  if (!EndTyping(window)) return nullptr;
  FWView* const hit = HitTest(event.localPoint, false);
  if (hit && hit == keyView) return hit;
  FinishTyping();
  if (!hit || hit->IsInTabList()) SetKeyView(hit);
  return hit;
}

// It changes nobody who is typed into: it can lie anywhere, as where a selection ends or a dialog was.
FWView* FWViewMngr::HandleRelease(const FWEvent& event) {
  return EndTyping(window) ? HitTest(event.localPoint, false) : nullptr;
}

FWView* FWViewMngr::HandleEvent(FWEvent& event) {
  GivePendingFocus();
  switch (event.GetType()) {
    case FWEvent::kMouseDown:
      return HandlePress(event);
    case FWEvent::kMouseUp:
      return HandleRelease(event);
    case FWEvent::kKeyDown:
    case FWEvent::kAutoKey:
      return HandleKey(event);
    case FWEvent::kKeyUp:
      return keyView;
    default:
      return nullptr;
  }
}

// ---- Drawing ----

// A filled corner at each corner of the view.
static void DrawMarks(FWDrawContext& context, const FWView& view, const FWColor& color) {
  constexpr int32_t kMarkSize = 5;
  const FWRect rect = view.GetWindowBounds();
  const int32_t width = std::min(rect.Width(), kMarkSize), height = std::min(rect.Height(), kMarkSize);
  for (const int32_t left : {int32_t(rect.left), rect.right - width}) {
    for (const int32_t top : {int32_t(rect.top), rect.bottom - height}) {
      context.FillRectWithColor(FWRect(left, top, left + width, top + height), color);
    }
  }
}

void FWViewMngr::Draw(FWDrawContext& context) {
  DrawTree(context, root);
  GivePendingFocus();
}

void FWViewMngr::DrawTree(FWDrawContext& context, FWView* view) {
  if (view && view->AncestorsShown()) DrawViews(context, view, false);
}

// What lies in a disabled view looks disabled too.
void FWViewMngr::DrawViews(FWDrawContext& context, FWView* tree, bool isDimmed) {
  const FWDrawingSaver saver(context);
  PreorderTraversal<FWView> views(tree, false);
  for (FWView* view = views.First(); view; view = views.Next()) {
    if (!view->IsVisible()) {
      views.Pop();
      continue;
    }
    const bool isDisabled = view->IsDisabled();
    if (isDisabled && !isDimmed) {
      DrawViews(context, view, true);
      views.Pop();
      continue;
    }
    if (isDimmed) view->SetDisabled(true);
    FWRect drawn = view->GetDrawnRect();
    view->LocalToGlobalRect(&drawn);
    if (context.NeedsDrawing(drawn)) view->DrawClipped(context);
    if (isDimmed) view->SetDisabled(isDisabled);
    if (view->marked) DrawMarks(context, *view, kFWBlack);
  }
}

// ---- Layout tools ----

void FWViewMngr::RenumberViews() {
  idCounter = 1;
  VisitViews(root, [this](FWView& view) { view.SetID(TakeID()); });
}

void FWViewMngr::ResetViews() {
  VisitViews(root, [](FWView& view) { view.ResetValue(); });
}

void FWViewMngr::MarkView(FWDrawContext& context, FWView* view) {
  if (view == root || view->marked) return;
  view->marked = true;
  DrawMarks(context, *view, kFWBlack);
}

void FWViewMngr::UnmarkView(FWDrawContext& context, FWView* view) {
  if (!view->marked) return;
  view->marked = false;
  DrawMarks(context, *view, FWGetInterfaceColor(kFWFace));
  view->DrawClipped(context);
}

void FWViewMngr::UnmarkAll(FWDrawContext& context) {
  VisitViews(root, [&](FWView& view) { UnmarkView(context, &view); });
}

FWView* FWViewMngr::FindContainer(const FWRect& rect) const {
  FWView* container = root;
  PreorderTraversal<FWView> views(root, false);
  for (FWView* view = views.First(); view; view = views.Next()) {
    if (view->IsVisible() && view->GetWindowBounds().ContainsRect(rect)) {
      if (view->IsContainer()) container = view;
    } else if (view != root) {
      views.Pop();
    }
  }
  return container;
}

void FWViewMngr::AddView(FWView* view) {
  const FWRect rect = view->GetBounds();
  FWView* const container = FindContainer(rect);
  if (!container) return;
  if (view->GetID() == 0) view->SetID(TakeID());
  if (view->IsContainer()) {
    const auto pages = dynamic_cast<FWBranchingControl*>(view);
    FWView* const inside = pages && pages->GetCurrentBranch() ? pages->GetCurrentBranch() : view;
    for (FWView *child = container->FirstChild(), *next; child; child = next) {
      next = child->NextPeer();
      if (!rect.ContainsRect(child->GetWindowBounds())) continue;
      child->Remove();
      inside->AddLastChild(child);
    }
  }
  container->AddLastChild(view);
  FWRect local = rect;
  view->GlobalToLocalRect(&local);
  view->SetBounds(local);
}
