#include "framework/controls/outline/list_box.h"
#include "pellix/host/dialogs/control_calls.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "pellix/host/texts_out.h"

static constexpr int32_t kStyleBits = 0x1F;

// For calls about one row of a list. Without that row nothing happens.
template <class Result, class Work>
static Result WithRow(ZqControl* list, int32_t index, Result otherwise, Work work) {
  return WithControl<ListBox>(list, otherwise, [&](const ListBox& listBox) {
    ListBoxItem* const row = listBox.GetItem(index);
    return row ? Result(work(*row)) : otherwise;
  });
}

template <class Work>
static void WithRow(ZqControl* list, int32_t index, Work work) {
  WithControl<ListBox>(list, [&](ListBox& listBox) {
    if (ListBoxItem* const row = listBox.GetItem(index)) work(*row);
  });
}

// ---- Rows ----

int32_t Zq_CountListItems(ZqControl* list) {
  return WithControl<ListBox>(list, 0, [](const ListBox& listBox) { return listBox.CountItems(); });
}

static void SetFlags(ListBoxItem& row, int32_t flags, int32_t mask) {
  if (mask & kZqRowSelected) row.SetSelected(flags & kZqRowSelected);
  if (mask & kZqFirstToggle) row.SetColumn2(flags & kZqFirstToggle);
  if (mask & kZqSecondToggle) row.SetColumn1(flags & kZqSecondToggle);
}

int32_t Zq_InsertListItem(ZqControl* list, int32_t index, const char* text) {
  if (!text) return 0;
  return WithControl<ListBox>(list, 0, [=](ListBox& listBox) {
    listBox.InsertItem(index, 0, text);
    return listBox.ScrollToItem(listBox.GetFirstRoot(), false);
  });
}

int32_t Zq_InsertListItemEx(ZqControl* list, int32_t index, const char* text, int32_t id, int32_t flags,
                            int32_t style, ZqImage* icon) {
  if (!text) return 0;
  return WithControl<ListBox>(list, 0, [=](ListBox& listBox) {
    ListBoxItem* const row = listBox.InsertItem(index, id, text, Behind(icon));
    SetFlags(*row, flags, ~0);
    row->SetStyle(uint8_t(style & kStyleBits));
    return listBox.ScrollToItem(row, false);
  });
}

void Zq_RemoveListItem(ZqControl* list, int32_t index) {
  WithControl<ListBox>(list, [index](ListBox& listBox) {
    listBox.RemoveItem(index);
    RedrawControl(listBox);
  });
}

int32_t Zq_ScrollList2Item(ZqControl* list, int32_t index) {
  return WithControl<ListBox>(list, 0, [index](ListBox& listBox) {
    ListBoxItem* const row = listBox.GetItem(index);
    return row ? listBox.ScrollToItem(row, false) : 0;
  });
}

void Zq_SetListString(ZqControl* list, int32_t index, const char* text) {
  if (!text) return;
  WithRow(list, index, [=](ListBoxItem& row) {
    row.SetName(FWDynamicString(text));
    RedrawControl(*Behind(list));
  });
}

int32_t Zq_GetListStringSize(ZqControl* list, int32_t index) {
  return WithRow(list, index, 0, [](const ListBoxItem& row) { return StringOutSize(row.GetName()); });
}

void Zq_GetListString(ZqControl* list, int32_t index, char* buffer, int32_t* size) {
  WithRow(list, index, [=](const ListBoxItem& row) { CopyStringOut(row.GetName(), buffer, size); });
}

int32_t Zq_GetListItemID(ZqControl* list, int32_t index) {
  return WithRow(list, index, -1, [](const ListBoxItem& row) { return row.GetID(); });
}

int32_t Zq_GetListItemStyle(ZqControl* list, int32_t index) {
  return WithRow(list, index, 0, [](const ListBoxItem& row) { return row.GetStyle(); });
}

void Zq_SetListItemStyle(ZqControl* list, int32_t index, int32_t style) {
  WithRow(list, index, [=](ListBoxItem& row) {
    row.SetStyle(uint8_t(style & kStyleBits));
    RedrawControl(*Behind(list));
  });
}

