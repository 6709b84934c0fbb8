#include "examples/scene_writer/targa.h"
#include "tests/engine/pictures/picture_of.h"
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

// ---- Global lights ----

// A few places ask such a light for all others, which must not show: neither on a plain wall nor where
// something else depends on the light.
TEST_F(PictureOf, LooksTheSameUnderAGlobalLight) {
  folder.Write("half.tga", Targa(8, 8, [](int column, int) { return column < 4 ? kWhite : Color{}; }));
  const Light area = {.kind = Light::point,
                      .placement = Facing({2, 2, 0}, {0, 0, 6}),
                      .rayShadows = RayShadows(),
                      .falloff = Falloff{.distance = 7},
                      .indirectResponse = Response{0.3f, 0.1f, 0.6f, 0.8f},
                      .area = AreaLight{.width = 0.5f, .height = 0.5f, .samples = 64}};
  const struct {
    const char* name;
    Surface wall;
    std::optional<Slide> slide = std::nullopt;
    std::optional<Response> response = std::nullopt;
  } kCases[] = {{"plain", {.specular = {}}},
                {"faceted", {.specular = {}, .isFaceted = true}},
                {"slide", {.specular = {}}, Slide{{"half.tga", 8, 8}}},
                {"catcher", {.specular = {}, .catchesShadows = true}},
                {"curve", {}, {}, Response{0.2f, 0.1f, 0.7f, 0.9f}}};
  frame.settings.quality = kRayTraced | kTransparency;
  frame.globalIllumination =
      GlobalIllumination{.directions = 0, .hitDirections = 0, .gridLevel = 2, .bounces = 0};
  for (const auto& [name, wall, slide, response] : kCases) {
    SCOPED_TRACE(name);
    frame.groups.clear();
    Add(Square(9, 6, kWhite), wall);
    Add(Square(1, 4, {90, 160, 250}), Surface{.specular = {}});
    frame.lights = {area};
    frame.lights[0].slide = slide;
    frame.lights[0].response = response;
    if (response) {  // which comes after the cone and the inverse square
      frame.lights[0].falloff.reset();
      frame.lights[0].referenceDistance = 5;
      frame.lights[0].cone = Light::Cone{.outer = 0.5f, .inner = 0.1f};
    }
    const Picture direct = Render();
    frame.lights[0].isGlobal = true;
    const Picture global = Render();
    ASSERT_EQ(direct.pixels.size(), global.pixels.size());
    double light = 0, difference = 0;
    for (size_t i = 0; i < direct.pixels.size(); ++i) {
      const ColorARGB &a = direct.pixels[i], &b = global.pixels[i];
      light += a.green;
      difference += std::abs(a.green - b.green) + std::abs(a.alpha - b.alpha);
    }
    EXPECT_GT(light, 10 * double(direct.pixels.size()));
    EXPECT_LT(difference, (response ? 0.04 : 0.02) * light);
  }
}

}  // namespace
