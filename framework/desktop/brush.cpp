#include "framework/desktop/brush.h"

#include <bit>

#include "framework/desktop/pixel_rows.h"
#include "framework/foundation/pictures/pixel_math.h"

namespace desktop {

// ---- Brush ----

// To invert is old xor not(new). Grey is stored as its complement, which undoes the "not".
Brush::Brush(const Canvas& canvas, const FWColor& color, Mix mix)
    : picture(canvas.picture), area(Visible(canvas, canvas.clip)) {
  const bool inverts = mix == Mix::invert;
  const uint32_t pixel = std::bit_cast<uint32_t>(color) | kAlphaBits;
  if (picture.GetDepth() == 32) flipped = inverts ? ~pixel : pixel;
  if (picture.GetDepth() == 8) flipped = StoredGrey(pixel);
  if (picture.GetDepth() == 1) flipped = IsLight(pixel) != inverts ? 0xFF : 0;
  kept = inverts ? ~0u : 0;
}

template <class Pixel>
static void Mark(Pixel* pixels, int32_t count, uint32_t kept, uint32_t flipped) {
  for (int32_t i = 0; i < count; ++i) pixels[i] = Pixel((pixels[i] & kept) ^ flipped);
}

void Brush::Run(int32_t row, int32_t left, int32_t right) const {
  left = std::max(left, area.left);
  right = std::min(right, area.right);
  if (row < area.top || row >= area.bottom || left >= right) return;
  if (picture.GetDepth() == 32) Mark(picture.Row<uint32_t>(row) + left, right - left, kept, flipped);
  if (picture.GetDepth() == 8) Mark(picture.Row<uint8_t>(row) + left, right - left, kept, flipped);
  if (picture.GetDepth() != 1) return;
  uint8_t* bits = picture.Row<uint8_t>(row);
  for (int32_t x = left; x < right; ++x) {
    SetPixelBit(bits, x, (GetPixelBit(bits, x) && kept) != (flipped != 0));
  }
}

void Brush::Fill(const Rect& rect) const {
  const Rect filled = rect.CutTo(area);
  for (int32_t y = filled.top; y < filled.bottom; ++y) Run(y, filled.left, filled.right);
}

// ---- Coverage ----

void Coverage::Draw(const Brush& brush) {
  std::sort(runs.begin(), runs.end());
  int32_t row = 0, drawnTo = 0;
  for (const Run& run : runs) {
    if (run.row != row) drawnTo = run.left;
    row = run.row;
    brush.Run(row, std::max(run.left, drawnTo), run.right);
    drawnTo = std::max(drawnTo, run.right);
  }
}

}  // namespace desktop
