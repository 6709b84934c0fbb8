#include "framework/application/menus/menu_resources.h"
#include "pellix/host/calls.h"
#include "pellix/host/dialogs/modal_dialog.h"

// ---- Life ----

ZqDialog* Zq_MakeDialog(ZqResourceFile* resources, int32_t id) {
  return With<ZqResourceFile, ZqDialog*>(resources, nullptr, [id](const Zq_ResourceFile& file) {
    return HandleOf<ZqDialog>(new Zq_ModalDialog(file, id));
  });
}

void Zq_DestroyDialog(ZqDialog* dialog) { With(dialog, &Zq_ModalDialog::Destroy); }

int32_t Zq_ExecuteDialog(ZqDialog* dialog) { return With(dialog, 0, &Zq_ModalDialog::DoModal); }

void Zq_StopDialog(ZqDialog* dialog, int32_t ok) {
  With(dialog, [ok](Zq_ModalDialog& window) { window.Stop(ok != 0); });
}

void Zq_ShowDialogModeless(ZqDialog* dialog) { With(dialog, &Zq_ModalDialog::ShowModeless); }
void Zq_HideDialogModeless(ZqDialog* dialog) { With(dialog, &Zq_ModalDialog::Hide); }

// ---- Title and place ----

void Zq_SetDialogTitle(ZqDialog* dialog, const char* title) {
  if (title) With(dialog, [title](Zq_ModalDialog& window) { window.SetTitle(title); });
}

void Zq_MoveDialog(ZqDialog* dialog, int32_t x, int32_t y) {
  With(dialog, [=](Zq_ModalDialog& window) { window.MoveTo(x, y); });
}

void Zq_GetDialogPosition(ZqDialog* dialog, int32_t* x, int32_t* y) {
  if (x && y) With(dialog, [=](const Zq_ModalDialog& window) { window.GetPosition(x, y); });
}

void Zq_SetDialogSize(ZqDialog* dialog, int32_t width, int32_t height) {
  With(dialog, [=](Zq_ModalDialog& window) { window.SetSize(width, height); });
}

void Zq_GetDialogSize(ZqDialog* dialog, int32_t* width, int32_t* height) {
  if (!width || !height) return;
  With(dialog, [=](const Zq_ModalDialog& window) {
    const FWRect bounds = window.GetClientBounds();
    *width = bounds.Width();
    *height = bounds.Height();
  });
}

void Zq_GetDialogFrameOffset(ZqDialog* dialog, int32_t* x, int32_t* y) {
  SetOut(x, dialog ? Behind(dialog)->GetFrameOffsetH() : 0);
  SetOut(y, dialog ? Behind(dialog)->GetFrameOffsetV() : 0);
}

// ---- What the plug-in keeps there ----

intptr_t Zq_GetDialogExtraData(ZqDialog* dialog) { return dialog ? Behind(dialog)->extraData : 0; }
void Zq_SetDialogExtraData(ZqDialog* dialog, intptr_t data) {
  if (dialog) Behind(dialog)->extraData = data;
}

void Zq_SetDialogHitFunction(ZqDialog* dialog, ZqDialogFunction function) {
  if (dialog) Behind(dialog)->hitFunction = function;
}
void Zq_SetDialogKeyFilterFunction(ZqDialog* dialog, ZqKeyFilterFunction function) {
  if (dialog) Behind(dialog)->keyFilterFunction = function;
}
void Zq_SetDialogValidateFunction(ZqDialog* dialog, ZqValidateFunction function) {
  if (dialog) Behind(dialog)->validateFunction = function;
}

// ---- Menus ----

int32_t Zq_PopupMenuTrack(ZqDialog* dialog, int32_t menu, int32_t itemAtPoint, int32_t checkedItem,
                          const int16_t* x, const int16_t* y) {
  return With(dialog, 0, [=](const Zq_ModalDialog& window) {
    FWPoint point;
    window.GetMouse(&point);
    if (x) point.h = *x;
    if (y) point.v = *y;
    window.LocalToGlobal(&point);
    const FWFirstResourceFile first(window.GetResourceStamp());
    return PopupMenuTrack(menu, itemAtPoint, checkedItem, &point);
  });
}
