#include "engine/media/quicktime/tiff_reader.h"

#include <tiffio.h>

#include <bit>
#include <cstdarg>
#include <cstdio>
#include <memory>

#include "engine/media/file_at_work.h"
#include "engine/media/stored_colors.h"
#include "engine/runtime/map_progress.h"

namespace engine {
namespace {

// ---- The library ----

// The first picture of a file that lies in memory.
class TiffFile {
 public:
  TiffFile(Bytes bytes, uint64_t largestBlock) : file(bytes) {
    tiff = Open(largestBlock);
    if (tiff) ChooseInflater();
  }
  ~TiffFile() {
    if (tiff) TIFFClose(tiff);
  }
  TiffFile(const TiffFile&) = delete;

  operator TIFF*() const { return tiff; }  // null when the library makes nothing of it
  bool IsDamaged() const { return isDamaged; }
  bool LacksMemory() const { return lacksMemory; }  // the library wanted a larger block

  // Of the type that the library has for the tag.
  template <class Number>
  Number Find(uint32_t tag, Number otherwise = 0) const {
    TIFFGetFieldDefaulted(tiff, tag, &otherwise);  // leaves it when there is none
    return otherwise;
  }

 private:
  TIFF* Open(uint64_t largestBlock);
  void ChooseInflater();
  static tmsize_t Read(thandle_t self, void* bytes, tmsize_t count);
  static int TakeError(TIFF* tiff, void* self, const char* origin, const char* format, va_list values);
  static int TakeWarning(TIFF* tiff, void* self, const char* origin, const char* format, va_list values);

  const Bytes file;
  Bytes unread = file;
  bool isDamaged = false, lacksMemory = false;
  TIFF* tiff = nullptr;
};

TIFF* TiffFile::Open(uint64_t largestBlock) {
  const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                 TIFFOpenOptionsFree);
  if (!options) return nullptr;
  TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), tmsize_t(largestBlock));
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), TakeError, this);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), TakeWarning, this);
  // The library reads the header, and JPEG data for what a missing tag would tell. It finds all else where
  // the file lies.
  const auto write = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
  const auto seek = [](thandle_t self, toff_t place, int) {  // from the start
    auto& tiff = *static_cast<TiffFile*>(self);
    tiff.unread = tiff.file.subspan(std::min<toff_t>(place, tiff.file.size()));
    return place;
  };
  const auto close = [](thandle_t) { return 0; };
  const auto size = [](thandle_t self) { return toff_t(static_cast<TiffFile*>(self)->file.size()); };
  const auto map = [](thandle_t self, void** start, toff_t* length) {
    const Bytes file = static_cast<TiffFile*>(self)->file;
    *start = const_cast<uint8_t*>(file.data());
    *length = file.size();
    return 1;
  };
  return TIFFClientOpenExt("", "r", this, Read, write, seek, close, size, map, nullptr, options.get());
}

// The faster one gives up on the last strip of files where that has as many rows as the others.
void TiffFile::ChooseInflater() {
  const auto packing = Find<uint16_t>(TIFFTAG_COMPRESSION);
  if (packing != COMPRESSION_ADOBE_DEFLATE && packing != COMPRESSION_DEFLATE) return;
  TIFFSetField(tiff, TIFFTAG_DEFLATE_SUBCODEC, DEFLATE_SUBCODEC_ZLIB);
}

tmsize_t TiffFile::Read(thandle_t self, void* bytes, tmsize_t count) {
  Bytes& unread = static_cast<TiffFile*>(self)->unread;
  const Bytes taken = unread.first(std::min(size_t(count), unread.size()));
  std::ranges::copy(taken, static_cast<uint8_t*>(bytes));
  unread = unread.subspan(taken.size());
  return tmsize_t(taken.size());
}

// Errors in a file that opens all the same are about what is of no use here.
int TiffFile::TakeError(TIFF*, void* self, const char* origin, const char*, va_list) {
  auto& file = *static_cast<TiffFile*>(self);
  file.isDamaged = file.isDamaged || file.tiff;
  const bool isAboutMemory = origin && std::string_view(origin).ends_with("allocExt");
  file.lacksMemory = file.lacksMemory || isAboutMemory;
  return 1;
}

// The library only warns where it goes on with grey for damaged data of a fax or a JPEG picture, or where it
// ignores a tag without which the picture is another one. Its other warnings are about oddities that do no
// harm.
bool TellsOfDamage(std::string_view origin, std::string_view message) {
  constexpr std::string_view kTags[] = {"ColorMap", "FillOrder", "Predictor", "YCbCrSubsampling"};
  return origin.starts_with("Fax") || origin == "JPEGLib" || message.starts_with("Improper JPEG") ||
         std::ranges::any_of(kTags, [=](auto tag) { return message.find(tag) != message.npos; });
}

int TiffFile::TakeWarning(TIFF*, void* self, const char* origin, const char* format, va_list values) {
  char message[200];
  std::vsnprintf(message, sizeof message, format, values);
  if (TellsOfDamage(origin ? origin : "", message)) static_cast<TiffFile*>(self)->isDamaged = true;
  return 1;
}

