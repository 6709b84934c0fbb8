#include <png.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <map>
#include <span>

#include "common/byte_writer.h"
#include "common/packed_row.h"
#include "tools/resource_builder/kinds.h"

namespace resource_builder {

namespace {

struct Picture {
  uint32_t width = 0, height = 0;
  std::vector<uint32_t> pixels;  // 0xAARRGGBB, row by row from the top
};

}  // namespace

static Picture ReadPng(const SourceLine& line, const std::string& path) {
  png_image image = {};
  image.version = PNG_IMAGE_VERSION;
  Picture picture;
  if (png_image_begin_read_from_file(&image, path.c_str())) {
    image.format = PNG_FORMAT_BGRA;  // as the machine stores our words
    picture = {image.width, image.height, std::vector<uint32_t>(size_t(image.width) * image.height)};
    png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr);
  }
  if (PNG_IMAGE_FAILED(image)) throw SourceError(line, path + ": " + image.message);
  return picture;
}

static uint32_t ReadColor(const SourceLine& line, const std::string& text) {
  if (text == "clear") return 0;
  uint32_t color = 0;
  const char* end = text.data() + text.size();
  if ((text.size() != 6 && text.size() != 8) || std::from_chars(text.data(), end, color, 16).ptr != end) {
    throw SourceError(line, "a colour is RRGGBB, AARRGGBB or \"clear\"");
  }
  return text.size() == 6 ? 0xFF000000 | color : color;
}

// `readOther` gets the settings that are not colours.
template <class ReadOther>
static Picture ReadCharacters(const ResourceSource& source, ReadOther readOther) {
  std::map<char, uint32_t> colors;
  Picture picture;
  for (const SourceLine& line : source.lines) {
    std::string name, value;
    if (ReadSetting(line, name, value)) {
      if (name.size() == 1) {
        colors[name[0]] = ReadColor(line, value);
      } else {
        readOther(line, name, value);
      }
      continue;
    }
    if (picture.height++ == 0) picture.width = uint32_t(line.text.size());
    if (line.text.size() != picture.width) throw SourceError(line, "the row is not as long as the first one");
    for (const char character : line.text) {
      const auto color = colors.find(character);
      if (color == colors.end()) {
        throw SourceError(line, std::string("the character ") + character + " has no colour");
      }
      picture.pixels.push_back(color->second);
    }
  }
  if (picture.height == 0) throw SourceError(source.heading, "the picture has no rows");
  return picture;
}

// A control byte c up to 127 is followed by one pixel that stands for c + 1 equal ones, a higher one by
// c - 127 different pixels.
static void AddRuns(ByteWriter& bytes, const std::vector<uint32_t>& pixels) {
  constexpr ptrdiff_t kLongestRun = 128;
  for (auto run = pixels.begin(); run != pixels.end();) {
    const auto limit = run + std::min(kLongestRun, pixels.end() - run);
    auto end = std::find_if(run, limit, [run](uint32_t pixel) { return pixel != *run; });
    if (end - run > 1) {
      bytes.Add(uint8_t(end - run - 1), *run);
    } else {
      end = std::adjacent_find(run, limit);
      bytes.Add(uint8_t(end - run + 127));
      std::for_each(run, end, [&bytes](uint32_t pixel) { bytes.Add(pixel); });
    }
    run = end;
  }
}

static Picture ReadPicture(const ResourceSource& source) {
  std::string name, value;
  if (source.lines.size() == 1 && ReadSetting(source.lines[0], name, value) && name == "file") {
    return ReadPng(source.lines[0], FilePath(source, value));
  }
  return ReadCharacters(source, [](const SourceLine& line, const std::string& other, const std::string&) {
    throw SourceError(line, "\"" + other + "\" is not known here");
  });
}

std::string MakePicture(const ResourceSource& source) {
  const Picture picture = ReadPicture(source);
  ByteWriter bytes;
  bytes.Add(picture.width, picture.height);
  AddRuns(bytes, picture.pixels);
  return bytes.Content();
}

