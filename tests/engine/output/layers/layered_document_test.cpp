#include "engine/output/layers/layered_document.h"

#include <span>

#include "common/byte_order.h"
#include "engine/media/picture_import.h"
#include "tests/engine/output/layers/layered_frame.h"
#include "tests/support/file_size_limit.h"

namespace engine {
namespace {

using LayeredDocument = LayeredFrame;

std::vector<std::string> Names(const test_support::LayeredPicture& picture) {
  std::vector<std::string> names;
  for (const auto& layer : picture.layers) names.push_back(layer.name);
  return names;
}

uint8_t Wave(int32_t x, int32_t y) { return uint8_t(x / 3 * 40 + y * 7); }

// What one function gives for each pixel, as a channel.
template <class ByteAt>
std::string Plane(int32_t width, int32_t height, ByteAt byteAt) {
  std::string bytes;
  for (int32_t i = 0; i < width * height; ++i) bytes += char(byteAt(i % width, i / width));
  return bytes;
}

TEST_F(LayeredDocument, HoldsEachLayerAsItWasFilled) {
  SetFrame(37, 11);
  const auto write = [&](const std::string& name, int32_t bandHeight) {
    BeginLayers(Spec(name));
    AddFolder("Light");
    const uint32_t color = Add("Color", LayerDesc::kColor), plain = Add("Opaque", LayerDesc::kOpaqueColor);
    const uint32_t grey = Add("Grey", LayerDesc::kByte);
    AddFolder("Mattes");
    const uint32_t shape = Add("Shape", LayerDesc::kColor, LayerDesc::kImage | LayerDesc::kFolderMask);
    const uint32_t own = Add("Own", LayerDesc::kColor, LayerDesc::kImage | LayerDesc::kOwnTransparency);
    Add("Data", LayerDesc::kVector, 0);
    RenderBands(bandHeight, [=](int32_t x, int32_t y) {
      Put(color, x, y, {Wave(y, x), Wave(x, y), uint8_t(x), uint8_t(y)});
      Put(plain, x, y, {1, Wave(x, y), 3});
      Put(grey, x, y, {Wave(x, y)});
      Put(shape, x, y, {uint8_t(x * 6), 9, 9, 9});
      Put(own, x, y, {uint8_t(y * 20), 5, 6, 7});
    });
    LayrFinishFrame();
    EndLayers();
  };
  write("whole.psd", 11);
  ASSERT_EQ(Error(), "");
  const LayeredPicture picture = ReadDocument("whole.psd");

  EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(37u, 11u));
  const std::vector<std::string> names = {"</Layer group>", "Own",    "Mattes", "</Layer group>",
                                          "Grey",           "Opaque", "Color",  "Light"};
  EXPECT_EQ(Names(picture), names);
  EXPECT_EQ(picture["</Layer group>"].group, 3u);
  EXPECT_EQ(picture["Light"].group, 1u);

  const auto plane = [](auto byteAt) { return Plane(37, 11, byteAt); };
  const auto all = [&](uint8_t byte) { return plane([=](int32_t, int32_t) { return byte; }); };
  const std::string wave = plane(Wave);
  using Channels = std::map<int, std::string>;
  const std::string red = wave, green = plane([](int32_t x, int32_t) { return x; }),
                    blue = plane([](int32_t, int32_t y) { return y; });
  const std::string turned = plane([](int32_t x, int32_t y) { return Wave(y, x); });
  EXPECT_EQ(picture["Color"].channels, (Channels{{-1, turned}, {0, red}, {1, green}, {2, blue}}));
  EXPECT_EQ(picture["Opaque"].channels, (Channels{{-1, all(255)}, {0, all(1)}, {1, wave}, {2, all(3)}}));
  EXPECT_EQ(picture["Grey"].channels, (Channels{{-1, all(255)}, {0, wave}, {1, wave}, {2, wave}}));
  const std::string ownAlpha = plane([](int32_t, int32_t y) { return y * 20; });
  EXPECT_EQ(picture["Own"].channels,
            (Channels{{-1, all(255)}, {0, all(5)}, {1, all(6)}, {2, all(7)}, {-2, ownAlpha}}));
  const std::string mask = plane([](int32_t x, int32_t) { return x * 6; });
  EXPECT_EQ(picture["Mattes"].channels, (Channels{{-1, ""}, {0, ""}, {1, ""}, {2, ""}, {-2, mask}}));
  EXPECT_EQ(picture.merged, red + green + blue);

