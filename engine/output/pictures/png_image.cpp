#include "engine/output/pictures/png_image.h"

#include "common/four_char_code.h"
#include "engine/output/pictures/pixel_kinds.h"
#include "engine/output/pictures/png_writer.h"

namespace engine {

static bool HasAlpha() { return frame.settings.bitsPerPixel == 32; }

void PngImageOpen(FileSpec* file) {
  if (!HasAlpha() && frame.settings.bitsPerPixel != 24) {
    return ReportMessage(FourCC("PNG "), -1, TempPString("File write error"));
  }
  const Rect& size = frame.settings.raster.imageRect;
  if (MayCreatePicture(file, 0, "\x89PNG") && BfioCreateWrite(file))
    BeginPng(file, size.width, size.height, HasAlpha());
}

template <class Pixels>
static void WritePngRows(const FinishedBand& band) {
  WriteRows<Pixels>(band, [](uint32_t* row, int32_t width, auto unitAt) {
    for (int32_t i = 0; i < width; ++i) row[i] = unitAt(i);
    PutPngRow(row);
  });
}

void PngRowWriter(FileSpec*, const FinishedBand& band) {
  if (HasAlpha()) return WritePngRows<Color32>(band);
  WritePngRows<Color24>(band);
}

void PngImageClose(FileSpec* file) {
  EndPng();
  if (file->open) CloseOutputFile(file);
}

}  // namespace engine
