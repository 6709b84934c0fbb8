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
  int alphaPlanes = 0;  // of a deep picture, behind the others
  int compression = 0;  // 0 none, 1 ByteRun1
  std::array<ColorARGB, 256> palette;

  bool IsDeep() const { return planes == kDeep; }
  int PlanesInRow() const { return IsDeep() ? kDeep + alphaPlanes : planes; }
  int BytesInPlane() const { return (width + 15) / 16 * 2; }
};

void ReadIlbmBmhd(FileSpec* file, uint32_t size, Ilbm& ilbm) {
  ilbm.width = ilbm.height = 0;
  if (size < 20) return;
  ilbm.width = BfioReadShort(file);
  ilbm.height = BfioReadShort(file);
  BfioSkip(file, 4);  // where the picture lies on its page
  ilbm.planes = BfioReadByte(file);
  ilbm.alphaPlanes = BfioReadByte(file);
  ilbm.compression = BfioReadByte(file);
}

void ReadIlbmCmap(FileSpec* file, uint32_t size, Ilbm& ilbm) {
  ilbm.palette.fill(kOpaqueBlack);
  const uint32_t count = std::min<uint32_t>(size / 3, ilbm.palette.size());
  for (uint32_t i = 0; i < count; ++i) BfioReadBytes(file, &ilbm.palette[i].red, 3);
}

// A body is refused that could not hold the picture even if all of it were runs.
bool IsReadable(const Ilbm& ilbm, int64_t bytesLeft) {
  constexpr int64_t kBytesOfRun = 64;  // for each that is stored
  const int64_t size = int64_t{ilbm.BytesInPlane()} * ilbm.PlanesInRow() * ilbm.height;
  return ilbm.width > 0 && ilbm.height > 0 && ilbm.compression <= 1 && ilbm.PlanesInRow() <= 32 &&
         (ilbm.IsDeep() || (ilbm.planes >= 1 && ilbm.planes <= 8)) &&
         size <= (ilbm.compression == 0 ? bytesLeft : bytesLeft * kBytesOfRun);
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
    if (id == FourCC("BODY")) return IsReadable(ilbm, BfioGetLength(file) - start);
    if (id == FourCC("BMHD")) ReadIlbmBmhd(file, size, ilbm);
    if (id == FourCC("CMAP")) ReadIlbmCmap(file, size, ilbm);
    BfioSeek(file, start + size);
    // Chunks of an odd size are padded, though not by every program. No id begins with 0.
    if (size % 2 != 0 && BfioPeekByte(file) == 0) BfioSkip(file, 1);
  }
  return false;
}

// Eight planes make a byte of each pixel: red, or the index, then green, blue and alpha.
void ReadIlbmPlanes(FileSpec* file, const Ilbm& ilbm, int32_t width, uint8_t* row) {
  if (ilbm.compression == 0) file->buffer->run.count = INT32_MAX;
  for (int plane = 0; plane < ilbm.PlanesInRow(); ++plane) {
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
  Ilbm ilbm;
  if (!ReadPictureFile(file, [&] { return ParseIlbmForm(file, ilbm); })) return false;
  info = {.width = ilbm.width, .height = ilbm.height, .hasAlpha = ilbm.IsDeep() && ilbm.alphaPlanes == 8};
  return true;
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
