#include "framework/application/views/view.h"

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/input.h"
#include "framework/application/views/view_manager.h"
#include "framework/application/windows/info_popup.h"
#include "framework/application/windows/window.h"

FWView::~FWView() {
  // A window that is on its way out has let go of all its views.
  if (FWWindow::IsLiveWindow(window)) {
    window->ViewMngr().Forget(this);
    window->Forget(this);
  }
  FWEventDispatcher::Forget(this);
}

bool FWView::HandleMessage(Dependable* sender, int32_t message) {
  Dependable::HandleMessage(sender, message);
  if (message == IsBeingDeleted && sender != this) BreakDependancy(sender, this);
  return true;
}

const FWString& FWView::GetName() const {
  static const FWStr<31> name("FWView");
  return name;
}

// ---- Events ----

bool FWView::DoContextClick(FWEvent& /*event*/) {
  NotifyContextHit(this);
  return true;
}

FWEventHandler* FWView::NextHandler(FWEvent& event) {
  if (!window) return nullptr;
  event.localPoint = event.globalPoint;
  window->GlobalToLocal(&event.localPoint);
  return window;
}

bool FWView::MouseLeave() {
  FWSetCursor(kFWArrowCursor);
  return true;
}

bool FWView::ShowHelp() {
  if (help) FWShowInfoPopup(*help);
  return true;
}

bool FWView::NotifyControlChanged(FWView* view, int32_t phase) {
  return GetTarget() && GetTarget()->ControlChanged(view, phase);
}
bool FWView::NotifyControlHit(FWView* view) { return GetTarget() && GetTarget()->ControlHit(view); }
bool FWView::NotifyContextHit(FWView* view) { return GetTarget() && GetTarget()->ControlContextHit(view); }
bool FWView::NotifyHitWithEvent(FWView* view, const FWEvent* event) {
  return GetTarget() && GetTarget()->ControlHitWithEvent(view, event);
}

// ---- Place and state ----

void FWView::SetWindow(FWWindow* newWindow) {
  window = newWindow;
  if (window && window != FWViewMngr::GetLoadingWindow()) {
    tabOrder = window->ViewMngr().GetIDCounter();
    id = window->ViewMngr().TakeID();
  }
  SetTarget(window);
}

void FWView::SetVisible(bool flag) {
  if (flag == visible) return;
  visible = flag;
  VisibilityChanged();
}

void FWView::VisibilityChanged() {
  for (FWView* child = FirstChild(); child; child = child->NextPeer()) {
    if (child->visible) child->VisibilityChanged();
  }
}

bool FWView::AncestorsShown() const {
  const FWView* ancestor = Parent();
  while (ancestor && ancestor->IsVisible()) ancestor = ancestor->Parent();
  return !ancestor && window && window->IsVisible();
}

bool FWView::HasDisabledAncestor() const {
  const FWView* ancestor = Parent();
  while (ancestor && !ancestor->IsDisabled()) ancestor = ancestor->Parent();
  return ancestor;
}

bool FWView::IsUsable() const { return CanBeSeen() && !IsDisabled() && !HasDisabledAncestor(); }

void FWView::AddToTabList() {
  inTabList = true;
  if (window) window->ViewMngr().AddToTabList(this);
}

template <class Visit>
void FWView::VisitWindow(Visit visit) {
  PreorderTraversal<FWView> views(window ? window->ViewMngr().GetViewTree() : nullptr, false);
  for (FWView* view = views.First(); view; view = views.Next()) visit(*view);
}

void FWView::SetDefaultButton() {
  VisitWindow([](FWView& view) { view.isDefaultButton = false; });
  isDefaultButton = true;
}

void FWView::SetCancelButton() {
  VisitWindow([](FWView& view) { view.isCancelButton = false; });
  isCancelButton = true;
}

// ---- Coordinates ----

FWPoint FWView::GetParentOffset() const {
  FWPoint offset;
  for (const FWView* ancestor = Parent(); ancestor; ancestor = ancestor->Parent()) {
    offset.Offset(ancestor->location.h, ancestor->location.v);
  }
  return offset;
}

void FWView::GlobalToLocal(FWPoint* point) const {
  const FWPoint offset = GetParentOffset();
  point->Offset(-offset.h, -offset.v);
}

void FWView::LocalToGlobal(FWPoint* point) const {
  const FWPoint offset = GetParentOffset();
  point->Offset(offset.h, offset.v);
}

void FWView::GlobalToLocalRect(FWRect* rect) const {
  const FWPoint offset = GetParentOffset();
  rect->Offset(-offset.h, -offset.v);
}

void FWView::LocalToGlobalRect(FWRect* rect) const {
  const FWPoint offset = GetParentOffset();
  rect->Offset(offset.h, offset.v);
}

FWRect FWView::GetWindowBounds() const {
  FWRect rect = GetBounds();
  LocalToGlobalRect(&rect);
  return rect;
}

FWRect FWView::GetVisibleRect() const {
  if (!window) return {};
  FWRect rect = window->GetContentRect();
  for (const FWView* ancestor = Parent(); ancestor && ancestor->Parent(); ancestor = ancestor->Parent()) {
    FWRect content = ancestor->GetContentRect();
    ancestor->LocalToGlobalRect(&content);
    rect.Intersect(content, &rect);
  }
  return rect;
}

FWRect FWView::GetMovedBounds(const FWPoint& offset) const {
  FWRect rect = GetBounds();
  rect.Offset(offset.h, offset.v);
  return rect;
}

// ---- Drawing ----

FWRect FWView::GetDrawnRect() const {
  constexpr int32_t kReach = 2;  // of letters and their shadows
  FWRect rect = GetBounds();
  rect.Expand(kReach);
  return rect;
}

void FWView::DrawClipped(FWDrawContext& context) {
  const FWClipSaver clip(context, nullptr);
  const FWOriginSaver origin(context);
  const FWRect visibleRect = GetVisibleRect();
  context.SetOrigin({});
  context.SetClip(&visibleRect);
  context.SetOrigin(GetParentOffset());
  Draw(context);
}

void FWView::Invalidate() {
  FWRect rect = GetDrawnRect();
  LocalToGlobalRect(&rect);
  if (window) window->InvalRect(&rect);
}

FWTextStyle FWView::GetWindowFont() const { return window ? window->GetFont() : FWTextStyle(); }

// ---- The tree ----

static FWView* FindLastLeaf(FWView* view) {
  while (FWView* const last = view->LastChild()) view = last;
  return view;
}

void FWView::DeleteChildren() {
  for (FWView* view = FindLastLeaf(this); view != this;) {
    FWView* const before = view->PreviousPeer();
    FWView* const next = before ? FindLastLeaf(before) : view->Parent();
    view->Remove();
    Dependable::Delete(view);
    view = next;
  }
}

void FWView::DeleteTree() {
  DeleteChildren();
  Remove();
  Dependable::Delete(this);
}
