#include <cstdlib>

#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"
#include "tests/engine/pictures/tessmo_group.h"
#include "tests/support/sample_jobs.h"

// This program is linked so that the heaps get the system's memory through here.
static struct {
  uint64_t requests = 0;
  uint64_t firstRefused = UINT64_MAX, refusals = 0;

  bool Refuses() { return requests++ >= firstRefused && requests - firstRefused <= refusals; }
} memory;

extern "C" {
void* __real_malloc(size_t size);
void* __real_realloc(void* block, size_t size);
void* __wrap_malloc(size_t size) { return memory.Refuses() ? nullptr : __real_malloc(size); }
void* __wrap_realloc(void* block, size_t size) {
  return memory.Refuses() ? nullptr : __real_realloc(block, size);
}
}

// However little memory there is, a run ends with an error or with the very same picture.
class ScarceMemory : public testing::Test {
 protected:
  ScarceMemory() {
    folder.Write("cube.geo", test_support::CubeGeometry());
    folder.Write("picture.tga", test_support::MapPicture());
  }

  void Try(Frame frame) {
    for (Group& group : frame.groups) {
      if (!group.surface) group.surface = Surface{.reflectivity = {99, 99, 99}};
      group.surface->tracesReflections = group.surface->tracesRefractions = true;
    }
    frame.settings.width = frame.settings.height = 8;
    frame.settings.quality |= kRayTraced;
    ControlFile job;
    job.pictures = Pictures::png;
    job.cacheStamp = -1;
    job.Init({.output = "out"});
    for (const Light& light : frame.lights) {
      if (light.shadowBuffer) job.Temp(light.shadowBuffer->file, LightView(frame, light, 16));
    }
    job.Main("out", frame);
    job.Quit();
    content = job.Compose();

    memory = {};
    const EngineRun run = RunEngine(folder, content);
    ASSERT_EQ(run.error, "") << run.message;
    picture = test_support::ReadPng(folder / "out");
    ASSERT_GT(picture.width, 0);
    const uint64_t requests = memory.requests;
    for (uint64_t first = 0; first < requests; ++first) {
      for (const uint64_t refusals : {uint64_t{1}, UINT64_MAX}) {
        memory = {.firstRefused = first, .refusals = refusals};
        RunOnce(0, testing::Message() << refusals << " from request " << first);
      }
    }
    memory = {};
    for (uint64_t budget = 100; budget < 20'000'000; budget += budget / 8) {
      RunOnce(budget, testing::Message() << budget << " bytes");
    }
  }

  void RunOnce(uint64_t budget, const testing::Message& memoryLeft) {
    const EngineRun run =
        RunEngine(folder, content, [=](InterfaceRec& record) { record.memoryBudget = budget; });
    if (run.error == "GILL 1") {
      EXPECT_FALSE(run.message.ends_with(" 0")) << run.message;  // the size that was missing
    }
    if (run.error.empty() && !drawsRandomNumbers) {
      EXPECT_LE(DifferenceTo(picture), mostDifference) << memoryLeft;
    }
  }

  // In shades of 255; 999 for another size.
  int DifferenceTo(const test_support::Picture& other) const {
    const test_support::Picture result = test_support::ReadPng(folder / "out");
    if (result.width != other.width || result.height != other.height) return 999;
    int most = 0;
    for (size_t i = 0; i < other.pixels.size(); ++i) {
      for (const auto channel : {&ColorARGB::alpha, &ColorARGB::red, &ColorARGB::green, &ColorARGB::blue})
        most = std::max(most, std::abs(result.pixels[i].*channel - other.pixels[i].*channel));
    }
    return most;
  }

  const TemporaryFolder folder;
  std::string content;
  test_support::Picture picture;
  int mostDifference =
      0;  // more where samples may find no room to share their rays, so that each has its own
  bool drawsRandomNumbers = false;  // in each band anew, whose height depends on the memory
};

TEST_F(ScarceMemory, ForLightsAndGlass) {
  Frame frame = test_support::SceneFrame();
  for (Light& light : frame.lights) {
    if (light.kind != Light::ambient) light.rayShadows = RayShadows();
  }
  Try(frame);
}

TEST_F(ScarceMemory, ForSoftShadowsAndVisibleLight) {
  drawsRandomNumbers = true;
  Frame frame = test_support::SceneFrame();
  frame.lights = {frame.lights.back()};
  frame.lights[0].shadowBuffer = ShadowBuffer{.file = "depths"};
  frame.lights[0].volume = VisibleLight{.innerRadius = 9, .outerRadius = 9, .shadowSteps = 4};
  Try(frame);
}

TEST_F(ScarceMemory, ForCaustics) {
  mostDifference = 3;
  Frame frame = test_support::SceneFrame();
  frame.lights = {frame.lights.back()};
  frame.lights[0].caustics = Caustics{.strength = 10};
  for (Group& group : frame.groups) {
    group.surface = Surface{.opacity = 99, .reflectivity = {99, 99, 99}};
    group.surface->causticsThrough = group.surface->mirroredCaustics = CausticSource();
  }
  frame.settings.quality |= kTransparency;
  Try(frame);
}

TEST_F(ScarceMemory, ForPhotons) { Try(test_support::PhotonFrame()); }
TEST_F(ScarceMemory, ForMaps) { Try(test_support::MapFrame()); }
TEST_F(ScarceMemory, ForRenderLayers) { Try(test_support::LayerFrame()); }
TEST_F(ScarceMemory, ForSkies) { Try(test_support::SkyFrame()); }
TEST_F(ScarceMemory, ForShapesAndPlugins) { Try(test_support::ShapedFrame()); }

TEST_F(ScarceMemory, ForTessmo) {
  const SocketsFolder home;
  Frame frame = test_support::MapFrame();
  frame.groups = {TessmoGroup(0.5f), frame.groups.front()};
  Try(frame);
}

TEST_F(ScarceMemory, ForIndirectLight) {
  mostDifference = 3;
  Frame frame = test_support::SceneFrame();
  frame.globalIllumination = GlobalIllumination{
      .directions = 5, .hitDirections = 2, .gridLevel = 1, .surroundings = {{.color = kWhite}}};
  Try(frame);
}

TEST_F(ScarceMemory, ForMovingPoints) {
  Mesh sparks;
  for (uint32_t i = 0; i < 100; ++i) {
    sparks.vertices.push_back({i % 10 * 0.2 - 1, i / 10 * 0.2 - 1, 5});
    sparks.facets.push_back({.color = kWhite, .corners = {i + 1}});
  }
  GeometryFile geometry;
  geometry.Add(sparks);
  folder.Write("sparks.geo", geometry.Content());
  Frame frame = test_support::MapFrame();
  frame.settings.quality |= kStreaks;
  frame.groups = {{.geometry = "sparks.geo", .box = BoxOf(sparks), .placementBefore = At({0.3, 0.3, 0})}};
  Try(frame);
}
