#include <vector>

#include "engine/output/blur/glow_spread.h"
#include "engine/output/commands/finished_frames.h"
#include "engine/output/commands/frame_effects.h"
#include "engine/output/layers/layer_images.h"
#include "engine/output/output_image.h"
#include "engine/output/pixels/added_light.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/rectangles.h"

// Puts the light of what glows over a finished picture, row by row.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("MBLR");

// A file with one picture, open as long as this lives.
class OpenPicture {
 public:
  // Null: there is no file, and all rows are empty.
  OpenPicture(FileSpec* file, FrameFormat& format, int32_t countError) : file(file) {
    if (!file || !BfioOpenRead(file)) return;
    const uint32_t frameCount = ReadBlurHeader(file, format, picture);
    if (!errors.AbortFlag && frameCount != 1)
      ReportInternalError(kModule, countError, int32_t(frameCount), file);
  }
  ~OpenPicture() {
    if (file) BfioCloseRead(file);
  }
  OpenPicture(const OpenPicture&) = delete;
  OpenPicture& operator=(const OpenPicture&) = delete;

  void ReadRow(std::vector<uint32_t>& row) const {
    if (file) return ReadNativeRow(file, picture, false, row.data());
    row.assign(row.size(), 0);
  }
  const NativeFrame& Frame() const { return picture; }

 private:
  FileSpec* file;
  NativeFrame picture;
};

void AddGlowRow(const std::vector<uint32_t>& light, std::vector<uint32_t>& row) {
  for (size_t x = 0; x < row.size(); ++x) {
    if (light[x] == 0) continue;
    ColorARGB pixel = ColorOfWord(row[x]);
    AddLightToPixel(pixel, ColorOfWord(light[x]));
    row[x] = WordOfColor(pixel);
  }
}

void WriteGlow(const OpenPicture& source, const OpenPicture& base, FileSpec* image, GlowSpread& spread) {
  const Rect& size = frame.settings.raster.imageRect;
  std::vector<uint32_t> row(size_t(size.width)), light(row);
  BeginProgress(TempPString("Calculating glow"), TempPString("Scanline"), 0, size.height, 0,
                uint32_t(size.height), 0);
  for (int32_t y = 0, rowsRead = 0; y < size.height && !errors.AbortFlag; ++y) {
    for (; rowsRead < spread.RowsNeeded(y); ++rowsRead) {
      source.ReadRow(row);
      spread.AddRow(row.data());
    }
    spread.GlowRow(y, light.data());
    base.ReadRow(row);
    AddGlowRow(light, row);
    LayrWriteGlowRow(light.data(), size, y);

    uint32_t* rows[] = {row.data()};
    Rect band;
    SetRect(band, 0, y, size.width, y + 1);
    WriteOutputRows(image, rows, band, true, false);
    WorkStep(uint32_t(y + 1), y + 1);
  }
  EndProgress();
}

}  // namespace

void MblrGlowFrame(FileSpec* glow, FileSpec* base, FileSpec* output, float size, float intensity) {
  FrameFormat format;
  const OpenPicture source(glow, format, 27);
  FrameFormat baseFormat = {format.width, format.height};
  const OpenPicture picture(base, baseFormat, 28);
  if (errors.AbortFlag) return;
  GlowSpread spread(format.width, format.height, size, intensity);
  if (errors.AbortFlag) return;

  WriteResult(output, (base ? picture : source).Frame(),
              [&](FileSpec* image) { WriteGlow(source, picture, image, spread); });
}

}  // namespace engine
