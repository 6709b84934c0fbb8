#include "engine/maps/images/map_image_loader.h"

#include <algorithm>

#include "tests/engine/maps/map_files.h"
#include "tests/engine/media/picture_fixture.h"

namespace engine {
namespace {

using Texels = std::vector<int>;

class MapLoading : public MapFiles {
 protected:
  MapLoading() {
    Write("red.img", 120, 80, {255, 200, 10, 20});
    Write("translucent.img", 120, 80, {40, 200, 10, 20});
  }

  void Write(const std::string& name, int width, int height, ColorARGB color, uint32_t depth = 32) {
    SetPicture(width, height, depth);
    WritePicture(name, [=](int32_t, int32_t) { return WordOfColor(color); });
  }
};

TEST_F(MapLoading, KeepsTheCropInsideTheImage) {
  const struct {
    Rect crop, expected;
  } cases[] = {
      {{10, 20, 30, 50, 30, 20}, {10, 20, 30, 50, 30, 20}},
      {{0, 0, 0, 0, 0, 0}, {0, 0, 80, 120, 120, 80}},
      {{10, 100, 30, 150, 50, 20}, {10, 0, 30, 120, 120, 20}},
      {{-5, 20, 30, 50, 30, 35}, {0, 20, 80, 50, 30, 80}},
      {{0, 0, 81, 121, 121, 81}, {0, 0, 80, 120, 120, 80}},
  };
  for (const auto& c : cases) {
    const MapImageRec image = Load("red.img", {}, 1, 0, c.crop);
    EXPECT_EQ(image.cropRect, c.expected) << c.crop.left << " " << c.crop.top;
    EXPECT_EQ(image.width, c.expected.width);
    EXPECT_EQ(image.height, c.expected.height);
  }
}

TEST_F(MapLoading, ReadsAMapOnce) {
  MapImageRec first = Load("red.img");
  EXPECT_EQ(first.imageFile, nullptr);
  MapImageRec second;
  second.cachedMap = first.cachedMap;
  second.imageFile = Spec("red.img");
  EXPECT_FALSE(TrtnFillMapImage(second));
  EXPECT_EQ(second.imageFile, nullptr);
  EXPECT_EQ(second.pages[0], first.pages[0]);
  EXPECT_EQ(second.imageRect, first.imageRect);
  EXPECT_EQ(second.depthCode, 32u);
}

// Pictures without alpha serve by their brightness.
TEST_F(MapLoading, TakesTheAlphaOfTheMatte) {
  Write("grey.img", 120, 80, {255, 255, 255, 255}, 8);
  Write("small.img", 100, 70, {255, 60, 50, 40}, 24);
  Write("large.img", 130, 90, {70, 0, 0, 0}, 32);
  for (const std::string name : {"red.img", "translucent.img"}) {
    const MapImageRec small = Load(name, "small.img");
    ASSERT_EQ(Error(), "");
    EXPECT_FALSE(small.matted);
    EXPECT_EQ(Texel(small, 0, 0), (Texels{60, 200, 10, 20}));
    EXPECT_EQ(Texel(small, 99, 69), (Texels{60, 200, 10, 20}));
    EXPECT_EQ(Texel(small, 100, 69), (Texels{0, 200, 10, 20}));
    EXPECT_EQ(Texel(small, 99, 70), (Texels{0, 200, 10, 20}));
    EXPECT_EQ(Texel(Load(name, "large.img"), 119, 79), (Texels{70, 200, 10, 20}));
  }
  EXPECT_EQ(Texel(Load("grey.img", "large.img"), 5, 5), (Texels{70, 255, 255, 255}));
}

// The alpha of this one is a copy of its red.
struct OtherPrograms : PictureFixture {
  using PictureFixture::ReadSource, PictureFixture::Source;
};

TEST_F(MapLoading, ReadsPicturesOfOtherPrograms) {
  const OtherPrograms::Source source = OtherPrograms::ReadSource();
  for (const char* name : {"color.tga", "alpha.tga", "runs.hdr"}) {
    folder.Write(name, test_support::FixtureBytes(name));
  }
  const MapImageRec color = Load("color.tga", {}, 6), alpha = Load("alpha.tga");
  const MapImageRec matted = Load("color.tga", "alpha.tga"), bright = Load("alpha.tga", "color.tga");
  const MapImageRec hdr = Load("runs.hdr", {}, 1, 0, {}, true),
                    mattedHdr = Load("runs.hdr", "alpha.tga", 1, 0, {}, true);
  ASSERT_EQ(Error(), "");
  EXPECT_TRUE(color.matted);
  EXPECT_FALSE(alpha.matted || matted.matted || bright.matted || mattedHdr.matted);
  EXPECT_EQ(hdr.depthCode, 34u);
  EXPECT_EQ(mattedHdr.depthCode, 65u);
  for (int y = 0; y < source.height; ++y) {
    for (int x = 0; x < source.width; ++x) {
      const uint8_t* c = source.At(x, y);
      const int most = std::max({c[0], c[1], c[2]});
      ASSERT_EQ(Texel(color, x, y, 5), (Texels{most, c[0], c[1], c[2]}));
      ASSERT_EQ(Texel(alpha, x, y), (Texels{c[0], c[0], c[1], c[2]}));
      ASSERT_EQ(Texel(matted, x, y), Texel(alpha, x, y));
      ASSERT_EQ(Texel(bright, x, y), Texel(color, x, y));
      const auto decode = [&](const MapImageRec& image) {
        const std::vector<int> texel = Texel(image, x, y);
        return DecodeHdrTexel(std::vector<uint8_t>(texel.begin(), texel.end()).data(), image.depthCode);
      };
      const AlphaColor expected = decode(hdr), found = decode(mattedHdr);
      ASSERT_NEAR(found.alpha, c[0] / 255.0, 0.0005);
      ASSERT_NEAR(found.color.green, expected.color.green, 0.0005);
      ASSERT_NEAR(found.color.blue, expected.color.blue, 0.0005);
    }
  }
}

TEST_F(MapLoading, ReadsLightBeyondWhiteOnlyWithAToneCurve) {
  folder.Write("runs.hdr", test_support::FixtureBytes("runs.hdr"));
  Load("runs.hdr");
  EXPECT_EQ(Error(), "TRTN 9");
}

// Channels of 16 bits are kept, but not where a matte comes in.
TEST_F(MapLoading, TakesPicturesFromInstalledLibraries) {
  run.choice.importersFirst = true;
  for (const char* name : {"rgb16.png", "grey16.png", "rgba16.png", "ten_greys.mov"}) {
    folder.Write(name, test_support::FixtureBytes(name));
  }
  const MapImageRec deep = Load("rgb16.png"), matted = Load("rgb16.png", "grey16.png");
  const MapImageRec transparent = Load("rgba16.png");
  ASSERT_EQ(Error(), "");
  EXPECT_EQ(deep.depthCode, 48u);
  EXPECT_EQ(transparent.depthCode, 64u);
  EXPECT_EQ(matted.depthCode, 32u);
  EXPECT_TRUE(deep.matted);
  EXPECT_FALSE(transparent.matted || matted.matted);
  const Texels texel = Texel(deep, 20, 10);
  EXPECT_EQ(Texel(matted, 20, 10), (Texels{30 * 255 / 52, texel[0], texel[2], texel[4]}));

  // Each frame is 25 brighter than the one before, ten of them go round.
  frame.duration = 1001.0 / 30000;
  const MapImageRec cube = Load("ten_greys.mov", {}, 6, 1);
  ASSERT_EQ(Error(), "");
  for (int face = 0; face < 6; ++face) {
    EXPECT_NEAR(Texel(cube, 5, 5, face)[1], (6 + face) % 10 * 25, 1) << face;
  }
}

TEST_F(MapLoading, RefusesPicturesThatHaveNoRoom) {
  EXPECT_FALSE((PictureInfo{.width = INT32_MAX, .height = INT32_MAX, .depthCode = 65}.IsValid()));
  folder.Write("large.hdr",
               "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 30000 +X 30000\n" + std::string(4 << 20, 'x'));
  Load("large.hdr", {}, 1, 0, {}, true);
  EXPECT_EQ(errors.kind, kOutOfMemory);
  EXPECT_EQ(errors.number, 12);
}

TEST_F(MapLoading, BringsProjectionsToTexels) {
  MapLayerRec layer;
  layer.image = Load("red.img", {}, 1, 0, {10, 20, 30, 70, 50, 20});
  layer.image.toneCurve = EngineNew<ToneCurveRec>();
  layer.scale = {-0.5f, 0.25f, 3};
  layer.offset = {0.1f, 0.2f, 4};
  EXPECT_FALSE(TrtnLoadLayerImage(layer));  // read before
  EXPECT_FLOAT_EQ(layer.scale.x, -25);
  EXPECT_FLOAT_EQ(layer.scale.y, 5);
  EXPECT_FLOAT_EQ(layer.scale.z, 3);
  EXPECT_FLOAT_EQ(layer.offset.x, 5);
  EXPECT_FLOAT_EQ(layer.offset.y, 4);
  EXPECT_FLOAT_EQ(layer.seamPeriod, 50 * 3.14159265f);
  EXPECT_FLOAT_EQ(layer.seamHalfPeriod, 25 * 3.14159265f);
  EXPECT_EQ(layer.image.toneCurve, nullptr) << "only light beyond white takes one";
}

// The pictures of a video switcher are not here, but their places are.
TEST_F(MapLoading, NeedsAMapUnlessTheSourceIsLive) {
  MapLayerRec layer;
  layer.image.width = 50;
  layer.videoSource = 2;
  EXPECT_FALSE(TrtnLoadLayerImage(layer));
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(layer.scale.x, 50);
  layer.videoSource = 0;
  layer.flags = kLayerDropped;
  EXPECT_FALSE(TrtnLoadLayerImage(layer));
  EXPECT_EQ(Error(), "");
  layer.flags = 0;
  EXPECT_FALSE(TrtnLoadLayerImage(layer));
  EXPECT_EQ(Error(), "TRTN 23");
}

TEST_F(MapLoading, ReportsPicturesThatAreTooShortForTheirSize) {
  for (const char* name : {"color.tga", "raw.iff", "flat.hdr"}) {
    folder.Write(name, test_support::FixtureBytes(name).substr(0, 160));
    ResetErrorState();
    Load(name, {}, 1, 0, {}, true);
    EXPECT_EQ(Error(), "TRTN 23") << name;
  }
}

TEST_F(MapLoading, ReportsFilesThatNobodyReads) {
  folder.Write("text.txt", "Some text");
  folder.Write("text.img", "Some text");
  for (const char* name : {"text.txt", "text.img"}) {
    ResetErrorState();
    Load(name);
    EXPECT_EQ(Error(), "TRTN 9") << name;
  }
  ResetErrorState();
  Load("missing.img");
  EXPECT_EQ(Error(), "ANIO 9");
}

}  // namespace
}  // namespace engine
