#include "tests/engine/pictures/picture_of.h"
#include "tests/plugins/test_layers.h"
#include "tests/support/layered_picture.h"

// Pictures of frames that have render layers beside them.
namespace {

using plugin_protocol::LayerDesc;

class PictureBesideLayers : public PictureOf {
 protected:
  // Three squares, one behind the other, in the light of a lamp.
  PictureBesideLayers() {
    frame.settings.format = k32Bits | kBoxFilter | SamplesOnASide(1);
    frame.lights = {{.kind = Light::point, .placement = At({1, 1, 0}), .rayShadows = RayShadows()}};
    frame.ambient = {30, 0, 60};
    frame.environment.fog = {.kind = Fog::linear, .color = {0, 99, 0}, .start = 1, .end = 20};
    Add(Square(1, 3, {250, 120, 10}, 0.4), Surface());
    Add(Square(3, 5, {20, 120, 210}), Surface());
    Add(Square(4, 6, kWhite, -0.3), Surface());
  }

  Picture RenderWithLayers() {
    const std::vector<TestLayer> layers = {
        {{.flags = LayerDesc::kImage, .type = LayerDesc::kColor, .channel = LayerDesc::kPicture}},
        {{.flags = LayerDesc::kImage | LayerDesc::kAdditive,
          .type = LayerDesc::kColor,
          .channel = LayerDesc::kLight},
         TestLayer::kFillLayers}};
    const Shader shader = {.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
    frame.layers = RenderLayers{.document = "layers.psd", .sets = {{"All", {shader}}}};
    for (Group& group : frame.groups) group.layerSets = {0};
    const Picture picture = Render();
    frame.layers = {};
    for (Group& group : frame.groups) group.layerSets = {};
    return picture;
  }
};

}  // namespace

TEST_F(PictureBesideLayers, IsTheSameAsWithoutThem) {
  struct Case {
    const char* name;
    uint32_t quality;
    Surface front;
  };
  const Case cases[] = {
      {"opaque", kSmooth, {}},
      {"opaque, where others may be clear", kSmooth | kTransparency, {}},
      {"flat", kFlat | kTransparency, {}},
      {"dithered", kSmooth | kTransparency | kDithering, {}},
      {"clear", kSmooth | kTransparency, {.opacity = 90}},
      {"glass",
       kRayTraced | kTransparency,
       {.opacity = 90, .tracesRefractions = true, .refractionIndex = 1.5f}},
      {"mirror", kRayTraced | kTransparency, {.reflectivity = {99, 99, 99}, .tracesReflections = true}},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    frame.settings.quality = test.quality;
    frame.groups[0].surface = test.front;
    const Picture plain = Render();
    const Picture beside = RenderWithLayers();
    for (int row = 0; row < kSize; ++row) {
      for (int column = 0; column < kSize; ++column) {
        ColorARGB expected = plain.At(column, row);
        const ColorARGB& color = beside.At(column, row);
        EXPECT_NEAR(color.alpha, expected.alpha, 1);  // samples that nothing can lie behind spare a bit of it
        expected.alpha = color.alpha;
        EXPECT_EQ(color, expected) << column << ", " << row;
      }
    }
  }
}

// The same colours, whatever else the frame shows. Layers have them without the picture's gamma.
TEST_F(PictureBesideLayers, HoldTheSameColors) {
  constexpr uint32_t kImage = LayerDesc::kImage;
  const std::vector<TestLayer> layers = {{{.flags = kImage | LayerDesc::kOwnTransparency,
                                           .type = LayerDesc::kColor,
                                           .channel = LayerDesc::kPicture,
                                           .name = LayerNamed("Picture")}},
                                         {{.flags = kImage,
                                           .type = LayerDesc::kOpaqueColor,
                                           .channel = LayerDesc::kPicture,
                                           .name = LayerNamed("Negative"),
                                           .firstPass = 1,
                                           .lastPass = 1},
                                          TestLayer::kSlabLayers},
                                         {{.type = LayerDesc::kNothing}}};
  frame.layers = RenderLayers{
      .document = "layers.psd",
      .sets = {{"All", {{.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)}}}}};
  for (Group& group : frame.groups) group.layerSets = {0};
  frame.environment.fog = {};
  frame.settings.quality = kSmooth | kTransparency;
  const Light unseen = {
      .kind = Light::point, .intensity = 0, .placement = At({0, 0, -9}), .volume = VisibleLight()};
  const Light lamp = frame.lights[0];
  for (const float gamma : {1.0f, 2.2f}) {
    for (const std::vector<Light>& lights : {std::vector{lamp}, {lamp, unseen}}) {
      SCOPED_TRACE(testing::Message() << "gamma " << gamma << ", lights: " << lights.size());
      frame.gamma = gamma;
      frame.lights = lights;
      const ColorARGB middle = Middle();
      const auto document = test_support::ReadLayeredPicture(folder.Read("layers.psd"));
      const auto redOf = [&](const char* layer) {
        return uint8_t(document[layer].channels.at(0)[kSize * (kSize / 2) + kSize / 2]);
      };
      EXPECT_NEAR(255 * std::pow(redOf("Picture") / 255.0, 1 / gamma), middle.red, 2);
      EXPECT_NEAR(redOf("Negative"), 255 - redOf("Picture"), 1);  // once, after the last surfaces
    }
  }
}

