#include "engine/media/psd_reader.h"

#include "common/four_char_code.h"
#include "common/packed_row.h"
#include "engine/media/stored_colors.h"
#include "engine/runtime/map_progress.h"

namespace engine {
namespace {

struct PsdPicture {
  StoredColors colors;
  int32_t width = 0, height = 0;
  uint32_t channels = 0;  // there may be more than those of colour and alpha
  bool isLarge = false;   // a document that may have more than 30000 pixels to a side
  bool isPacked = false;
  Bytes data;
};

// ---- The document ----

bool ReadColorModel(uint32_t mode, Bytes table, PsdPicture& picture) {
  enum { kBits, kGreys, kPalette, kRGB, kCMYK, kTwoInks = 8 };  // the last are stored as greys
  StoredColors& colors = picture.colors;
  switch (mode) {
    case kBits:
      colors.highIsDark = true;
      break;
    case kGreys:
    case kTwoInks:
      break;
    case kPalette:
      if (colors.bits != 8 || table.size() < 768) return false;
      colors.model = ColorModel::palette;
      colors.palette.resize(256);
      for (size_t i = 0; i < 768; ++i) colors.palette[i % 256][i / 256] = table[i] * 257;
      break;
    case kRGB:
      colors.model = ColorModel::rgb;
      break;
    case kCMYK:
      colors.model = ColorModel::cmyk;
      break;
    default:
      return false;
  }
  if (picture.channels > uint32_t(colors.ColorSamples())) colors.alpha = StoredAlpha::straight;
  return picture.channels >= uint32_t(colors.ColorSamples());
}

// Documents can be saved without it, and have a white area in its place.
bool HasPicture(Bytes resources) {
  constexpr uint16_t kVersion = 1057;
  ByteReader in(resources);
  while (in.Read<uint32_t>() == FourCC("8BIM")) {
    const auto id = in.Read<uint16_t>();
    in.Take(in.Read<uint8_t>() | 1);  // a name
    const auto size = in.Read<uint32_t>();
    const Bytes resource = in.Take(uint64_t{size} + size % 2);
    if (id == kVersion && resource.size() > 4) return resource[4] != 0;
  }
  return true;
}

bool Describe(Bytes file, PsdPicture& picture) {
  enum { kPlain, kPacked };
  ByteReader in(file);
  in.Take(4);
  const auto version = in.Read<uint16_t>();
  picture.isLarge = version == 2;
  in.Take(6);
  picture.channels = in.Read<uint16_t>();
  picture.height = in.Read<int32_t>();
  picture.width = in.Read<int32_t>();
  const auto bits = in.Read<uint16_t>(), mode = in.Read<uint16_t>();
  const Bytes colorTable = in.Take(in.Read<uint32_t>()), resources = in.Take(in.Read<uint32_t>());
  in.Take(picture.isLarge ? in.Read<uint64_t>() : in.Read<uint32_t>());  // layers
  const auto packing = in.Read<uint16_t>();
  if (in.HasFailed() || version > 2 || packing > kPacked || (bits != 1 && bits != 8 && bits != 16))
    return false;
  picture.isPacked = packing == kPacked;
  picture.data = in.TakeRest();
  picture.colors.bits = bits;
  return ReadColorModel(mode, colorTable, picture) && HasPicture(resources);
}

// ---- Rows ----

// Of one channel, from the top. All rows of the first come before those of the second.
class ChannelRows {
 public:
  ChannelRows(const PsdPicture& picture, uint64_t channel)
      : isPacked(picture.isPacked),
        isLarge(picture.isLarge),
        row((uint64_t(picture.width) * picture.colors.bits + 7) / 8),
        sizes(picture.data),
        rows(picture.data) {
    const uint64_t rowsBefore = channel * picture.height;
    if (!isPacked) {
      rows.Take(rowsBefore * row.size());
      return;
    }
    rows.Take(uint64_t(picture.height) * picture.channels * (isLarge ? 4 : 2));
    for (uint64_t i = 0; i < rowsBefore && !rows.HasFailed(); ++i) rows.Take(NextSize());
  }

  const uint8_t* Next() {  // null when it is damaged
    if (!isPacked) {
      const Bytes next = rows.Take(row.size());
      return next.empty() ? nullptr : next.data();
    }
    return UnpackRow(rows.Take(NextSize()), 1, row) >= row.size() ? row.data() : nullptr;
  }

 private:
  uint64_t NextSize() { return isLarge ? sizes.Read<uint32_t>() : sizes.Read<uint16_t>(); }

  bool isPacked, isLarge;
  std::vector<uint8_t> row;
  ByteReader sizes, rows;
};

}  // namespace

bool PsdInfo(Bytes file, PictureInfo& info) {
  PsdPicture picture;
  if (!Describe(file, picture)) return false;
  info = picture.colors.Describe(picture.width, picture.height);
  return true;
}

bool ReadPsd(Bytes file, const PictureInfo& info, uint8_t* pixels) {
  PsdPicture picture;
  if (!Describe(file, picture) || picture.width != info.width || picture.height != info.height) return false;
  std::vector<ChannelRows> channels;
  for (int i = 0; i < picture.colors.SampleCount(); ++i) channels.emplace_back(picture, i);
  StoredRow row(picture.colors, info.width);
  for (int32_t y = 0; y < info.height; ++y, pixels += info.RowBytes()) {
    for (size_t i = 0; i < channels.size(); ++i) {
      const uint8_t* bytes = channels[i].Next();
      if (!bytes) return false;
      ReadSamples(bytes, picture.colors.bits, true, row.Samples(int(i)));
    }
    row.Store(info.depthCode, pixels);
    if (!RfrmMapProgress(double(y + 1) / info.height)) return false;
  }
  return true;
}

}  // namespace engine
