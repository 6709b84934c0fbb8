#include "pellix/host/dialogs/modal_dialog.h"

#include <vector>

#include "framework/application/events/deferred_deletion.h"
#include "framework/application/events/input.h"
#include "framework/controls/group.h"
#include "framework/controls/outline/list_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/user_control.h"
#include "framework/foundation/objects/weak_reference.h"
#include "framework/foundation/text/exceptions.h"
#include "pellix/host/dialogs/timers.h"
#include "pellix/host/handles.h"

// ---- From a layout ----

// A single column of names.
static void PrepareList(ListBox& list) {
  constexpr uint32_t kAll = 0x3FFFF;
  constexpr uint32_t kOff = kOutlineNoSeparators | kOutlineNoVScroller | kOutlineVScrollerLeft;
  list.SetFlags(kAll & ~kOff);
  list.ClearFlags(kOff);
  list.AddScroller();
}

static bool IsDrawnByPlugin(const FWView& view) {
  const auto* const group = dynamic_cast<const Group*>(&view);
  return group && group->GetStyle() == Group::kDrawnByWindow && group->GetBranchCount() == 0;
}

// Whatever lies in the group stays there.
static void ReplaceByUserControl(FWView& group, Zq_ModalDialog& dialog) {
  auto* const control = new FWUserControl;
  control->SetWindow(&dialog);
  control->SetID(group.GetID());
  control->SetBounds(group.GetBounds());
  control->SetLocation(group.GetLocation());
  while (FWView* const child = group.FirstChild()) {
    child->Remove();
    control->AddLastChild(child);
  }
  FWView* const parent = group.Parent();
  group.DeleteTree();
  parent->AddLastChild(control);
}

static void PrepareControls(Zq_ModalDialog& dialog) {
  constexpr int32_t kVisible = 10, kTotal = 110;  // so that scrollers go from 0 to 100
  std::vector<FWView*> drawnByPlugin;
  PreorderTraversal<FWView> views(dialog.ViewMngr().GetViewTree(), false);
  for (FWView* view = views.First(); view; view = views.Next()) {
    if (auto* const scroller = dynamic_cast<Scroller*>(view)) scroller->SetRange(kVisible, kTotal);
    if (auto* const list = dynamic_cast<ListBox*>(view)) PrepareList(*list);
    if (IsDrawnByPlugin(*view)) drawnByPlugin.push_back(view);
  }
  for (FWView* const group : drawnByPlugin) {
    if (!group->Parent()) throw FWException("a dialog has a control outside its views");
    ReplaceByUserControl(*group, dialog);
  }
}

Zq_ModalDialog::Zq_ModalDialog(const Zq_ResourceFile& resources, int32_t layoutID)
    : resourceStamp(resources.stamp) {
  const FWFirstResourceFile first(resourceStamp);
  if (layoutID <= 0 || !Create(nullptr, layoutID)) throw FWException("a dialog has no layout");
  PrepareControls(*this);
}

Zq_ModalDialog* Zq_ModalDialog::Of(const FWView& control) {
  return dynamic_cast<Zq_ModalDialog*>(control.GetWindow());
}

// ---- Life ----

// The application may have deleted the dialog first, or another function of the plug-in be at work in it.
class Zq_ModalDialog::Deletion : public DeleteEntry {
 public:
  explicit Deletion(Zq_ModalDialog* dialog) : dialog(dialog) {}
  void Delete() override {
    if (dialog && dialog->uses == 0) FWDeleteWindow(dialog.Get());
  }

 private:
  const WeakReference<Zq_ModalDialog> dialog;
};

Zq_ModalDialog::Use::Use(Zq_ModalDialog* dialog) : dialog(dialog) {
  if (dialog) ++dialog->uses;
}

Zq_ModalDialog::Use::~Use() {
  if (dialog && --dialog->uses == 0 && dialog->isDestroyed) new Deletion(dialog);  // the queue owns it
}

void Zq_ModalDialog::Destroy() {
  if (uses == 0) return FWDeleteWindow(this);
  isDestroyed = true;
  SetKind(kKind2);  // others may lie over it
  End(false);
  Hide();
}

void Zq_ModalDialog::ShowModeless() {
  SetKind(kKind2);
  Show();
}

void Zq_ModalDialog::Stop(bool newResult) {
  const Use use(this);
  if (!newResult || ValidateOK(nullptr)) End(newResult);
}

bool Zq_ModalDialog::DoModal() {
  const Use use(this);
  return FWModalDialog::DoModal();
}

bool Zq_ModalDialog::MayEndByItself() const { return Zq_IdleTimer::IsAnyOneShotPending(); }

// ---- What the plug-in is told ----

bool Zq_ModalDialog::ValidateOK(FWView* /*button*/) {
  const Use use(this);
  return !validateFunction || isDestroyed || validateFunction(HandleOf<ZqDialog>(this)) != 0;
}

bool Zq_ModalDialog::FilterKey(FWEvent& event) {
  const Use use(this);
  return keyFilterFunction && keyFilterFunction(HandleOf<ZqDialog>(this), int8_t(event.GetCharacter()),
                                                ConvertMacModifiers(event.modifiers)) != 0;
}

bool Zq_ModalDialog::DoMouseDown(FWEvent& /*event*/) {
  if (!hitFunction) return false;
  const Use use(this);
  hitFunction(HandleOf<ZqDialog>(this));
  return true;
}

bool Zq_ModalDialog::ControlChanged(FWView* view, int32_t /*phase*/) {
  if (dynamic_cast<Popup*>(view)) return true;  // it is hit, too
  const ZqControlFunction hit = SettingsOf(*view).hit;
  if (!hit || isDestroyed) return false;
  const Use use(this);
  FWDrawContext context(this);
  hit(HandleOf<ZqControl>(view), HandleOf<ZqContext>(&context));
  return true;
}

bool Zq_ModalDialog::TellHit(FWView& view) {
  const ControlSettings settings = SettingsOf(view);
  const auto* const list = dynamic_cast<const ListBox*>(&view);
  const int32_t code = list ? list->GetHitPart() : 0;
  if (code == kZqHitWillSelect) return false;

  FWDrawContext context(this);
  const auto control = HandleOf<ZqControl>(&view);
  const auto drawing = HandleOf<ZqContext>(&context);
  if (code == kZqHitTwice) {
    if (settings.doubleClick) settings.doubleClick(control, list->GetItemIndex(list->GetHitNode()), drawing);
    return settings.doubleClick;
  }
  const ZqControlFunction function = code == kZqHitMoved ? settings.reorder : settings.hit;
  if (function) function(control, drawing);
  return function;
}

bool Zq_ModalDialog::ControlHit(FWView* view) {
  const Use use(this);
  if (isDestroyed) return true;
  const bool wasTold = TellHit(*view);
  return isDestroyed || FWModalDialog::ControlHit(view) || wasTold;
}
