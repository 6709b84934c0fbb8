#include "colorpicker/picker_page.h"

#include "colorpicker/picker_manager.h"
#include "framework/application/windows/window.h"

FWColorPicker::FWColorPicker(FWColorPickerManager& manager, int32_t id, int32_t iconID)
    : manager(manager), id(id) {
  if (iconID == 0) return;
  icon.Load(iconID, FourCC("PICT"));
  MakeDimmedIcon();
}

void FWColorPicker::MakeDimmedIcon() {
  if (!icon.Get()) return;
  const FWRect size = icon.GetBounds();
  dimmedIcon = std::make_unique<ImageBuffer>(size);
  FWDrawContext& context = dimmedIcon->GetDrawContext();
  context.DrawImageAt(icon.Get(), size);
  context.BlendRect(size, 0.5, kFWBlack);
  dimmedIcon->CopyMaskFrom(*icon.Get());
}

void FWColorPicker::Attach(FWWindow& newWindow, int32_t h, int32_t v) {
  window = &newWindow;
  origin.Set(h, v);
  BuildViews(h, v);
}

void FWColorPicker::Detach() {
  for (FWView* const view : views) view->DeleteTree();
  views.clear();
  window = nullptr;
}

void FWColorPicker::MoveTo(int32_t h, int32_t v) {
  const FWPoint way{int16_t(v - origin.v), int16_t(h - origin.h)};
  origin.Set(h, v);
  for (FWView* const view : views) view->SetBounds(view->GetMovedBounds(way));
}

void FWColorPicker::AddView(FWView* view) {
  window->ViewMngr().GetViewTree()->AddLastChild(view);
  views.push_back(view);
  view->SetTarget(this);
}

void FWColorPicker::NotifyChange(const FWFloatColor& color, int32_t phase) {
  manager.ColorChanged(this, color, phase);
}
