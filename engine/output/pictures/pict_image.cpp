#include "engine/output/pictures/pict_image.h"

#include "engine/output/pictures/pict_file.h"
#include "engine/output/pictures/pixel_kinds.h"

namespace engine {

static PictFormat FormatOfFrame() {
  const Rect& size = frame.settings.raster.imageRect;
  return {.width = size.width, .height = size.height, .depth = frame.settings.bitsPerPixel};
}

void PictBegin(FileSpec* file) {
  if (MayCreatePicture(file, kPictMarkPosition, kPictMark)) BeginPictFile(file, FormatOfFrame());
}

template <class Pixels>
static void PutRows(FileSpec* file, const FinishedBand& band) {
  const PictFormat format = FormatOfFrame();
  WriteUnitRows<Pixels>(
      band, [&](const uint32_t* units) { PutPictRow(file, format, units); },
      format.depth <= 8 ? "Writing Pict" : "Writing Image");
}

constexpr RowWriter& WritePictRows1 = PutRows<Line1>;
constexpr RowWriter& WritePictRows8 = PutRows<Grey8>;
constexpr RowWriter& WritePictRows16 = PutRows<Color16>;
constexpr RowWriter& WritePictRows24 = PutRows<Color24>;
constexpr RowWriter& WritePictRows32 = PutRows<Color32>;

void WritePictRows(FileSpec* file, const FinishedBand& band) {
  WriterForFrame(WritePictRows1, WritePictRows8, WritePictRows16, WritePictRows24, WritePictRows32)(file,
                                                                                                    band);
}

void PictEnd(FileSpec* file) { EndPictFile(file); }

}  // namespace engine