  // Joiners of strips want one rectangle for all.
  const LayeredPicture::Box box = {0, 0, 11, 37};
  for (const auto& layer : picture.layers) {
    EXPECT_EQ(layer.box, layer.group ? LayeredPicture::Box() : box);
    EXPECT_EQ(layer.mask, layer.channels.contains(-2) ? box : LayeredPicture::Box());
  }

  for (const int32_t bandHeight : {1, 4}) {
    write("bands.psd", bandHeight);
    EXPECT_EQ(folder.Read("bands.psd"), folder.Read("whole.psd"));
  }
  EXPECT_FALSE(folder.HasTemporaryFiles());
}

// Another program's view of the merged image.
TEST_F(LayeredDocument, IsReadAsAPicture) {
  SetFrame(7, 5);
  BeginLayers(Spec("layers.psd"));
  AddFolder("Light");
  const uint32_t color = Add("Color", LayerDesc::kOpaqueColor);
  RenderBands(2, [=](int32_t x, int32_t y) { Put(color, x, y, {Wave(x, y), uint8_t(x), uint8_t(y)}); });
  LayrFinishFrame();
  PictureInfo info;
  ASSERT_TRUE(QtutImageInfo(Spec("layers.psd"), info));
  std::vector<uint8_t> pixels(info.Size());
  ASSERT_TRUE(QtutReadImage(Spec("layers.psd"), info, pixels.data()));
  ASSERT_EQ(pixels.size(), 7 * 5 * 4u);
  for (int32_t i = 0; i < 7 * 5; ++i) {
    const uint8_t expected[] = {255, Wave(i % 7, i / 7), uint8_t(i % 7), uint8_t(i / 7)};
    EXPECT_TRUE(std::ranges::equal(std::span(pixels).subspan(4 * i, 4), expected)) << i;
  }
}

TEST_F(LayeredDocument, AdditiveLayersShineAsTheirBrightestChannel) {
  SetFrame(4, 1);
  BeginLayers(Spec("layers.psd"));
  AddFolder("Light");
  const uint32_t light = Add("Light layer", LayerDesc::kColor, LayerDesc::kImage | LayerDesc::kAdditive);
  const uint32_t solid = Add("Solid", LayerDesc::kColor, LayerDesc::kImage | LayerDesc::kOpaque);
  RenderBands(1, [=](int32_t x, int32_t y) {
    constexpr uint8_t kColors[][4] = {{255, 51, 102, 0}, {100, 255, 3, 4}, {255, 0, 0, 0}, {100, 51, 0, 0}};
    const uint8_t(&color)[4] = kColors[x];
    for (const uint32_t layer : {light, solid}) Put(layer, x, y, {color[0], color[1], color[2], color[3]});
  });
  LayrFinishFrame();
  const LayeredPicture picture = ReadDocument("layers.psd");
  using Channels = std::map<int, std::string>;
  const std::string green = {char(255), 3, 0, 0}, blue = {0, 4, 0, 0};
  EXPECT_EQ(picture["Light layer"].channels,
            (Channels{{-1, {102, 100, 0, 20}}, {0, {127, char(255), 0, char(255)}}, {1, green}, {2, blue}}));
  EXPECT_EQ(picture["Solid"].channels.at(-1), std::string(4, char(255)));
  EXPECT_FALSE(picture["Light layer"].alphaIsShape);
  EXPECT_TRUE(picture["Solid"].alphaIsShape);
}

// Its own layer of what passes decides, and no other surface of the frame.
TEST_F(LayeredDocument, TransparentFramesChangeOnlyLayersThatKnowWhatPasses) {
  SetFrame(6, 4, 4);
  std::string documents[2];
  for (const bool isLayered : {false, true}) {
    frame.layeredSamples = frame.keepsTransmission = isLayered;
    BeginLayers(Spec("layers.psd"));
    AddFolder("Light");
    const uint32_t veil = Add("Veil", LayerDesc::kColor), glass = Add("Glass", LayerDesc::kOpaqueColor);
    const uint32_t passing = Add("Passing", LayerDesc::kColor, LayerDesc::kKeepsFirstPass);
    FindLayer(glass)->transparencyLayer = passing;
    RenderBands(3, [=](int32_t x, int32_t y) {
      Put(veil, x, y, {128, 10, 20, 30});
      Put(passing, x, y, {255, 255, 255, 255});
    });
    LayrFinishFrame();
    EndLayers();
    const LayeredPicture picture = ReadDocument("layers.psd");
    EXPECT_EQ(picture["Veil"].channels.at(-1), std::string(24, char(128)));
    EXPECT_EQ(picture["Glass"].channels.at(-1), std::string(24, char(isLayered ? 0 : 255)));
    EXPECT_EQ(frame.keepsTransmission, isLayered);
  }
}

TEST_F(LayeredDocument, ItsMaskDividesTheLayersOfAFolder) {
  SetFrame(3, 1);
  BeginLayers(Spec("layers.psd"));
  AddFolder("Mattes");
  const uint32_t part = Add("Part", LayerDesc::kColor, LayerDesc::kImage | LayerDesc::kDividedByFolderMask);
  const uint32_t mask = Add("Mask", LayerDesc::kColor, LayerDesc::kImage | LayerDesc::kFolderMask);
  RenderBands(1, [=](int32_t x, int32_t y) {
    Put(part, x, y, {50, 1, 1, 1});
    Put(mask, x, y, {uint8_t(x == 0 ? 0 : x * 100), 1, 1, 1});
  });
  LayrFinishFrame();
  const std::string alphas = {50, char(50 * 255 / 100 + 1), char(50 * 255 / 200 + 1)};
  EXPECT_EQ(ReadDocument("layers.psd")["Part"].channels.at(-1), alphas);
}

// ---- Glow and blur ----

class LayersOfCommands : public LayeredFrame {
 protected:
  static constexpr int32_t kWidth = 5, kHeight = 4;