// Painting programs keep layers in tags that can be far larger than the picture. The library would copy them
// twice, but leaves out tags for which it gets no memory. So it gets little, and more only for a picture that
// can't be read without.
template <class Use>
bool UseLibrary(Bytes file, Use use) {
  const uint64_t all = FileAtWork::LargestBlock();
  for (uint64_t largestBlock = 4 << 20;; largestBlock *= 32) {
    const TiffFile tiff(file, std::min(largestBlock, all));
    if (use(tiff)) return true;
    if (!tiff.LacksMemory() || largestBlock >= all || errors.AbortFlag) return false;
  }
}

// ---- What a file says of its picture ----

bool FindPalette(const TiffFile& tiff, StoredColors& colors) {
  uint16_t *red, *green, *blue, highest = 0;
  if (!TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue)) return false;
  colors.palette.resize(size_t{1} << colors.bits);
  for (size_t i = 0; i < colors.palette.size(); ++i) {
    colors.palette[i] = {red[i], green[i], blue[i]};
    highest = std::max({highest, red[i], green[i], blue[i]});
  }
  for (auto& color : colors.palette) {
    for (uint16_t& channel : color) channel *= highest < 256 ? 257 : 1;  // some programs store bytes
  }
  return true;
}

// A brightness and two differences from it, which may have fewer pixels.
bool HasVideoColors(const TiffFile& tiff) {
  return tiff.Find<uint16_t>(TIFFTAG_PHOTOMETRIC) == PHOTOMETRIC_YCBCR;
}

bool FindColors(const TiffFile& tiff, StoredColors& colors) {
  const auto kind = tiff.Find<uint16_t>(TIFFTAG_PHOTOMETRIC, UINT16_MAX);
  const auto samples = tiff.Find<uint16_t>(TIFFTAG_SAMPLESPERPIXEL);
  colors.bits = tiff.Find<uint16_t>(TIFFTAG_BITSPERSAMPLE);
  if (colors.bits == 0 || colors.bits > 16) return false;
  switch (kind) {
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
      break;
    case PHOTOMETRIC_RGB:
    case PHOTOMETRIC_YCBCR:
      colors.model = ColorModel::rgb;
      break;
    case PHOTOMETRIC_PALETTE:
      colors.model = ColorModel::palette;
      if (!FindPalette(tiff, colors)) return false;
      break;
    case PHOTOMETRIC_SEPARATED:
      colors.model = ColorModel::cmyk;
      break;
    default:
      return false;
  }
  colors.highIsDark = kind == PHOTOMETRIC_MINISWHITE || kind == PHOTOMETRIC_SEPARATED;
  if (samples > colors.ColorSamples()) {
    uint16_t count = 0, *kinds = nullptr;
    TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds);
    const bool isMultiplied = count > 0 && kinds[0] == EXTRASAMPLE_ASSOCALPHA;
    colors.alpha = isMultiplied ? StoredAlpha::multiplied : StoredAlpha::straight;
  }
  return samples >= colors.ColorSamples();
}

// False when it is of a kind that is not read. Of JBIG data that don't fill a part, the library only warns.
bool Describe(const TiffFile& tiff, StoredColors& colors, PictureInfo& info) {
  if (!tiff || !FindColors(tiff, colors)) return false;
  info = colors.Describe(tiff.Find<int32_t>(TIFFTAG_IMAGEWIDTH), tiff.Find<int32_t>(TIFFTAG_IMAGELENGTH));
  if (HasVideoColors(tiff) && (colors.bits != 8 || info.hasAlpha)) return false;
  const auto packing = tiff.Find<uint16_t>(TIFFTAG_COMPRESSION);
  const auto sampleKind = tiff.Find<uint16_t>(TIFFTAG_SAMPLEFORMAT);
  return TIFFIsCODECConfigured(packing) && packing != COMPRESSION_OJPEG && packing != COMPRESSION_JBIG &&
         (sampleKind == SAMPLEFORMAT_UINT || sampleKind == SAMPLEFORMAT_VOID);
}

// ---- Pixels ----

// The picture is cut into strips of rows, or into tiles. The library takes one without a place from the
// file's first bytes.
bool HasAllParts(const TiffFile& tiff) {
  const uint32_t count = TIFFIsTiled(tiff) ? TIFFNumberOfTiles(tiff) : TIFFNumberOfStrips(tiff);
  for (uint32_t i = 0; i < count; ++i) {
    if (TIFFGetStrileOffset(tiff, i) == 0) return false;
  }
  return true;
}

uint32_t PartHeight(const TiffFile& tiff) {
  return std::min(tiff.Find<uint32_t>(TIFFIsTiled(tiff) ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP),
                  tiff.Find<uint32_t>(TIFFTAG_IMAGELENGTH));
}