// ---- Drawings ----

static constexpr uint32_t kPixelsPerInch = 72 << 16;

// Red, green and blue of a row come one after the other, packed together.
static void AddPackedRow(ByteWriter& bytes, std::span<const uint32_t> pixels) {
  constexpr size_t kLongestShortRow = 250;  // bytes in memory; the size of a longer one takes 16 bits
  std::vector<uint8_t> planes;
  for (const int shift : {16, 8, 0}) {
    for (const uint32_t pixel : pixels) planes.push_back(uint8_t(pixel >> shift));
  }
  std::vector<uint8_t> packed(size_t(PackedRowLimit(int64_t(planes.size()))));
  packed.resize(size_t(PackRow(planes.data(), int64_t(planes.size()), packed.data()) - packed.data()));
  if (pixels.size_bytes() > kLongestShortRow) {
    bytes.Add(uint16_t(packed.size()));
  } else {
    bytes.Add(uint8_t(packed.size()));
  }
  bytes.AddText({reinterpret_cast<const char*>(packed.data()), packed.size()});
}

// The second version: its header, a clip, and one instruction that draws all pixels.
// Programs differ in whether they take narrower rows for packed.
std::string MakeDrawing(const ResourceSource& source) {
  constexpr uint32_t kLeastWidth = 3, kMostWidth = 4095, kMostHeight = INT16_MAX;
  const Picture picture = ReadPicture(source);
  if (picture.width < kLeastWidth || picture.width > kMostWidth || picture.height > kMostHeight) {
    throw SourceError(source.heading, "a drawing is 3 to 4095 pixels wide and up to 32767 high");
  }
  if (std::ranges::any_of(picture.pixels, [](uint32_t pixel) { return pixel >> 24 != 255; })) {
    throw SourceError(source.heading, "a drawing has no clear pixels");
  }
  ByteWriter bytes;
  const auto addFrame = [&] {
    bytes.Add(uint16_t(0), uint16_t(0), uint16_t(picture.height), uint16_t(picture.width));
  };
  bytes.Add(uint16_t(0));  // the size, which later versions of the format left unused
  addFrame();
  bytes.Add(uint16_t(0x0011), uint16_t(0x02FF), uint16_t(0x0C00));
  bytes.Add(uint16_t(0xFFFE), uint16_t(0), kPixelsPerInch, kPixelsPerInch);
  addFrame();
  bytes.Add(0, uint16_t(0x0001), uint16_t(10));
  addFrame();

  constexpr uint16_t kDirectColors = 16, kBits = 32, kChannels = 3, kChannelBits = 8, kPlanes = 4, kCopy = 0;
  bytes.Add(uint16_t(0x009A), 0x000000FF, uint16_t(0x8000 | picture.width * 4));
  addFrame();
  bytes.Add(uint16_t(0), kPlanes, 0, kPixelsPerInch, kPixelsPerInch);
  bytes.Add(kDirectColors, kBits, kChannels, kChannelBits, 0, 0, 0);
  addFrame();  // from
  addFrame();  // to
  bytes.Add(kCopy);
  for (size_t row = 0; row < picture.pixels.size(); row += picture.width) {
    AddPackedRow(bytes, {&picture.pixels[row], picture.width});
  }
  if (bytes.Size() % 2 != 0) bytes.Add(uint8_t(0));
  bytes.Add(uint16_t(0x00FF));
  return bytes.Content();
}

// ---- Cursors ----

static constexpr uint32_t kCursorSide = 16;

namespace {

struct Cursor {
  Picture picture;
  uint16_t column = 0, row = 0;  // that point
};

struct CursorPixels {
  std::vector<uint32_t> colors = {0xFFFFFFFF};  // where a cursor is clear, white leaves the screen as it is
  std::string indexes;                          // of the colours, a byte for each pixel
  std::array<uint16_t, kCursorSide> blackBits = {}, maskBits = {};
};

}  // namespace

