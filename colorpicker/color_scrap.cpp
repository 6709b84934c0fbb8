#include "colorpicker/color_scrap.h"

bool ColorScrap::Find(const FWDragScrapList& scraps, FWColor* color) {
  const FWDragScrap* const scrap = scraps.FindFlavor(kFlavor);
  if (!scrap) return false;
  const void* data = nullptr;
  int32_t size = 0;
  scrap->GetData(&data, &size);
  if (size < int32_t(sizeof bytes)) return false;
  const auto* const argb = static_cast<const uint8_t*>(data);
  *color = FWColor(argb[0], argb[1], argb[2], argb[3]);
  return true;
}
