#include "tests/engine/control/picture_of.h"
#include "tests/support/sample_jobs.h"

// Pictures with global illumination.
namespace {

// ---- The buffer ----

struct Scene {
  const char* name;
  Frame (*frame)();
};

class BufferPass : public testing::TestWithParam<Scene> {
 protected:
  BufferPass() {
    folder.Write("cube.geo", test_support::CubeGeometry());
    folder.Write("picture.tga", test_support::MapPicture());
  }

  std::string Render(const Frame& frame) {
    ControlFile job;
    job.pictures = Pictures::png;
    job.cacheStamp = -1;
    job.Init({.frameCount = 2, .output = "out"});
    job.Main("first", frame);
    job.Main("out", frame);
    job.Quit();
    const EngineRun run = RunEngine(folder, job.Compose());
    EXPECT_EQ(run.error, "") << run.message;
    EXPECT_TRUE(folder.Read("first") == folder.Read("out"));
    return folder.Read("out");
  }

  const TemporaryFolder folder;
};

// It goes over the whole scene before the picture does.
TEST_P(BufferPass, LeavesNoTrace) {
  const Light blackLight = {.kind = Light::point, .red = 0, .green = 0, .blue = 0, .isGlobal = true};
  const GlobalIllumination noLight = {.directions = 0, .hitDirections = 0, .bounces = 0};
  for (const uint32_t format :
       {uint32_t(kNoAntialiasing), SamplesOnASide(1), kBoxFilter | SamplesOnASide(2)}) {
    for (const uint32_t size : {16, 21}) {
      Frame frame = GetParam().frame();
      frame.settings.format = k32Bits | format;
      frame.settings.width = frame.settings.height = size;
      frame.settings.quality |= kRayTraced | kDithering;
      frame.camera.projection.scale = size;
      frame.lights.push_back(blackLight);
      const std::string plain = Render(frame);
      frame.globalIllumination = noLight;
      EXPECT_TRUE(Render(frame) == plain) << size << " pixels in format " << std::hex << format;
    }
  }
}

// What the pass leaves out, or what is worked out with the surfaces: visible light, lines, facets of one
// colour.
Frame MixedFrame() {
  Frame frame = test_support::SceneFrame();
  frame.settings.quality |= kEdgeLines;
  frame.lights.back().volume = VisibleLight{.outerRadius = 5, .noise = Noise()};
  frame.groups.push_back(frame.groups[0]);
  frame.groups[0].outline = Outline{.edges = Outline::Line(), .silhouette = Outline::Line{.width = 2}};
  frame.groups[2].surface = Surface{.addedColor = {40, 40, 40}, .isFaceted = true};
  frame.groups[2].placement = At({-0.7, 0.2, -0.5});
  return frame;
}

INSTANTIATE_TEST_SUITE_P(, BufferPass,
                         testing::Values(Scene{"Layers", test_support::SceneFrame},
                                         Scene{"Maps", test_support::MapFrame},
                                         Scene{"Sky", test_support::SkyFrame},
                                         Scene{"Shapes", test_support::ShapedFrame},
                                         Scene{"Mixed", MixedFrame}),
                         [](const auto& info) { return info.param.name; });

}  // namespace