static Cursor ReadCursor(const ResourceSource& source) {
  Cursor cursor;
  bool hasHotSpot = false;
  cursor.picture =
      ReadCharacters(source, [&](const SourceLine& line, const std::string& name, const std::string& value) {
        const std::vector<Word> words = ReadWords({line.place, value});
        if (name != "hot spot" || words.size() != 2) {
          throw SourceError(line, "a cursor has a \"hot spot = COLUMN ROW\"");
        }
        cursor.column = uint16_t(ReadNumber(line, words[0].text, 0, kCursorSide - 1));
        cursor.row = uint16_t(ReadNumber(line, words[1].text, 0, kCursorSide - 1));
        hasHotSpot = true;
      });
  if (!hasHotSpot) throw SourceError(source.heading, "the cursor has no hot spot");
  if (cursor.picture.width != kCursorSide || cursor.picture.height != kCursorSide) {
    throw SourceError(source.heading, "a cursor has 16 rows of 16 characters");
  }
  return cursor;
}

static CursorPixels IndexColors(const ResourceSource& source, const Picture& picture) {
  CursorPixels result;
  for (uint32_t i = 0; i < kCursorSide * kCursorSide; ++i) {
    const uint32_t pixel = picture.pixels[i], alpha = pixel >> 24;
    if (alpha != 0 && alpha != 255) throw SourceError(source.heading, "a cursor has no half-clear colours");
    const uint32_t color = alpha == 0 ? result.colors[0] : pixel;
    const auto known = std::ranges::find(result.colors, color);
    result.indexes += char(known - result.colors.begin());
    if (known == result.colors.end()) result.colors.push_back(color);
    const auto bit = uint16_t(0x8000 >> i % kCursorSide);
    if (alpha != 0) result.maskBits[i / kCursorSide] |= bit;
    if ((color >> 8 & 0xFF) < 128)
      result.blackBits[i / kCursorSide] |= bit;  // green is most of the brightness
  }
  return result;
}

// The colour cursor record, its pixel map, the pixels as a byte each, and their colours.
std::string MakeCursor(const ResourceSource& source) {
  constexpr uint32_t kMapPlace = 96, kPixelsPlace = kMapPlace + 50,
                     kColorsPlace = kPixelsPlace + kCursorSide * kCursorSide;
  const Cursor cursor = ReadCursor(source);
  const CursorPixels pixels = IndexColors(source, cursor.picture);
  ByteWriter bytes;
  bytes.Add(uint16_t(0x8001), kMapPlace, kPixelsPlace, 0, uint16_t(0), 0);
  for (const uint16_t bits : pixels.blackBits) bytes.Add(bits);
  for (const uint16_t bits : pixels.maskBits) bytes.Add(bits);
  bytes.Add(cursor.row, cursor.column, 0, 0);

  constexpr uint16_t kBitsPerPixel = 8, kSide = kCursorSide;
  bytes.Add(0, uint16_t(0x8000 | kSide), uint16_t(0), uint16_t(0), kSide, kSide);
  bytes.Add(uint16_t(0), uint16_t(0), 0, kPixelsPerInch, kPixelsPerInch);
  bytes.Add(uint16_t(0), kBitsPerPixel, uint16_t(1), kBitsPerPixel, 0, kColorsPlace, 0);
  bytes.AddText(pixels.indexes);

  bytes.Add(0, uint16_t(0), uint16_t(pixels.colors.size() - 1));
  for (size_t i = 0; i < pixels.colors.size(); ++i) {
    bytes.Add(uint16_t(i));
    for (const int shift : {16, 8, 0}) bytes.Add(uint16_t((pixels.colors[i] >> shift & 0xFF) * 0x101));
  }
  return bytes.Content();
}

}  // namespace resource_builder
