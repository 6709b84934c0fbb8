#include <OpenEXR/ImfIO.h>
#include <OpenEXR/ImfMultiPartInputFile.h>
#include <OpenEXR/ImfRgbaFile.h>
#include <OpenEXR/ImfTileDescription.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <vector>

#include "common/saturated.h"
#include "engine/media/file_at_work.h"
#include "engine/media/hdr_images.h"
#include "engine/media/picture_file.h"
#include "engine/runtime/map_progress.h"

// The library reports by exceptions; none of them leaves this file.
namespace engine {
namespace {

class ExrStream : public Imf::IStream {
 public:
  explicit ExrStream(FileSpec* file) : IStream(AnioGetPath(file)), file(file) {}

  // Whether there is more to read.
  bool read(char* bytes, int count) override {
    if (count < 0 || count > BfioGetLength(file) - BfioTell(file)) throw std::runtime_error("end of file");
    BfioReadBlock(file, bytes, uint64_t(count));
    if (errors.AbortFlag) throw std::runtime_error("the run stops");
    return !BfioAtEnd(file);
  }
  uint64_t tellg() override { return uint64_t(BfioTell(file)); }
  void seekg(uint64_t position) override { BfioSeek(file, int64_t(std::min<uint64_t>(position, INT64_MAX))); }

 private:
  FileSpec* file;
};

// ---- The header ----

void SkipText(FileSpec* file) {
  while (!BfioAtEnd(file) && BfioReadByte(file) != 0) {
  }
}

bool IsThere(FileSpec* file, int64_t count) {
  return count >= 0 && count <= BfioGetLength(file) - BfioTell(file);
}

// Each attribute has a name, a type, a size and that many bytes. A zero ends those of a part.
bool HasSoundAttributes(FileSpec* file) {
  while (BfioPeekByte(file) != 0) {
    SkipText(file);
    SkipText(file);
    if (!IsThere(file, 4)) return false;
    const auto size = int32_t(BfioReadLongLE(file));
    if (!IsThere(file, size)) return false;
    BfioSkip(file, size);
  }
  BfioSkip(file, 1);
  return true;
}

// The library makes room for whatever size an attribute claims, so they are looked at before it reads any.
bool HasSoundHeader(FileSpec* file) {
  constexpr int64_t kFlags = 5, kFirstPart = 8;
  constexpr uint8_t kManyParts = 1 << 4;
  if (!IsThere(file, kFirstPart)) return false;
  BfioSeek(file, kFlags);
  const bool hasMany = BfioReadByte(file) & kManyParts;
  BfioSeek(file, kFirstPart);
  bool isSound = HasSoundAttributes(file);
  while (isSound && hasMany && BfioPeekByte(file) != 0) isSound = HasSoundAttributes(file);
  BfioSeek(file, 0);
  return isSound;
}

constexpr int kNoThreads = 0;
constexpr int32_t kStripRows = 256;  // the library never packs more of them together

// As soon as it opens a picture, the library makes room for a strip of it, or for a tile.
bool AllowsStrips(FileSpec* file) {
  ExrStream stream(file);
  const Imf::MultiPartInputFile parts(stream, kNoThreads, false);
  const Imf::Header& header = parts.header(0);
  const Imath::Box2i& window = header.dataWindow();
  const double width = double(window.max.x) - window.min.x + 1,
               height = double(window.max.y) - window.min.y + 1;
  double texels = width * std::min(height, double(kStripRows));
  if (header.hasTileDescription()) {
    const Imf::TileDescription& tile = header.tileDescription();
    texels = std::max(texels, double(tile.xSize) * tile.ySize);
  }
  BfioSeek(file, 0);
  return FileAtWork::Allows(Saturated<uint64_t>(texels * sizeof(Imf::Rgba)));
}

// ---- The picture ----

template <class Read>
bool ReadExr(FileSpec* file, Read read) {
  return ReadPictureFile(file, [&] {
    const FileAtWork atWork(file);
    if (!HasSoundHeader(file)) return false;
    try {
      if (!AllowsStrips(file)) return false;
      ExrStream stream(file);
      Imf::RgbaInputFile image(stream, kNoThreads);
      return read(image);
    } catch (...) {
      return false;
    }
  });
}

bool DescribeExr(const Imf::RgbaInputFile& image, PictureInfo& info) {
  const Imath::Box2i& window = image.dataWindow();
  const int64_t width = int64_t{window.max.x} - window.min.x + 1;
  const int64_t height = int64_t{window.max.y} - window.min.y + 1;
  if (std::max(width, height) > INT32_MAX) return false;
  const bool hasAlpha = (image.channels() & Imf::WRITE_A) != 0;
  info = {int32_t(width), int32_t(height), hasAlpha ? 65u : 49u, hasAlpha};
  return info.IsValid();
}

static_assert(sizeof(Imf::Rgba) == 8);

template <size_t texelBytes>
void StoreTexels(const Imf::Rgba* texels, size_t count, uint8_t* pixels) {
  for (size_t i = 0; i < count; ++i) std::memcpy(pixels + i * texelBytes, texels + i, texelBytes);
}

// In strips, or the library would unpack some rows more than once.
bool ReadExrStrips(Imf::RgbaInputFile& image, const PictureInfo& info, uint8_t* pixels) {
  const Imath::V2i corner = image.dataWindow().min;
  const auto width = size_t(info.width);
  std::vector<Imf::Rgba> strip(width * size_t(std::min(info.height, kStripRows)));
  for (int32_t row = 0; row < info.height; row += kStripRows) {
    const int32_t rowCount = std::min(info.height - row, kStripRows);
    const int32_t firstLine = corner.y + row;
    const Imath::V2i stripCorner(corner.x, firstLine);
    image.setFrameBuffer(Imf::ComputeBasePointer(strip.data(), stripCorner, info.width), 1, width);
    image.readPixels(firstLine, firstLine + rowCount - 1);

    const auto store = info.hasAlpha ? StoreTexels<8> : StoreTexels<6>;
    store(strip.data(), width * size_t(rowCount), pixels + size_t(row) * info.RowBytes());
    if (!RfrmMapProgress(double(row + rowCount) / info.height)) return false;
  }
  return true;
}

}  // namespace

bool ExrOpenMap(FileSpec* file, PictureInfo& info) {
  return NameEndsWith(file, ".EXR") &&
         ReadExr(file, [&](const Imf::RgbaInputFile& image) { return DescribeExr(image, info); });
}

bool ExrReadMap(FileSpec* file, const PictureInfo& info, uint8_t* pixels) {
  return ReadExr(file, [&](Imf::RgbaInputFile& image) {
    PictureInfo found;  // the file may have changed since the buffer was made
    return DescribeExr(image, found) && found.width == info.width && found.height == info.height &&
           found.depthCode == info.depthCode && ReadExrStrips(image, info, pixels);
  });
}

}  // namespace engine