  LayersOfCommands() { SetFrame(kWidth, kHeight); }

  static void RenderWave() {
    AddFolder("Light");
    const uint32_t color = Add("Color", LayerDesc::kColor);
    RenderBands(3, [=](int32_t x, int32_t y) { Put(color, x, y, {255, Wave(x, y), 0, 0}); });
  }

  // A frame without a document of its own.
  static void RenderFrame() {
    BeginLayers(nullptr);
    RenderWave();
    WriteBlur();
    LayrFinishFrame();
    EndLayers();
  }

  static void WriteBlur() {
    BlurredPixel pixel;
    pixel.coverage = pixel.green = 0.5f;
    pixel.red = 0.25f;
    pixel.blue = 2;
    const std::vector<BlurredPixel> row(kWidth, pixel);
    for (int32_t y = 0; y < kHeight; ++y) LayrWriteBlurRow(row.data(), frame.settings.raster.imageRect, y);
  }

  static void Glow(FileSpec* document, uint8_t red) {
    BeginLayers(document);
    ASSERT_TRUE(AppendToLayerFile());
    const std::vector<uint32_t> row(kWidth, WordOfColor({9, red, 0, 0}));
    for (int32_t y = 0; y < kHeight; ++y) LayrWriteGlowRow(row.data(), frame.settings.raster.imageRect, y);
    LayrFinishFrame();
    EndLayers();
  }

