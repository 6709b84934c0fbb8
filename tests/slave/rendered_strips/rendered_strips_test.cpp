#include "slave/strips/strip_stitching.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/plugins/test_layers.h"
#include "tests/support/layered_picture.h"
#include "zavuv/startup.h"

// Layered documents of frames that are rendered in strips.
namespace {

using plugin_protocol::LayerDesc;

class RenderedStrips : public PictureOf {
 protected:
  // Two squares in plain colours. The front one is a folder of its own, which has a mask.
  RenderedStrips() {
    const auto shader = [](const std::vector<TestLayer>& layers) {
      return Shader{.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
    };
    const auto layer = [](uint32_t flags, int32_t channel, const char* name) {
      return TestLayer{{.flags = LayerDesc::kImage | flags,
                        .type = LayerDesc::kColor,
                        .channel = channel,
                        .name = LayerNamed(name)}};
    };
    frame.settings.format = k32Bits | kBoxFilter | SamplesOnASide(1);
    frame.layers = RenderLayers{
        .document = "whole.psd",
        .sets = {{"All", {shader({layer(LayerDesc::kOwnTransparency, LayerDesc::kPicture, "Picture")})}},
                 {"Front",
                  {shader({layer(0, LayerDesc::kSurface, "Surface"),
                           layer(LayerDesc::kFolderMask, LayerDesc::kPicture, "Mask")})}}}};
    Add(Square(1, 3, {250, 120, 10}, 0.4), Surface());
    Add(Square(3, 5, {20, 120, 210}), Surface());
    frame.groups[0].layerSets = {0, 1};
    frame.groups[1].layerSets = {0};
  }

  // Rows of the whole picture.
  void RenderStrip(const std::string& document, int top, int height) {
    const Frame whole = frame;
    frame.settings.height = uint32_t(height);
    frame.camera.projection.offsetY = (kSize - height) / 2.0 - top;
    frame.layers->document = document;
    Render();
    frame = whole;
  }
};

TEST_F(RenderedStrips, MakeTheDocumentOfTheWholePicture) {
  const Zavuv::FS_StartupGuard fileSystem;
  StitchTarget target;
  target.folder.SetFromString(folder.Path().c_str());
  std::vector<uint8_t> buffer(1000);
  target.copyBuffer = buffer;
  std::vector<Zavuv::FS_Path> strips;
  int top = 0;
  for (const int height : {5, 13, 15}) {  // nothing is seen in the first one
    const std::string name = "joined_" + std::to_string(strips.size()) + ".psd";
    RenderStrip(name, top, height);
    strips.emplace_back().SetFromString((folder / name).c_str());
    top += height;
  }
  ASSERT_EQ(top, kSize);
  ASSERT_TRUE(TarvUtils_II::StitchStrips(strips, target)) << target.message.View();

  RenderStrip("whole.psd", 0, kSize);
  const std::string whole = folder.Read("whole.psd");
  EXPECT_EQ(folder.Read("joined.psd"), whole);
  EXPECT_EQ(test_support::ReadLayeredPicture(whole)["Front"].mask.bottom, kSize);

  // Its merged image is the plain picture, as another program reads the two. Layers may be off by 1.
  const std::string compare = "compare -fuzz 1% -metric AE 'joined.psd[0]' \\( png:out -alpha off \\) null:";
  EXPECT_EQ(std::system(("cd " + folder.Path() + " && " + compare + " 2> /dev/null").c_str()), 0);
}

}  // namespace
