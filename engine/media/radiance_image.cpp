#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string_view>

#include "engine/media/hdr_images.h"
#include "engine/media/picture_file.h"
#include "engine/media/rgbe.h"
#include "engine/runtime/map_progress.h"

// Lines of text, the last of which gives the size, then rows of pixels: red, green, blue and their common
// exponent.
namespace engine {

// ---- ReadRadianceHeader ----

static std::string_view Trim(std::string_view text) {
  const size_t first = text.find_first_not_of(' ');
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

// Keywords count in any case of their letters.
static bool StartsWith(std::string_view text, std::string_view keyword) {
  const auto capital = [](char letter) { return letter >= 'a' && letter <= 'z' ? letter - 32 : letter; };
  return text.size() >= keyword.size() &&
         std::equal(keyword.begin(), keyword.end(), text.begin(),
                    [=](char a, char b) { return capital(a) == capital(b); });
}
static bool IsSame(std::string_view text, std::string_view keyword) {
  return text.size() == keyword.size() && StartsWith(text, keyword);
}

static std::string_view TakeWord(std::string_view& text) {
  const std::string_view word = text.substr(0, text.find(' '));
  text = Trim(text.substr(word.size()));
  return word;
}

// 0 where the text does not begin with a number.
template <class T>
static T ParseNumber(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  T number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

static bool StartsWithAxis(std::string_view text) {
  return StartsWith(text, "+X") || StartsWith(text, "-X") || StartsWith(text, "+Y") || StartsWith(text, "-Y");
}

// "-Y 480 +X 640" or the other way round. Rows run along X from the top whatever the order and the signs.
static bool ParseRadianceResolution(std::string_view line, PictureInfo& info) {
  info = {.depthCode = 34, .hasAlpha = false};
  for (int i = 0; i < 2; ++i) {
    const std::string_view axis = TakeWord(line);
    if (axis.size() != 2 || !StartsWithAxis(axis)) return false;
    int32_t& count = IsSame(axis.substr(1), "X") ? info.width : info.height;
    if (count != 0) return false;
    count = ParseNumber<int32_t>(TakeWord(line));
  }
  return info.IsValid();
}

// What stands before the line of the format is not interpreted.
static bool ParseRadianceHeader(FileSpec* file, PictureInfo& info, RadianceHeader& header) {
  header = {};
  const auto nextLine = [=] { return Trim(BfioReadLine(file).View()); };
  if (!IsSame(nextLine(), "#?RADIANCE")) return false;
  for (bool hasFormat = false; !BfioAtEnd(file);) {
    const std::string_view line = nextLine();
    if (line.starts_with('#')) continue;
    const size_t equals = std::min(line.find('='), line.size());
    const std::string_view key = Trim(line.substr(0, equals));
    const std::string_view value = Trim(line.substr(std::min(equals + 1, line.size())));
    if (!hasFormat) {
      if (!IsSame(key, "FORMAT")) continue;
      hasFormat = true;
      header.isXyz = IsSame(value, "32-bit_rle_xyze");
      if (!header.isXyz && !IsSame(value, "32-bit_rle_rgbe")) return false;
    } else if (StartsWith(line, "EXPOSURE")) {
      header.exposure = ParseNumber<float>(value);
    } else if (StartsWithAxis(line)) {
      header.dataOffset = BfioTell(file);
      return ParseRadianceResolution(line, info);
    }
  }
  return false;
}

bool ReadRadianceHeader(FileSpec* file, PictureInfo& info, RadianceHeader& header) {
  constexpr int64_t kShortestScanline = 4;
  return (NameEndsWith(file, ".HDR") || NameEndsWith(file, ".PIC")) && ReadPictureFile(file, [&] {
           if (!ParseRadianceHeader(file, info, header)) return false;
           if (info.height > (BfioGetLength(file) - header.dataOffset) / kShortestScanline) info = {};
           return true;
         });
}

// ---- ReadRadianceRows ----

// A marker, 2 2 and the width, then each of the four components for itself. A code n up to 128 stands
// before n bytes, a greater one before a byte that comes n - 128 times.
static bool ReadRadianceRleScanline(FileSpec* file, int32_t width, uint8_t* row) {
  constexpr uint8_t kLongestLiteral = 128;
  BfioReadLong(file);
  for (int component = 0; component < 4; ++component) {
    for (int32_t column = 0; column < width;) {
      const uint8_t code = BfioReadByte(file);
      const bool isRun = code > kLongestLiteral;
      const int32_t count = isRun ? code - kLongestLiteral : code;
      if (errors.AbortFlag || count > width - column) return false;
      uint8_t bytes[kLongestLiteral];
      if (isRun) {
        std::memset(bytes, BfioReadByte(file), size_t(count));
      } else {
        BfioReadBytes(file, bytes, uint64_t(count));
      }
      for (int32_t i = 0; i < count; ++i) row[size_t(4) * column++ + component] = bytes[i];
    }
  }
  return true;
}

// Whole pixels. 1 1 1 n repeats the one before n times; directly behind such a marker the next one counts
// 256 times as much.
static bool ReadRadianceFlatScanline(FileSpec* file, int32_t width, uint8_t* row) {
  constexpr uint32_t kRepeat = 0x010101;
  uint32_t previous = 0;
  int shift = 0;
  for (int32_t column = 0; column < width;) {
    const uint32_t pixel = BfioReadLong(file);
    const bool isRepeat = pixel >> 8 == kRepeat;
    if (errors.AbortFlag || (isRepeat && shift > 24)) return false;
    const uint64_t count = isRepeat ? uint64_t{pixel & 255} << shift : 1;
    if (count > uint64_t(width - column)) return false;
    shift = isRepeat ? shift + 8 : 0;
    if (!isRepeat) previous = pixel;
    for (uint64_t i = 0; i < count; ++i) StoreBigEndian(row + size_t(4) * column++, previous);
  }
  return true;
}

// To the primaries of ITU-R BT.709 and the white D65.
static void XyzeToRgbe(uint8_t* pixel) {
  constexpr float kBrightest = 0x1.fffffep126f;  // that the exponent byte can tell
  const float scale = RgbeTable[pixel[3]];
  const float x = pixel[0] * scale, y = pixel[1] * scale, z = pixel[2] * scale;
  float colors[3] = {3.240479f * x - 1.53715f * y - 0.498535f * z,
                     -0.969256f * x + 1.875992f * y + 0.041556f * z,
                     0.055648f * x - 0.204043f * y + 1.057311f * z};
  for (float& color : colors) color = std::clamp(color, 0.0f, kBrightest);
  const float brightest = std::max({colors[0], colors[1], colors[2]});
  if (brightest < 1e-6f) {
    std::memset(pixel, 0, 4);
    return;
  }
  int exponent;
  const float factor = std::frexp(brightest, &exponent) * 255.9999f / brightest;
  for (int i = 0; i < 3; ++i) pixel[i] = uint8_t(colors[i] * factor);
  pixel[3] = uint8_t(exponent + 128);
}

// The first row tells how all are coded. Pixels that begin with 2 2 as well are told apart by the width.
bool ReadRadianceRows(FileSpec* file, const PictureInfo& info, const RadianceHeader& header,
                      uint8_t* pixels) {
  return ReadPictureFile(file, [&] {
    BfioSeek(file, header.dataOffset);
    const uint32_t start = BfioPeekLong(file);
    const bool inRuns = start >> 16 == 0x0202 && int32_t(start & 0xFFFF) == info.width;
    const auto readScanline = inRuns ? ReadRadianceRleScanline : ReadRadianceFlatScanline;
    for (int32_t row = 0; row < info.height; ++row, pixels += info.RowBytes()) {
      if (!readScanline(file, info.width, pixels)) return false;
      if (header.isXyz) {
        for (int32_t column = 0; column < info.width; ++column) XyzeToRgbe(pixels + size_t(4) * column);
      }
      if (!RfrmMapProgress(double(row + 1) / info.height)) return false;
    }
    return true;
  });
}

}  // namespace engine