bool ReadParts(const TiffFile& tiff, const StoredColors& colors, const PictureInfo& info, uint8_t* pixels) {
  const bool areTiles = TIFFIsTiled(tiff);
  const auto readPart = areTiles ? TIFFReadEncodedTile : TIFFReadEncodedStrip;
  const auto partSize = uint64_t(areTiles ? TIFFTileSize(tiff) : TIFFStripSize(tiff));
  const auto rowBytes = uint64_t(areTiles ? TIFFTileRowSize(tiff) : TIFFScanlineSize(tiff));
  const auto partWidth = tiff.Find<uint32_t>(areTiles ? TIFFTAG_TILEWIDTH : TIFFTAG_IMAGEWIDTH);
  const uint32_t partHeight = PartHeight(tiff), across = (uint32_t(info.width) - 1) / partWidth + 1;
  const uint32_t partCount = across * ((uint32_t(info.height) - 1) / partHeight + 1);
  if (rowBytes == 0 || partSize / partHeight < rowBytes || !FileAtWork::Allows(partSize)) return false;

  // The samples of a pixel lie together, or each of them in parts of its own.
  const bool hasPlanes = tiff.Find<uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
  const int samplesInPart = hasPlanes ? 1 : tiff.Find<uint16_t>(TIFFTAG_SAMPLESPERPIXEL);
  const int usedSamples = colors.SampleCount();
  std::vector<std::vector<uint8_t>> planes(hasPlanes ? usedSamples : 1);
  for (std::vector<uint8_t>& plane : planes) plane.resize(partSize);

  for (uint32_t part = 0; part < partCount; ++part) {
    const uint64_t left = uint64_t{part % across} * partWidth, top = uint64_t{part / across} * partHeight;
    const auto width = int32_t(std::min<uint64_t>(partWidth, info.width - left));
    const auto height = int32_t(std::min<uint64_t>(partHeight, info.height - top));
    for (uint32_t i = 0; i < planes.size(); ++i) {
      if (readPart(tiff, i * partCount + part, planes[i].data(), tmsize_t(partSize)) < 0) return false;
    }
    StoredRow row(colors, width);
    std::vector<uint16_t> samples(size_t(width) * samplesInPart);
    uint8_t* texels = pixels + top * info.RowBytes() + left * BytesPerPixel(info.depthCode);
    for (int32_t y = 0; y < height; ++y, texels += info.RowBytes()) {
      int sample = 0;
      for (const std::vector<uint8_t>& plane : planes) {
        constexpr bool isBigEndian = std::endian::native == std::endian::big;  // the library has turned them
        ReadSamples(&plane[y * rowBytes], colors.bits, isBigEndian, samples);
        for (int i = 0; i < samplesInPart && sample < usedSamples; ++i, ++sample) {
          const uint16_t* from = &samples[i];
          for (uint16_t& value : row.Samples(sample)) value = *from, from += samplesInPart;
        }
      }
      row.Store(info.depthCode, texels);
      if (!RfrmMapProgress((double(part) + double(y + 1) / height) / double(partCount))) return false;
    }
  }
  return true;
}

// The library knows how to make them red, green and blue.
bool ReadVideoColors(const TiffFile& tiff, const PictureInfo& info, uint8_t* pixels) {
  char message[1024];
  TIFFRGBAImage image;
  if (!TIFFRGBAImageBegin(&image, tiff, true, message)) return false;
  image.req_orientation = image.orientation;  // the rows stay as they are
  const uint32_t partHeight = PartHeight(tiff);
  bool isRead = true;
  for (uint32_t top = 0; isRead && top < image.height; top += partHeight) {
    const uint32_t height = std::min(partHeight, image.height - top);
    const std::span texels(reinterpret_cast<uint32_t*>(pixels) + uint64_t{top} * image.width,
                           uint64_t{height} * image.width);
    image.row_offset = int(top);
    isRead = TIFFRGBAImageGet(&image, texels.data(), image.width, height) &&
             RfrmMapProgress(double(top + height) / info.height);
    for (uint32_t& texel : texels) texel = std::rotl(texel, 8);  // alpha comes first
  }
  TIFFRGBAImageEnd(&image);
  return isRead;
}

}  // namespace

bool TiffInfo(Bytes file, PictureInfo& info) {
  return UseLibrary(file, [&](const TiffFile& tiff) {
    StoredColors colors;
    return Describe(tiff, colors, info);
  });
}

bool ReadTiff(Bytes file, const PictureInfo& info, uint8_t* pixels) {
  return UseLibrary(file, [&](const TiffFile& tiff) {
    StoredColors colors;
    PictureInfo found;
    if (!Describe(tiff, colors, found) || found.width != info.width || found.height != info.height)
      return false;
    if (!HasAllParts(tiff)) return false;
    const bool isRead =
        HasVideoColors(tiff) ? ReadVideoColors(tiff, info, pixels) : ReadParts(tiff, colors, info, pixels);
    return isRead && !tiff.IsDamaged();
  });
}

}  // namespace engine
