#include "colorpicker/color_conversions.h"
#include "colorpicker/picker_dialog.h"
#include "pellix/host/calls.h"
#include "pellix/host/geometry.h"

static bool PickColor(FWColor& color, const char* title, bool withAlpha) {
  return Guarded(false, [&] {
    FWFloatColor picked = FWFloatsFromColor(color);
    const bool isAccepted = FWPickColor(picked, title, withAlpha);
    if (isAccepted) color = FWColor(picked);
    return isAccepted;
  });
}

int32_t Zq_PickColor(const char* title, const ZqRGB* color, ZqRGB* out) {
  if (!color || !out) return 0;
  FWColor picked = ZqColorToFWColor(*color, 0);
  if (!PickColor(picked, title, false)) return 0;
  *out = FWColorToZqColor(picked);
  return 1;
}

int32_t Zq_PickColorWithAlpha(const char* title, const ZqRGB* color, int32_t alpha, ZqRGB* out,
                              uint8_t* alphaOut) {
  if (!color || !out || !alphaOut) return 0;
  FWColor picked = ZqColorToFWColor(*color, uint8_t(alpha));
  if (!PickColor(picked, title, true)) return 0;
  *out = FWColorToZqColor(picked);
  *alphaOut = picked.alpha;
  return 1;
}
