#include "framework/application/events/mouse_track.h"
#include "framework/controls/control_access.h"
#include "framework/controls/outline/list_box.h"
#include "pellix/host/dialogs/control_calls.h"
#include "pellix/host/dialogs/control_types.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "pellix/host/geometry.h"

// What all controls have in common.

// ---- Finding them ----

template <class Test>
static FWView* FindView(ZqDialog* dialog, Test test) {
  if (!dialog) return nullptr;
  PreorderTraversal<FWView> views(Behind(dialog)->ViewMngr().GetViewTree(), false);
  FWView* view = views.First();
  while (view && !test(*view)) view = views.Next();
  return view;
}

int32_t Zq_CountControls(ZqDialog* dialog) {
  int32_t count = 0;
  FindView(dialog, [&count](const FWView&) { return ++count < 0; });
  return count;
}

ZqControl* Zq_FindControlByIndex(ZqDialog* dialog, int32_t index) {
  return HandleOf<ZqControl>(FindView(dialog, [&index](const FWView&) { return index-- <= 0; }));
}

ZqControl* Zq_FindControlByID(ZqDialog* dialog, int32_t id) {
  return HandleOf<ZqControl>(FindView(dialog, [id](const FWView& view) { return view.GetID() == id; }));
}

ZqDialog* Zq_GetControlDialog(ZqControl* control) {
  return control ? HandleOf<ZqDialog>(Zq_ModalDialog::Of(*Behind(control))) : nullptr;
}

int32_t Zq_GetControlID(ZqControl* control) { return control ? Behind(control)->GetID() : -1; }
void Zq_SetControlID(ZqControl* control, int32_t id) {
  if (control) Behind(control)->SetID(id);
}

// ---- Place and state ----

void Zq_GetControlBounds(ZqControl* control, ZqRect* out) {
  SetOut(out, control ? FWRectToZqRect(Behind(control)->GetBounds()) : ZqRect());
}

void Zq_SetControlBounds(ZqControl* control, const ZqRect* rect) {
  if (!rect) return;
  With(control, [rect](FWView& view) {
    ChangeControl(view, [&] {
      view.SetBounds(ZqRectToFWRect(*rect));
      auto* const list = dynamic_cast<ListBox*>(&view);
      if (list && list->GetFirstRoot()) list->ScrollToItem(list->GetFirstRoot(), false);
    });
  });
}

void Zq_SetControlVisible(ZqControl* control, int32_t isVisible) {
  With(control, [isVisible](FWView& view) {
    if (view.IsVisible() == (isVisible != 0)) return;
    ChangeControl(view, [&] { view.SetVisible(isVisible != 0); });
    if (!isVisible && view.GetDrawImmediate() && view.Parent()) FWRedraw(*view.Parent());  // what it covered
    if (view.GetWindow()) view.GetWindow()->ViewMngr().CheckKeyView();
  });
}

int32_t Zq_GetControlVisible(ZqControl* control) { return control && Behind(control)->CanBeSeen(); }

int32_t Zq_GetControlEnable(ZqControl* control) { return control && !Behind(control)->IsDisabled(); }
void Zq_SetControlEnable(ZqControl* control, int32_t isEnabled) {
  With(control, [isEnabled](FWView& view) {
    view.SetDisabled(isEnabled == 0);
    RedrawControl(view);
  });
}

// ---- Drawing ----

void Zq_InvalControl(ZqControl* control) { With(control, RedrawControl); }

int32_t Zq_GetControlDrawImmediate(ZqControl* control) {
  return control && Behind(control)->GetDrawImmediate();
}
void Zq_SetControlDrawImmediate(ZqControl* control, int32_t isImmediate) {
  if (control) Behind(control)->SetDrawImmediate(isImmediate != 0);
}

// ---- What their dialog knows of them ----

template <class Result, class Work>
static Result WithSettings(ZqControl* control, Result otherwise, Work work) {
  return With(control, otherwise, [&](const FWView& view) {
    Zq_ModalDialog* const dialog = Zq_ModalDialog::Of(view);
    return dialog ? Result(work(dialog->SettingsOf(view))) : otherwise;
  });
}

using Settings = Zq_ModalDialog::ControlSettings;

intptr_t Zq_GetControlExtraData(ZqControl* control) {
  return WithSettings(control, intptr_t(0), [](const Settings& settings) { return settings.extraData; });
}
void Zq_SetControlExtraData(ZqControl* control, intptr_t data) {
  WithSettings(control, intptr_t(0), [data](Settings& settings) { return settings.extraData = data; });
}

void Zq_SetControlHitFunction(ZqControl* control, ZqControlFunction function) {
  WithSettings(control, false, [function](Settings& settings) { return settings.hit = function; });
}

void Zq_SetListDoubleClickFunction(ZqControl* list, ZqListItemFunction function) {
  WithControl<ListBox>(list, [=](const ListBox&) {
    WithSettings(list, false, [=](Settings& settings) { return settings.doubleClick = function; });
  });
}
void Zq_SetListReorderFunction(ZqControl* list, ZqControlFunction function) {
  WithControl<ListBox>(list, [=](const ListBox&) {
    WithSettings(list, false, [=](Settings& settings) { return settings.reorder = function; });
  });
}

// ---- Keyboard and mouse ----

void Zq_SetKeyControl(ZqControl* control) {
  With(control, [](FWView& view) {
    const ZqControlType type = GetControlType(view);
    if (type != kZqEditText && type != kZqList) return;
    if (Zq_ModalDialog* const dialog = Zq_ModalDialog::Of(view)) dialog->ViewMngr().SetKeyView(&view);
  });
}

ZqControl* Zq_GetKeyControl(ZqDialog* dialog) {
  return dialog ? HandleOf<ZqControl>(Behind(dialog)->ViewMngr().GetKeyView()) : nullptr;
}

int32_t Zq_TrackMouseDown(ZqControl* control, int32_t* x, int32_t* y) {
  return With(control, 0, [=](const FWView& view) {
    Zq_ModalDialog* const dialog = Zq_ModalDialog::Of(view);
    int32_t h = 0, v = 0;
    if (!dialog || !TrackMouseStillDown(dialog, &h, &v)) return 0;
    SetOut(x, h);
    SetOut(y, v);
    return 1;
  });
}
