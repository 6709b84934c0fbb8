#include <algorithm>
#include <array>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/media/iff_tga_images.h"
#include "engine/media/picture_file.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/map_progress.h"
#include "engine/runtime/run_coding.h"

// A FORM of chunks, the last of which holds the pixels: rows, and of each row one plane after the other, with
// one bit of every pixel.
namespace engine {
namespace {

constexpr int kDeep = 24;  // planes of a picture whose pixels are colours, not indexes into a palette

struct Ilbm {
  int32_t width = 0, height = 0;
  int planes = 0;
  int alphaPlanes = 0;  // behind the others
  int compression = 0;  // 0 none, 1 ByteRun1
  std::array<ColorARGB, 256> palette;

  bool IsDeep() const { return planes == kDeep; }
  int PlanesInRow() const { return planes + alphaPlanes; }
  int BytesInPlane() const { return (width + 15) / 16 * 2; }

  // Of the body: two bytes hold a run of up to 128.
  int64_t SmallestSize() const {
    const int64_t size = int64_t{BytesInPlane()} * PlanesInRow() * height;
    return compression == 0 ? size : (size + 63) / 64;
  }
};

void ReadIlbmBmhd(FileSpec* file, uint32_t size, Ilbm& ilbm) {
  ilbm.width = ilbm.height = 0;
  if (size < 20) return;
  ilbm.width = BfioReadShort(file);
  ilbm.height = BfioReadShort(file);
  BfioSkip(file, 4);  // where the picture lies on its page
  ilbm.planes = BfioReadByte(file);
  const uint8_t masking = BfioReadByte(file);
  constexpr uint8_t kHasMask = 1;  // other kinds of indexed pictures have no plane for it
  ilbm.alphaPlanes = ilbm.IsDeep() || masking == kHasMask ? masking : 0;
  ilbm.compression = BfioReadByte(file);
}

void ReadIlbmCmap(FileSpec* file, uint32_t size, Ilbm& ilbm) {
  ilbm.palette.fill(kOpaqueBlack);
  const uint32_t count = std::min<uint32_t>(size / 3, ilbm.palette.size());
  for (uint32_t i = 0; i < count; ++i) BfioReadBytes(file, &ilbm.palette[i].red, 3);
}

bool IsReadable(const Ilbm& ilbm) {
  return ilbm.width > 0 && ilbm.height > 0 && ilbm.compression <= 1 && ilbm.PlanesInRow() <= 32 &&
         (ilbm.IsDeep() || (ilbm.planes >= 1 && ilbm.planes <= 8));
}

// Up to the pixels.
bool ParseIlbmForm(FileSpec* file, Ilbm& ilbm) {
  ilbm.palette.fill(kOpaqueBlack);
  uint32_t id, size;
  BfioReadChunkHeader(file, &id, &size);
  const int64_t end = BfioTell(file) + size;
  if (id != FourCC("FORM") || BfioReadLong(file) != FourCC("ILBM")) return false;
  while (end - BfioTell(file) >= 8 && !errors.AbortFlag) {
    BfioReadChunkHeader(file, &id, &size);
    const int64_t start = BfioTell(file);
    if (id == FourCC("BODY")) return IsReadable(ilbm);
    if (id == FourCC("BMHD")) ReadIlbmBmhd(file, size, ilbm);
    if (id == FourCC("CMAP")) ReadIlbmCmap(file, size, ilbm);
    BfioSeek(file, start + size);
    // Chunks of an odd size are padded, though not by every program. No id begins with 0.
    if (size % 2 != 0 && BfioPeekByte(file) == 0) BfioSkip(file, 1);
  }
  return false;
}

// Eight planes make a byte of each pixel: red, or the index, then green, blue and, from plane 24 on, alpha.
void ReadIlbmPlanes(FileSpec* file, const Ilbm& ilbm, int32_t width, uint8_t* row) {
  if (ilbm.compression == 0) file->buffer->run.count = INT32_MAX;
  for (int i = 0; i < ilbm.PlanesInRow(); ++i) {
    const int plane = i < ilbm.planes ? i : kDeep + i - ilbm.planes;
    uint8_t* channel = row + (plane / 8 + 1) % 4;
    for (int32_t byte = 0; byte < ilbm.BytesInPlane(); ++byte) {
      const uint32_t bits = UnpackByteRun(file);
      const int32_t last = std::min(width, 8 * byte + 8);
      for (int32_t column = 8 * byte; column < last; ++column) {
        channel[4 * column] |= (bits >> (7 - column % 8) & 1) << plane % 8;
      }
    }
  }
}

void FinishIlbmRow(const Ilbm& ilbm, const PictureInfo& info, uint8_t* row) {
  for (uint8_t* pixel = row; pixel < row + info.RowBytes(); pixel += 4) {
    if (!ilbm.IsDeep()) {
      std::memcpy(pixel, &ilbm.palette[pixel[1]], 4);
    } else if (!info.hasAlpha) {
      pixel[0] = 255;
    }
  }
}

}  // namespace

bool ReadIlbmHeader(FileSpec* file, PictureInfo& info) {
  return ReadPictureFile(file, [&] {
    Ilbm ilbm;
    info = {};
    if (!ParseIlbmForm(file, ilbm)) return false;
    if (ilbm.SmallestSize() > BfioGetLength(file) - BfioTell(file)) return true;
    info = {.width = ilbm.width, .height = ilbm.height, .hasAlpha = ilbm.IsDeep() && ilbm.alphaPlanes == 8};
    return true;
  });
}

bool ReadIlbmBody(FileSpec* file, const PictureInfo& info, uint8_t* pixels) {
  return ReadPictureFile(file, [&] {
    Ilbm ilbm;
    if (!ParseIlbmForm(file, ilbm)) return false;
    for (int32_t row = 0; row < info.height; ++row, pixels += info.RowBytes()) {
      ReadIlbmPlanes(file, ilbm, info.width, pixels);
      FinishIlbmRow(ilbm, info, pixels);
      if (!RfrmMapProgress(double(row + 1) / info.height)) return false;
    }
    return true;
  });
}

}  // namespace engine
