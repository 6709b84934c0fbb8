#include <OpenEXR/ImfRgbaFile.h>
#include <OpenEXR/ImfTiledRgbaFile.h>
#include <png.h>
#include <tiffio.h>

#include <fstream>

#include "engine/media/hdr_images.h"
#include "tests/engine/media/import_files.h"

// A few bytes can claim pictures of any size. Whatever libraries do with them, memory stays near the budget.
namespace engine {
namespace {

constexpr uint64_t kBudget = 64 << 20;

// The most that a call has had in memory beside what was there before, in bytes.
template <class Call>
uint64_t PeakOf(Call call) {
  const auto read = [](const char* name) {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
      if (line.starts_with(name)) return std::stoull(line.substr(line.find(':') + 1)) * 1024;
    }
    return 0ull;
  };
  std::ofstream("/proc/self/clear_refs") << 5;
  const uint64_t before = read("VmRSS");
  call();
  return read("VmHWM") - std::min<uint64_t>(before, read("VmHWM"));
}

class MediaMemory : public ImportFiles {
 protected:
  MediaMemory() {
    FreeAllHeaps();
    InitHeaps(kBudget);
  }

  // What a text chunk of a PNG file unpacks to a few megabytes.
  std::string PackedText() {
    const std::string path = folder / "text.png", text(7'000'000, 'a');
    FILE* file = std::fopen(path.c_str(), "wb");
    png_structp writer = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(writer);
    png_init_io(writer, file);
    png_set_IHDR(writer, info, 1, 1, 8, PNG_COLOR_TYPE_GRAY, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    png_text entry = {};
    entry.compression = PNG_TEXT_COMPRESSION_zTXt;
    entry.key = const_cast<char*>("Comment");
    entry.text = const_cast<char*>(text.c_str());
    entry.text_length = text.size();
    png_set_text(writer, info, &entry, 1);
    png_write_info(writer, info);
    const png_byte row = 0;
    png_write_row(writer, &row);
    png_write_end(writer, nullptr);
    png_destroy_write_struct(&writer, &info);
    std::fclose(file);
    return folder.Read("text.png");
  }

  // A single texel. Four bytes behind a name in its header say something else.
  template <class File, class... Tile>
  std::string ExrThatClaims(std::string_view name, size_t place, uint32_t number, Tile... tile) {
    const Imf::Rgba texel;
    {
      Imf::Header header(1, 1);
      header.compression() = Imf::NO_COMPRESSION;
      File file((folder / "texel.exr").c_str(), header, Imf::WRITE_RGBA, tile...);
      file.setFrameBuffer(&texel, 1, 1);
      if constexpr (sizeof...(tile) == 0) {
        file.writePixels(1);
      } else {
        file.writeTile(0, 0);
      }
    }
    std::string bytes = folder.Read("texel.exr");
    StoreLittleEndian(&bytes[bytes.find(name) + name.size() + place], number);
    return bytes;
  }
};

TEST_F(MediaMemory, StaysNearTheBudget) {
  using namespace std::literals;
  const std::string withText = PackedText();
  const size_t text = withText.find("zTXt") - 4, end = text + 12 + LoadBigEndian<uint32_t>(&withText[text]);
  std::string texts = withText.substr(0, end);
  for (int i = 0; i < 60; ++i) texts += withText.substr(text, end - text);
  texts += withText.substr(end);

  std::string movie = test_support::FixtureBytes("rgba8_raw.mov");
  StoreBigEndian(&movie[movie.find("stsz") + 8], uint32_t{1});
  StoreBigEndian(&movie[movie.find("stsz") + 12], uint32_t{25'000'000});
  StoreBigEndian(&movie[movie.find("stts") + 12], uint32_t{25'000'000});

  const std::string image =
      "GIF89a\x98\x3A\x98\x3A\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0;"s;
  const std::string exr = "\x76\x2F\x31\x01\x02\0\0\0a\0string\0\0\0\xC0\x23"s;  // 600 MB

  PictureInfo info;
  const struct {
    const char* name;
    std::string bytes;
    bool (*describe)(FileSpec*, PictureInfo&);
    bool isSound;
    int32_t error;
  } cases[] = {
      {"wide.gif", image, QtutImageInfo, false, 12},
      {"texts.png", texts, QtutImageInfo, true, 0},
      {"long.mov", movie, QtutMovieInfo, false, 13},
      {"attribute.exr", exr, ExrOpenMap, false, 0},
      {"wide.exr", ExrThatClaims<Imf::RgbaOutputFile>("dataWindow\0box2i\0"sv, 4 + 8, 130'000'000),
       ExrOpenMap, false, 12},
      {"high.exr", ExrThatClaims<Imf::RgbaOutputFile>("dataWindow\0box2i\0"sv, 4 + 12, 1'000'000'000),
       ExrOpenMap, false, 0},
      {"tile.exr",
       ExrThatClaims<Imf::TiledRgbaOutputFile>("tiles\0tiledesc\0"sv, 4, 130'000'000, 1, 1, Imf::ONE_LEVEL),
       ExrOpenMap, false, 12},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    FileSpec* file = Stored(test.name, test.bytes);
    EXPECT_LT(PeakOf([&] { EXPECT_EQ(test.describe(file, info), test.isSound); }), 2 * kBudget);
    EXPECT_EQ(errors.number, test.error);
    ResetErrorState();
  }
}

// Painting programs keep them in a tag, which may be far larger than the picture.
TEST_F(MediaMemory, LayersOfTiffFilesAreNotCopied) {
  const std::vector<uint8_t> layers(20 << 20);
  uint8_t pixel = 50;
  TIFF* const tiff = TIFFOpen((folder / "layers.tif").c_str(), "w");
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 1);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
  TIFFSetField(tiff, TIFFTAG_IMAGESOURCEDATA, uint32_t(layers.size()), layers.data());
  TIFFWriteEncodedStrip(tiff, 0, &pixel, 1);
  TIFFClose(tiff);

  FileSpec* const file = Spec("layers.tif");
  PictureInfo info;
  uint8_t pixels[4];
  ASSERT_TRUE(QtutImageInfo(file, info));
  EXPECT_LT(PeakOf([&] { EXPECT_TRUE(QtutReadImage(file, info, pixels)); }), layers.size() * 3 / 2);
  EXPECT_EQ(pixels[1], pixel);
}

// Its pixels, the largest block that the engine asks for, leave nothing of the budget to the library.
TEST_F(MediaMemory, APictureThatJustFitsIsRead) {
  for (const char* name : {"palette.gif", "rgba8_lzw.tif", "rgb8.jp2", "rgb8_progressive.jpg"}) {
    SCOPED_TRACE(name);
    FileSpec* file = Picture(name);
    PictureInfo info;
    ASSERT_TRUE(QtutImageInfo(file, info));
    std::vector<uint8_t> pixels(info.Size());
    MemoryShare others;
    const uint64_t forTheFile = test_support::FixtureBytes(name).size() + 64;
    ASSERT_TRUE(others.Take(HeapFreeBudget() - forTheFile));
    EXPECT_TRUE(QtutReadImage(file, info, pixels.data()));
    EXPECT_EQ(Error(), "");
    ResetErrorState();
  }
}

}  // namespace
}  // namespace engine
