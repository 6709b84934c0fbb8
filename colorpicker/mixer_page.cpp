#include "colorpicker/mixer_page.h"

#include <algorithm>

#include "framework/application/windows/window.h"

void PickingPage::PickRGB(const FWRGBTriple& picked, int32_t phase) {
  const float alpha = color.alpha;
  color = FWFloatsFromColor(FWColor(255, picked.red, picked.green, picked.blue));
  color.alpha = alpha;
  NotifyChange(color, phase);
}

void MixerPicker::BuildViews(int32_t h, int32_t v) {
  auto* const mixer = new ColorMixer(*this);
  mixer->SetWindow(GetWindow());
  mixer->SetBounds(FWRect(h, v, h + GetSize().h, v + GetSize().v));
  AddView(mixer);
}

// ---- The field ----

FWRect ColorMixer::GetField() const {
  FWRect field = GetBounds();
  field.Expand(-2);
  return field;
}

void ColorMixer::SetBounds(const FWRect& rect) {
  const bool isMoved = slice && rect.SameSize(GetBounds());
  FWView::SetBounds(rect);
  if (isMoved) return;
  FWRect size = GetField();
  size.MoveToOrigin();
  slice = std::make_unique<ColorSlice>(size, &painter);
  slice->Paint();
}

void ColorMixer::Draw(FWDrawContext& context) {
  context.DrawSunkenBevel(GetBounds());
  context.DrawImageAt(slice.get(), GetField());
}

bool ColorMixer::DoMouseDown(FWEvent& event) {
  FWPoint mouse = event.localPoint;
  FWRect field = GetField();
  LocalToGlobalRect(&field);
  const int32_t right = field.right - 1, bottom = field.bottom - 1;
  if (mouse.h < field.left || mouse.h > right || mouse.v < field.top || mouse.v > bottom) return true;

  const auto pick = [&](int32_t phase) {
    const int32_t x = std::clamp<int32_t>(mouse.h, field.left, right) - field.left;
    const int32_t y = std::clamp<int32_t>(mouse.v, field.top, bottom) - field.top;
    const uint32_t pixel = slice->GetPixel(x, y);
    page.PickRGB({uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)}, phase);
  };
  pick(0);
  while (GetWindow()->TrackDragThreshold(mouse, &mouse, false, 0)) pick(1);
  pick(2);
  return true;
}
