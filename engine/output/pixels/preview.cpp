#include "engine/output/pixels/preview.h"

#include "common/byte_order.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/status_panel.h"

namespace engine {

// The first preview row whose pixels come from this row of the picture, or from a later one.
static int32_t PreviewRow(int32_t row, const PreviewFrame& preview) {
  const int64_t height = frame.settings.raster.imageRect.height;
  return int32_t((int64_t{row} * preview.height + height - 1) / height);
}

static void ShowRow(const uint32_t* row, int32_t previewRow, const PreviewFrame& preview) {
  const InterfaceRec& record = *host.record;
  const int64_t width = frame.settings.raster.imageRect.width;
  uint8_t* pixel = record.previewPixels +
                   int64_t{preview.top + previewRow - record.previewBounds.top} * record.previewRowBytes +
                   int64_t{preview.left - record.previewBounds.left} * 4;
  for (int32_t column = 0; column < preview.width; ++column, pixel += 4) {
    StoreBigEndian(pixel, row[width * column / preview.width]);  // blue first
  }
}

static void MarkChanged(int32_t top, int32_t bottom, const PreviewFrame& preview) {
  InterfaceRect& changed = host.record->previewChanged;
  Rect before, shown;
  SetRect(before, changed.left, changed.top, changed.right, changed.bottom);
  SetRect(shown, preview.left, preview.top + top, preview.right, preview.top + bottom);
  const Rect both = UnionRect(before, shown);
  changed = {both.left, both.top, both.right, both.bottom};
}

void UpdatePreviewRows(const uint32_t* const* rows, const Rect& band) {
  const PreviewFrame& preview = StatusPreviewFrame();
  const int32_t top = PreviewRow(band.top, preview), bottom = PreviewRow(band.bottom, preview);
  for (int32_t row = top; row < bottom && CheckHostCallback(); ++row) {
    const int64_t source = int64_t{frame.settings.raster.imageRect.height} * row / preview.height;
    ShowRow(rows[source - band.top], row, preview);
  }
  MarkChanged(top, bottom, preview);
}

}  // namespace engine
