#include <OpenEXR/ImfChannelList.h>
#include <OpenEXR/ImfHeader.h>
#include <OpenEXR/ImfRgbaFile.h>
#include <OpenEXR/ImfTiledRgbaFile.h>
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "engine/media/hdr_images.h"
#include "tests/engine/media/picture_fixture.h"

namespace engine {
namespace {

constexpr int kWidth = 100, kHeight = 300;  // more rows than the reader takes at a time

// Halves that no compression here changes.
Imf::Rgba TexelAt(int column, int row) {
  return {float(column), float(row), column * row % 7 * 1000.0f, 0.25f};
}

class OpenExrImage : public PictureFixture {
 protected:
  OpenExrImage() {
    for (int row = 0; row < kHeight; ++row) {
      for (int column = 0; column < kWidth; ++column) texels.push_back(TexelAt(column, row));
    }
  }

  // Written by the library.
  FileSpec* WriteExr(const std::string& name, Imf::RgbaChannels channels, Imf::Compression compression,
                     bool inTiles = false) {
    const std::string path = folder / name;
    Imf::Header header(Imath::Box2i({0, 0}, {639, 479}), Imath::Box2i({10, 20}, {109, 319}));
    header.compression() = compression;
    const Imf::Rgba* base = Imf::ComputeBasePointer(texels.data(), header.dataWindow());
    if (inTiles) {
      Imf::TiledRgbaOutputFile file(path.c_str(), header, channels, 32, 16, Imf::ONE_LEVEL);
      file.setFrameBuffer(base, 1, kWidth);
      file.writeTiles(0, file.numXTiles() - 1, 0, file.numYTiles() - 1);
    } else {
      Imf::RgbaOutputFile file(path.c_str(), header, channels);
      file.setFrameBuffer(base, 1, kWidth);
      file.writePixels(kHeight);
    }
    return Spec(name);
  }

  std::vector<Imf::Rgba> texels;
};

TEST_F(OpenExrImage, TexelsOfTheDataWindowAreReadAsTheyAre) {
  const struct {
    Imf::RgbaChannels channels;
    Imf::Compression compression;
    bool inTiles;
    uint32_t depthCode;
  } cases[] = {
      {Imf::WRITE_RGBA, Imf::PIZ_COMPRESSION, false, 65},
      {Imf::WRITE_RGBA, Imf::NO_COMPRESSION, false, 65},
      {Imf::WRITE_RGB, Imf::ZIP_COMPRESSION, false, 49},
      {Imf::WRITE_RGB, Imf::ZIPS_COMPRESSION, true, 49},
  };
  for (const auto& test : cases) {
    FileSpec* file = WriteExr("picture.Exr", test.channels, test.compression, test.inTiles);
    PictureInfo info;
    ASSERT_TRUE(ExrOpenMap(file, info)) << &test - cases;
    EXPECT_EQ(info.depthCode, test.depthCode);
    ASSERT_EQ(info.width, kWidth);
    ASSERT_EQ(info.height, kHeight);
    Pixels pixels(info.Size());
    ASSERT_TRUE(ExrReadMap(file, info, pixels.data())) << &test - cases;
    const size_t texelBytes = BytesPerPixel(info.depthCode);
    for (size_t i = 0; i < texels.size(); ++i) {
      ASSERT_EQ(std::memcmp(&pixels[i * texelBytes], &texels[i], texelBytes), 0) << &test - cases << ' ' << i;
    }
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(OpenExrImage, GreysBecomeColours) {
  FileSpec* file = WriteExr("grey.exr", Imf::WRITE_Y, Imf::ZIP_COMPRESSION);
  PictureInfo info;
  ASSERT_TRUE(ExrOpenMap(file, info));
  Pixels pixels(info.Size());
  ASSERT_TRUE(ExrReadMap(file, info, pixels.data()));
  half color[3];
  std::memcpy(color, &pixels[info.Size() - 6], 6);
  const Imf::Rgba last = texels.back();
  const float grey = 0.2126f * last.r + 0.7152f * last.g + 0.0722f * last.b;
  for (const half channel : color) EXPECT_NEAR(channel, grey, grey / 500);
}

TEST_F(OpenExrImage, DamagedFilesAreRefused) {
  WriteExr("whole.exr", Imf::WRITE_RGB, Imf::ZIP_COMPRESSION);
  const std::string whole = folder.Read("whole.exr");
  for (size_t length = 0; length < whole.size(); length += whole.size() / 50) {
    FileSpec* file = Write("cut.exr", whole.substr(0, length));
    PictureInfo info;
    if (!ExrOpenMap(file, info)) continue;
    Pixels pixels(info.Size());
    EXPECT_FALSE(ExrReadMap(file, info, pixels.data())) << length;
  }
  PictureInfo info;
  EXPECT_FALSE(ExrOpenMap(Write("whole.exr.bak", whole), info));
  EXPECT_EQ(Error(), "");
}

// A buffer made for one picture does not take another.
TEST_F(OpenExrImage, APictureThatHasChangedIsRefused) {
  PictureInfo info;
  ASSERT_TRUE(ExrOpenMap(WriteExr("a.exr", Imf::WRITE_RGB, Imf::ZIP_COMPRESSION), info));
  Pixels pixels(info.Size());
  EXPECT_FALSE(ExrReadMap(WriteExr("a.exr", Imf::WRITE_RGBA, Imf::ZIP_COMPRESSION), info, pixels.data()));
}

}  // namespace
}  // namespace engine
