#pragma once

#include <vector>

#include "engine/output/pictures/output_file.h"
#include "engine/output/pixels/preview.h"
#include "engine/runtime/band_progress.h"

// How the rows of a band get into a file, whatever its format.
namespace engine {

struct FinishedBand {
  uint32_t** rows;
  Rect rect;
  bool hasPixels;
  bool showsProgress;
};

inline void BeginWriting(const FinishedBand& band, const char* title) {
  if (!band.showsProgress) return;
  BeginBandProgress(TempPString(title), band.rect,
                    {.total = uint32_t(band.rect.height - 1), .color = 0, .nextColor = 64});
}

inline bool GoesOnWriting(const FinishedBand& band, int32_t rowsDone) {
  if (!band.showsProgress) return !errors.AbortFlag;
  return WorkStep2(uint32_t(band.rect.height - 1), uint32_t(rowsDone), FrameFacetCount());
}

using RowWriter = void(FileSpec* file, const FinishedBand& band);

// The one for the pixels of the frame, by their bits.
inline RowWriter& WriterForFrame(RowWriter& with1, RowWriter& with8, RowWriter& with16, RowWriter& with24,
                                 RowWriter& with32) {
  switch (frame.settings.bitsPerPixel) {
    case 1:
      return with1;
    case 8:
      return with8;
    case 16:
      return with16;
    case 24:
      return with24;
    default:
      return with32;
  }
}

// `putRow` takes a row, which it may change, the number of its units, and a function that gives them one by
// one.
template <class Pixels, class PutRow>
void WriteRows(const FinishedBand& band, PutRow putRow, const char* title = "Writing Image") {
  const int32_t width = band.rect.width, unitCount = Pixels::UnitCount(width);
  const bool shows = run.animation.showRender && host.record->previewPixels;
  BeginWriting(band, title);
  for (int32_t i = 0; i < band.rect.height && GoesOnWriting(band, i); ++i) {
    uint32_t* const row = band.rows[i];
    if (!band.hasPixels) Pixels::Clear(row, width);
    if (IsRowOfField(band.rect.top + i)) {
      Pixels::Prepare(row, width);
      putRow(row, unitCount, [=](int32_t unit) { return Pixels::Unit(row, width, unit); });
    } else if (IsSecondField()) {
      putRow(row, unitCount, [](int32_t) { return Pixels::Next(*run.animation.fieldFile); });
    }
    if (shows) Pixels::Show(row, width);
  }
  if (band.showsProgress) EndProgress();
  if (shows) UpdatePreviewRows(band.rows, band.rect);
}

// For formats that take a whole row of units at once, and may change it.
template <class Pixels, class PutRow>
void WriteUnitRows(const FinishedBand& band, PutRow putRow, const char* title = "Writing Image") {
  std::vector<uint32_t> units(size_t(band.rect.width));
  const auto gather = [&](uint32_t*, int32_t count, auto unitAt) {
    for (int32_t i = 0; i < count; ++i) units[i] = unitAt(i);
    putRow(units.data());
  };
  WriteRows<Pixels>(band, gather, title);
}

}  // namespace engine
