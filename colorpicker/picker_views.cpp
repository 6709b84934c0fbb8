#include "colorpicker/picker_views.h"

#include "framework/controls/control_access.h"

static void DrawIconBox(FWDrawContext& context, const FWColorPicker& page, const FWRect& box, bool isDimmed) {
  FWRect inside = box;
  inside.Expand(-1);
  context.DrawImageAt(isDimmed ? page.GetDimmedIcon() : page.GetIcon(), inside);
  context.DrawSunkenBevel(box);
}

// ---- The icons of all pages ----

PickerBin::PickerBin(FWColorPickerDialog& dialog, int32_t h, int32_t v) : dialog(dialog) {
  for (const auto& page : dialog.GetManager().GetPages()) {
    if (page->GetIcon()) pages.push_back(page.get());
  }
  SetWindow(&dialog);
  SetBounds(FWRect(h, v, h + kCell * int32_t(pages.size()), v + kCell));
}

FWRect PickerBin::GetCellRect(size_t cell) const {
  const FWRect& bounds = GetBounds();
  const int32_t left = bounds.left + kCell * int32_t(cell);
  return {left, bounds.top, left + kCell, bounds.bottom};
}

void PickerBin::Draw(FWDrawContext& context) {
  for (size_t cell = 0; cell < pages.size(); ++cell) {
    const FWColorPicker& page = *pages[cell];
    DrawIconBox(context, page, GetCellRect(cell), page.IsAttached() || &page == pressedPage);
  }
}

bool PickerBin::DoMouseDown(FWEvent& event) {
  FWPoint point = event.localPoint;
  GlobalToLocal(&point);
  for (size_t cell = 0; cell < pages.size(); ++cell) {
    FWRect rect = GetCellRect(cell);
    if (point.h < rect.left || point.h >= rect.right) continue;
    pressedPage = pages[cell];
    FWRedraw(*this);
    LocalToGlobalRect(&rect);
    dialog.DragPage(event.localPoint, *pages[cell], rect);
    pressedPage = nullptr;
    FWRedraw(*this);
  }
  return true;
}

// ---- The handle of an open page ----

ColorPickerHandle::ColorPickerHandle(FWColorPickerDialog& dialog, FWColorPicker& page)
    : dialog(dialog), page(page) {
  SetWindow(&dialog);
  const int32_t width = 30 + GetWindowFont().MeasureText(page.GetName());
  SetBounds(FWRect(0, 0, width, kHeight));
}

FWRect ColorPickerHandle::GetIconBox() const {
  const FWRect& bounds = GetBounds();
  return {bounds.left, bounds.top, bounds.left + kHeight, bounds.top + kHeight};
}

void ColorPickerHandle::Draw(FWDrawContext& context) {
  const FWRect box = GetIconBox();
  DrawIconBox(context, page, box, isPressed);
  const int32_t left = box.right + 6;
  context.DrawLabelText(left, box.top + 15, page.GetName(), false, GetBounds().right - left);
}

bool ColorPickerHandle::DoMouseDown(FWEvent& event) {
  FWRect box = GetIconBox();
  LocalToGlobalRect(&box);
  if (!box.Contains(event.localPoint)) return false;
  isPressed = true;
  FWRedraw(*this);
  FWColorPickerDialog& pickerDialog = dialog;  // the page may be closed, and this handle with it
  const FWColorPicker& draggedPage = page;
  pickerDialog.DragPage(event.localPoint, page, box);
  if (!draggedPage.IsAttached()) return true;
  isPressed = false;
  Invalidate();
  return true;
}
