#include "engine/media/quicktime/tiff_picture.h"

#include <functional>

namespace engine {

uint64_t TiffNumbers::At(uint64_t index) const {
  const Bytes number = bytes.subspan(index * size, size);
  uint64_t value = 0;
  for (size_t i = 0; i < size; ++i) value = value << 8 | number[isBigEndian ? i : size - 1 - i];
  return value;
}

// None when they don't all lie in the file.
static Bytes BytesAt(Bytes file, uint64_t place, uint64_t size) {
  return place <= file.size() && size <= file.size() - place ? file.subspan(place, size) : Bytes();
}

Bytes TiffPicture::Part(uint64_t index) const {
  const uint64_t place = partPlaces.At(index);
  if (place == 0 || place >= file.size()) return {};
  const uint64_t rest = file.size() - place;
  const uint64_t size = index < partSizes.Count() ? partSizes.At(index) : 0;
  return file.subspan(place, size == 0 ? rest : std::min(size, rest));  // old programs don't tell sizes
}

bool TiffPicture::IsForLibrary() const {
  switch (packing) {
    case TiffPacking::faxRows:
    case TiffPacking::fax3:
    case TiffPacking::fax4:
      return true;
    default:
      return hasVideoColors && packing != TiffPacking::jpeg;
  }
}

namespace {

// ---- Tags ----

enum Tag : uint16_t {
  kWidth = 256,
  kHeight = 257,
  kSampleBits = 258,
  kPacking = 259,
  kColorKind = 262,
  kBitOrder = 266,
  kStripPlaces = 273,
  kSamplesOfPixel = 277,
  kStripHeight = 278,
  kStripSizes = 279,
  kSampleOrder = 284,
  kPrediction = 317,
  kPalette = 320,
  kTileWidth = 322,
  kTileHeight = 323,
  kTilePlaces = 324,
  kTileSizes = 325,
  kFurtherSamples = 338,
  kSampleKind = 339,
  kJpegTables = 347,
  kBlackAndWhite = 532,
};

// Of the first directory.
class TiffTags {
 public:
  explicit TiffTags(Bytes bytes) : file(bytes), isBigEndian(bytes[0] == 'M') {
    constexpr uint64_t kWide = 43;  // for files beyond 4 GB
    const bool isWide = Load(2, 2) == kWide;
    wordSize = isWide ? 8 : 4;
    entrySize = 4 + 2 * wordSize;
    const uint64_t directory = Load(wordSize, wordSize), countSize = isWide ? 8 : 2;
    const uint64_t count = Load(directory, countSize);
    if (count <= file.size() / entrySize) entries = BytesAt(file, directory + countSize, count * entrySize);
  }

  TiffNumbers Find(Tag tag) const {
    constexpr uint8_t kSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 0, 0, 4, 0, 0, 8};  // of types
    for (Bytes entry = entries; !entry.empty(); entry = entry.subspan(entrySize)) {
      if (Load(entry.first(2)) != tag) continue;
      const uint64_t type = Load(entry.subspan(2, 2)), count = Load(entry.subspan(4, wordSize));
      const size_t size = type < std::size(kSizes) ? kSizes[type] : 0;
      if (size == 0 || count > file.size() / size) return {};
      const Bytes word = entry.subspan(4 + wordSize, wordSize);
      const bool isHere = count * size <= wordSize;
      return {isHere ? word.first(count * size) : BytesAt(file, Load(word), count * size), size, isBigEndian};
    }
    return {};
  }
  uint64_t Number(Tag tag, uint64_t otherwise) const {
    const TiffNumbers numbers = Find(tag);
    return numbers.Count() > 0 ? numbers.At(0) : otherwise;
  }

 private:
  uint64_t Load(Bytes number) const {
    return number.empty() ? 0 : TiffNumbers{number, number.size(), isBigEndian}.At(0);
  }
  uint64_t Load(uint64_t place, uint64_t size) const { return Load(BytesAt(file, place, size)); }