// Surfaces that the picture hides are lit for the sets that lack what is in front.
TEST_F(PictureBesideLayers, ShowWhatOtherSetsHide) {
  const std::vector<TestLayer> layers = {{{.flags = LayerDesc::kImage,
                                           .type = LayerDesc::kColor,
                                           .channel = LayerDesc::kPicture,
                                           .name = LayerNamed("Picture")}}};
  const Shader shader = {.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
  frame.lights[0].rayShadows = {};
  frame.settings.quality = kSmooth | kTransparency;
  frame.layers = RenderLayers{.document = "layers.psd", .sets = {{"Front", {shader}}, {"Behind", {shader}}}};
  frame.groups[0].layerSets = {0};
  frame.groups[1].layerSets = frame.groups[2].layerSets = {1};
  Render();
  const auto document = test_support::ReadLayeredPicture(folder.Read("layers.psd"));
  frame.groups.erase(frame.groups.begin());
  const auto behind =
      std::ranges::find(document.layers, "Picture", &test_support::LayeredPicture::Layer::name);
  const uint8_t blue = uint8_t(behind->channels.at(2)[kSize * (kSize / 2) + kSize / 2]);
  EXPECT_NEAR(blue, Middle().blue, 1);  // the lower layers come first
}

TEST_F(PictureBesideLayers, MayHaveNoBytes) {
  const std::vector<TestLayer> layers = {{{.type = LayerDesc::kNothing}}};
  frame.layers = RenderLayers{
      .document = "layers.psd",
      .sets = {{"All", {{.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)}}}}};
  EXPECT_NE(MiddleGrey(), 0);
  EXPECT_FALSE(std::filesystem::exists(folder / "layers.psd"));
}

// Beside layers hidden surfaces are shaded too.
TEST_F(PictureBesideLayers, BlursOnlyWhatIsSeen) {
  frame.settings.quality = kSmooth | kTransparency | kMotionBlur;
  frame.camera.motionProjection = frame.camera.projection;
  const auto move = [](Group& group) {
    group.placementBefore = At({3, 0, 0});
    group.isSmeared = true;
  };
  Add(Square(0.3, 8, kWhite), Surface());  // behind all others
  move(frame.groups.back());
  const auto coverage = [&](int column) {
    const auto document = test_support::ReadLayeredPicture(folder.Read("layers.psd"));
    const auto& blur = document["Motion Blur"].channels.at(test_support::LayeredPicture::kTransparency);
    return uint8_t(blur[kSize * (kSize / 2) + column]);
  };

  const Picture plain = Render();
  const Picture beside = RenderWithLayers();
  for (int column = 0; column < kSize; ++column) {
    EXPECT_EQ(beside.At(column, kSize / 2).red, plain.At(column, kSize / 2).red) << column;
  }
  EXPECT_EQ(coverage(kSize / 2), 0);

  move(frame.groups[0]);
  RenderWithLayers();
  EXPECT_GT(coverage(kSize / 2), 0);
}