int32_t Zq_GetListItemFlags(ZqControl* list, int32_t index) {
  return WithRow(list, index, 0, [](const ListBoxItem& row) {
    return (row.IsSelected() ? kZqRowSelected : 0) | (row.GetColumn2() ? kZqFirstToggle : 0) |
           (row.GetColumn1() ? kZqSecondToggle : 0);
  });
}

void Zq_SetListItemFlags(ZqControl* list, int32_t index, int32_t flags, const int32_t* mask) {
  WithRow(list, index, [=](ListBoxItem& row) { SetFlags(row, flags, mask ? *mask : ~0); });
}

void Zq_SetListItemIcon(ZqControl* list, int32_t index, ZqImage* image) {
  WithRow(list, index, [image](ListBoxItem& row) { row.SetIcon(Behind(image)); });
}

void Zq_SetListIcon(ZqControl* list, int32_t toggle, ZqImage* image) {
  if (toggle != kZqFirstToggle && toggle != kZqSecondToggle) return;
  WithControl<ListBox>(list, [=](ListBox& listBox) {
    listBox.SetImage(toggle == kZqFirstToggle ? OutlineImagesUser::kColumn2 : OutlineImagesUser::kColumn1,
                     Behind(image));
  });
}

// ---- Selection ----

int32_t Zq_GetListSelectedItem(ZqControl* list) {
  return WithControl<ListBox>(list, -1, [](const ListBox& listBox) { return listBox.GetSelectedIndex(); });
}

void Zq_SelectListItem(ZqControl* list, int32_t index, int32_t isSelected) {
  WithControl<ListBox>(list, [=](ListBox& listBox) {
    isSelected ? listBox.SelectItem(index) : listBox.DeselectItem(index);
    RedrawControl(listBox);
  });
}

int32_t Zq_IsListItemSelected(ZqControl* list, int32_t index) {
  return WithRow(list, index, 0, [](const ListBoxItem& row) { return row.IsSelected(); });
}

// ---- Options ----

// Plug-ins say what a list can do, the framework what it can't.
static constexpr struct {
  ZqListFlags flag;
  OutlineFlags absence;
} kListOptions[] = {
    {kZqSelectsSeveral, kOutlineSingleSelection}, {kZqRowsCanBeMoved, kOutlineNoDragReorder},
    {kZqHighRows, kOutlineCompactRows},           {kZqShowsFirstToggle, kOutlineHideColumn2},
    {kZqShowsSecondToggle, kOutlineHideColumn1},  {kZqRowsCanBeRenamed, kOutlineNoRename},
};

int32_t Zq_GetListFlags(ZqControl* list) {
  return WithControl<ListBox>(list, 0, [](const ListBox& listBox) {
    int32_t flags = 0;
    for (const auto& option : kListOptions) flags |= listBox.HasFlags(option.absence) ? 0 : option.flag;
    return flags;
  });
}

void Zq_SetListFlags(ZqControl* list, int32_t flags) {
  WithControl<ListBox>(list, [flags](ListBox& listBox) {
    const int32_t selected = listBox.GetSelectedIndex();
    if (!(flags & kZqSelectsSeveral)) listBox.DeselectAll();
    for (const auto& option : kListOptions) {
      flags& option.flag ? listBox.ClearFlags(option.absence) : listBox.SetFlags(option.absence);
    }
    if (!(flags & kZqSelectsSeveral)) listBox.SelectItem(selected);
  });
}

// ---- What happened ----

int32_t Zq_GetListHitInfo(ZqControl* list, int32_t* index, int32_t* hit, int32_t* x, int32_t* y) {
  return WithControl<ListBox>(list, 0, [=](const ListBox& listBox) {
    SetOut(index, listBox.GetItemIndex(listBox.GetHitNode()));
    SetOut(hit, listBox.GetHitPart());
    if (const Zq_ModalDialog* const dialog = Zq_ModalDialog::Of(listBox)) {
      FWPoint mouse;
      dialog->GetMouse(&mouse);
      SetOut<int32_t>(x, mouse.h);
      SetOut<int32_t>(y, mouse.v);
    }
    return 1;
  });
}