  Bytes file, entries;
  bool isBigEndian;
  size_t wordSize = 0, entrySize = 0;
};

// ---- What they say ----

bool ReadSize(const TiffTags& tags, TiffPicture& picture) {
  const uint64_t width = tags.Number(kWidth, 0), height = tags.Number(kHeight, 0);
  picture.width = int32_t(width);
  picture.height = int32_t(height);
  return width > 0 && width <= INT32_MAX && height > 0 && height <= INT32_MAX;
}

bool ReadSampleFormat(const TiffTags& tags, TiffPicture& picture) {
  constexpr uint64_t kWhole = 1, kUnknown = 4, kPlanes = 2, kLowBitsFirst = 2, kDifferences = 2;
  constexpr uint64_t kMostSamples = UINT16_MAX, kMostBits = 16;
  const uint64_t samples = tags.Number(kSamplesOfPixel, 1), kind = tags.Number(kSampleKind, kWhole);
  const uint64_t prediction = tags.Number(kPrediction, 1);
  const TiffNumbers bits = tags.Find(kSampleBits);
  const uint64_t firstBits = tags.Number(kSampleBits, 1);
  for (uint64_t i = 0; i < std::min(bits.Count(), samples); ++i) {
    if (bits.At(i) != firstBits) return false;
  }
  if (samples == 0 || samples > kMostSamples || firstBits == 0 || firstBits > kMostBits) return false;
  picture.samples = int(samples);
  picture.colors.bits = int(firstBits);
  picture.isBigEndian = picture.file[0] == 'M';
  picture.startsWithLowBits = tags.Number(kBitOrder, 1) == kLowBitsFirst;
  picture.hasDifferences = prediction == kDifferences;
  picture.hasPlanes = tags.Number(kSampleOrder, 1) == kPlanes && samples > 1;
  return (kind == kWhole || kind == kUnknown) && prediction <= kDifferences;
}

bool ReadPalette(const TiffTags& tags, StoredColors& colors) {
  const TiffNumbers numbers = tags.Find(kPalette);
  const uint64_t size = uint64_t{1} << colors.bits;
  if (numbers.Count() < 3 * size) return false;
  uint64_t highest = 0;
  colors.palette.resize(size);
  for (uint64_t i = 0; i < 3 * size; ++i) {
    highest = std::max(highest, numbers.At(i));
    colors.palette[i % size][i / size] = uint16_t(numbers.At(i));
  }
  for (auto& color : colors.palette) {
    for (uint16_t& channel : color) channel *= highest < 256 ? 257 : 1;  // some programs store bytes
  }
  return true;
}

bool ReadColors(const TiffTags& tags, TiffPicture& picture) {
  enum { kWhiteIsLow, kBlackIsLow, kRedGreenBlue, kPaletteIndex, kInks = 5, kVideo };
  constexpr uint64_t kMultiplied = 1;
  StoredColors& colors = picture.colors;
  const uint64_t kind = tags.Number(kColorKind, UINT64_MAX);
  switch (kind) {
    case kWhiteIsLow:
    case kBlackIsLow:
      break;
    case kRedGreenBlue:
    case kVideo:
      colors.model = ColorModel::rgb;
      break;
    case kPaletteIndex:
      colors.model = ColorModel::palette;
      if (!ReadPalette(tags, colors)) return false;
      break;
    case kInks:
      colors.model = ColorModel::cmyk;
      break;
    default:
      return false;
  }
  colors.highIsDark = kind == kWhiteIsLow || kind == kInks;
  picture.hasVideoColors = kind == kVideo;
  const Bytes black = tags.Find(kBlackAndWhite).bytes;  // begins with its numerator
  picture.hasVideoBlack =
      std::ranges::any_of(black.first(std::min<size_t>(black.size(), 4)), std::identity());
  if (picture.samples > colors.ColorSamples()) {
    const bool isMultiplied = tags.Number(kFurtherSamples, 0) == kMultiplied;
    colors.alpha = isMultiplied ? StoredAlpha::multiplied : StoredAlpha::straight;
  }
  return picture.samples >= colors.ColorSamples();
}

bool ReadPacking(const TiffTags& tags, TiffPicture& picture) {
  picture.packing = TiffPacking(tags.Number(kPacking, 1));
  picture.jpegTables = tags.Find(kJpegTables).bytes;
  if (picture.IsForLibrary()) return !picture.hasPlanes && picture.colors.alpha == StoredAlpha::none;
  switch (picture.packing) {
    case TiffPacking::none:
    case TiffPacking::lzw:
    case TiffPacking::deflate:
    case TiffPacking::oldDeflate:
    case TiffPacking::runs:
      return true;
    case TiffPacking::jpeg:
      return picture.colors.bits == 8;
    default:
      return false;
  }
}

bool FindParts(const TiffTags& tags, TiffPicture& picture) {
  const uint64_t tileWidth = tags.Number(kTileWidth, 0), all = picture.height;
  picture.hasTiles = tileWidth != 0;
  const uint64_t width = picture.hasTiles ? tileWidth : picture.width;
  const uint64_t height =
      picture.hasTiles ? tags.Number(kTileHeight, 0) : std::min(tags.Number(kStripHeight, all), all);
  if (picture.hasTiles && picture.IsForLibrary()) return false;
  if (width > INT32_MAX || height == 0 || height > INT32_MAX) return false;
  picture.partWidth = int32_t(width);
  picture.partHeight = int32_t(height);
  picture.partPlaces = tags.Find(picture.hasTiles ? kTilePlaces : kStripPlaces);
  picture.partSizes = tags.Find(picture.hasTiles ? kTileSizes : kStripSizes);
  const uint64_t planes = picture.hasPlanes ? picture.samples : 1;
  return picture.partPlaces.Count() / planes / picture.PartsAcross() >= picture.PartsDown();
}

}  // namespace

bool DescribeTiff(Bytes file, TiffPicture& picture) {
  const TiffTags tags(file);
  picture.file = file;
  return ReadSize(tags, picture) && ReadSampleFormat(tags, picture) && ReadColors(tags, picture) &&
         ReadPacking(tags, picture) && FindParts(tags, picture);
}

}  // namespace engine