// A frame keeps its layers for the command that puts a glow over it.
TEST_F(PictureBesideLayers, WaitForTheGlowOfALaterCommand) {
  const std::vector<TestLayer> layers = {
      {{.flags = LayerDesc::kImage,
        .type = LayerDesc::kColor,
        .channel = LayerDesc::kPicture,
        .name = LayerNamed("Picture")}},
      {{.flags = LayerDesc::kImage, .type = LayerDesc::kMasks, .size = 9, .name = LayerNamed("Mask of #")}}};
  const Shader shader = {.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
  Frame lamps = frame;
  lamps.groups[0].glowGroup = 1;
  lamps.groups[0].surface->glow = kWhite;
  frame.layers = RenderLayers{.document = "unused", .sets = {{"All", {shader}}}, .isWritten = false};
  for (Group& group : frame.groups) group.layerSets = {0};
  frame.groups[0].name = "lamp";

  folder.Write("scene.geo", geometry.Content());
  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.output = "out"});
  job.Temp("frame", frame);
  job.GlowTemp(1, "lamps", lamps);
  job.Glow("lamps", "frame", "out", {.size = 3, .layers = RenderLayers{.document = "layers.psd"}});
  job.Quit();
  const EngineRun run = test_support::RunEngine(folder, job.Compose());
  ASSERT_EQ(run.error, "") << run.message;

  const auto document = test_support::ReadLayeredPicture(folder.Read("layers.psd"));
  const auto byteOf = [&](const char* layer, int channel) {  // in the middle of the picture
    return uint8_t(document[layer].channels.at(channel)[kSize * (kSize / 2) + kSize / 2]);
  };
  using enum test_support::LayeredPicture::Channel;
  const ColorARGB middle = ReadPng(folder / "out").At(kSize / 2, kSize / 2);
  EXPECT_EQ(byteOf("Mask of lamp", kTransparency), 255);
  EXPECT_GT(byteOf("Layer 1", kRed), 200);  // the glow
  EXPECT_EQ(middle.red, std::min(255, byteOf("Picture", kRed) + byteOf("Layer 1", kRed)));
  EXPECT_TRUE(document["Glows"].group);
}

// A farm renders the parts of a picture apart and joins their layers, of which each part must have the same.
TEST_F(PictureBesideLayers, HaveAllMasksWhateverIsInView) {
  const std::vector<TestLayer> layers = {
      {{.flags = LayerDesc::kImage, .type = LayerDesc::kMasks, .size = 9, .name = LayerNamed("Mask of #")}}};
  const Shader shader = {.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
  frame.settings.quality = kSmooth | kTransparency;
  frame.layers = RenderLayers{.document = "layers.psd", .sets = {{"All", {shader}}}};
  frame.groups.clear();
  for (const char* name : {"sun", "house"}) {
    Add(Square(1, 3, kWhite), Surface());
    frame.groups.back().name = name;
    frame.groups.back().layerSets = {0};
  }
  frame.groups[0].placement = At({0, -5, 0});
  const auto masks = [&](double offset) {
    frame.camera.projection.offsetY = offset;
    Render();
    std::vector<std::pair<std::string, bool>> found;  // and whether they show something
    for (const auto& layer : test_support::ReadLayeredPicture(folder.Read("layers.psd")).layers) {
      if (!layer.name.starts_with("Mask")) continue;
      const std::string& shape = layer.channels.at(test_support::LayeredPicture::kTransparency);
      found.push_back({layer.name, shape.find_first_not_of('\0') != shape.npos});
    }
    return found;
  };
  using Found = std::vector<std::pair<std::string, bool>>;
  const Found below = masks(0);
  EXPECT_EQ(below, (Found{{"Mask of house", true}, {"Mask of sun", false}}));
  EXPECT_EQ(masks(5.0 / 3 * kSize), (Found{{"Mask of house", false}, {"Mask of sun", true}}));
}

TEST_F(PictureBesideLayers, AreAsClearWhereNothingIsEverInView) {
  const std::vector<TestLayer> layers = {{{.flags = LayerDesc::kImage,
                                           .type = LayerDesc::kOpaqueColor,
                                           .channel = LayerDesc::kNoChannel,
                                           .name = LayerNamed("Own")},
                                          TestLayer::kFillLayers}};
  const Shader shader = {.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
  frame.settings.quality = kSmooth | kTransparency;
  frame.layers = RenderLayers{.document = "layers.psd", .sets = {{"All", {shader}}}};
  frame.groups.clear();
  Add(Square(1, 3, kWhite), Surface());
  frame.groups[0].layerSets = {0};
  const auto corner = [&] {
    Render();
    const auto document = test_support::ReadLayeredPicture(folder.Read("layers.psd"));
    return uint8_t(document["Own"].channels.at(test_support::LayeredPicture::kTransparency)[0]);
  };
  const uint8_t besideTheSquare = corner();
  frame.groups[0].placement = At({99, 0, 0});
  EXPECT_EQ(corner(), besideTheSquare);
  EXPECT_EQ(besideTheSquare, 0);
}