  static std::string All(int byte) { return std::string(kWidth * kHeight, char(byte)); }
};

TEST_F(LayersOfCommands, GlowsJoinTheLayersOfAnEarlierFrame) {
  RenderFrame();
  Glow(nullptr, 10);
  Glow(Spec("layers.psd"), 20);
  ASSERT_EQ(Error(), "");
  const LayeredPicture picture = ReadDocument("layers.psd");
  const std::vector<std::string> names = {"</Layer group>", "Color",   "Light", "</Layer group>",
                                          "Layer 2",        "Layer 1", "Glows", "</Layer group>",
                                          "Motion Blur",    "Blur"};
  EXPECT_EQ(Names(picture), names);
  using Channels = std::map<int, std::string>;
  EXPECT_EQ(picture["Layer 1"].channels, (Channels{{-1, All(255)}, {0, All(10)}, {1, All(0)}, {2, All(0)}}));
  EXPECT_EQ(picture["Layer 2"].channels.at(0), All(20));
  EXPECT_EQ(picture["Motion Blur"].channels,
            (Channels{{-1, All(127)}, {0, All(127)}, {1, All(255)}, {2, All(255)}}));
  EXPECT_EQ(picture.merged, Plane(kWidth, kHeight, Wave) + All(0) + All(0));
  EXPECT_FALSE(AppendToLayerFile());  // the document has used it up
}

TEST_F(LayersOfCommands, TheLowestOneStandsForAPictureOfGlowsAndBlur) {
  BeginLayers(nullptr);
  ASSERT_TRUE(CreateLayerFile());
  WriteBlur();
  LayrFinishFrame();
  EndLayers();
  Glow(Spec("layers.psd"), 30);
  EXPECT_EQ(ReadDocument("layers.psd").merged, All(30) + All(0) + All(0));
}

// ---- Failures ----

TEST_F(LayersOfCommands, DamagedLayerFilesGiveNoDocument) {
  RenderFrame();
  FileSpec* const layerFile = *run.animation.layerFile;
  const std::string path = AnioGetPath(layerFile), name = path.substr(folder.Path().size() + 1);
  const std::string whole = folder.Read(name);
  const auto finish = [&](const std::string& bytes) {
    folder.Write(name, bytes);
    folder.Write("old.psd", "an old one");
    BeginLayers(Spec("old.psd"));
    ASSERT_TRUE(AppendToLayerFile());
    LayrFinishFrame();
    EndLayers();
  };
  size_t chunkEnd = 0;
  for (size_t length = 0; length < whole.size(); ++length) {
    const bool isBetweenChunks = length == chunkEnd;
    if (isBetweenChunks) chunkEnd += 8 + LoadBigEndian<uint32_t>(&whole[length + 4]);
    if (isBetweenChunks && length > 0) continue;  // whole images are missing, as if nobody had made them
    finish(whole.substr(0, length));
    EXPECT_NE(Error(), "") << length;
    EXPECT_EQ(folder.Read("old.psd"), "an old one") << length;
    ResetErrorState();
  }
  for (size_t place = 0; place < whole.size(); place += 3) {  // sanitizers watch what that does
    std::string bytes = whole;
    bytes[place] = char(~bytes[place]);
    finish(bytes);
    ResetErrorState();
  }
}

TEST_F(LayersOfCommands, AFullDiskLeavesTheOldDocument) {
  folder.Write("old.psd", "an old one");
  for (const char* name : {"whole.psd", "old.psd"}) {
    BeginLayers(Spec(name));
    RenderWave();
    const size_t size = folder.Read("whole.psd").size();  // of the one that fits
    const test_support::FileSizeLimit limit(size > 0 ? size - 1 : RLIM_INFINITY);
    LayrFinishFrame();
    EndLayers();
  }
  EXPECT_EQ(Error(), "ANIO 16");
  EXPECT_EQ(folder.Read("old.psd"), "an old one");
  EXPECT_FALSE(folder.HasTemporaryFiles());
}

TEST_F(LayersOfCommands, PicturesThatNoDocumentHoldsAreRefused) {
  SetFrame(30001, 1);
  folder.Write("old.psd", "an old one");
  BeginLayers(Spec("old.psd"));
  AddFolder("Light");
  Add("Color", LayerDesc::kColor);
  RenderBands(1, nullptr);
  LayrFinishFrame();
  EXPECT_EQ(Error(), "LAYR 23");
  EXPECT_EQ(folder.Read("old.psd"), "an old one");
}

}  // namespace
}  // namespace engine
