#include "tests/support/sample_jobs.h"

#include "examples/scene_writer/targa.h"
#include "examples/shapes.h"
#include "tests/plugins/test_geometry.h"
#include "tests/plugins/test_layers.h"

namespace test_support {

using scene_writer::ControlFile;

std::string CubeJob() {
  scene_writer::Frame frame;
  frame.settings.width = 32;
  frame.settings.height = 32;
  frame.camera.projection.scale = 30;
  frame.camera.motionProjection.scale = 30;
  frame.lights = {{}};
  frame.groups = {{.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}}};

  ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.output = "out.png"});
  job.Main("out.png", frame);
  job.Quit();
  return job.Compose();
}

std::string CubeGeometry() {
  constexpr scene_writer::Color kOrange{255, 128, 64};
  scene_writer::Mesh cube = shapes::Block({2, 2, 2}, kOrange);
  for (scene_writer::Vector& vertex : cube.vertices) vertex.z += 5;
  scene_writer::GeometryFile file;
  file.Add(cube);
  return file.Content();
}

scene_writer::Frame SceneFrame() {
  using namespace scene_writer;
  Frame frame;
  frame.settings.width = frame.settings.height = 16;
  frame.settings.format = k32Bits | kAdaptiveFilter | SamplesOnASide(1);
  frame.settings.quality = kSmooth | kTransparency | kSkyGradient | kGroundGradient | kFogColors;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 15;
  frame.camera.placement = Facing({0, 1, -1}, {0, 0, 5});
  frame.lights = {
      {.placement = Facing({1, 2, 0}, {0, 0, 5})},
      {.kind = Light::ambient, .intensity = 0.2f},
      {.kind = Light::point, .placement = At({0, 3, 3}), .range = 9, .lineTo = Vector{1, 0, 0}},
      {.kind = Light::point,
       .placement = Facing({0, 4, 2}, {0, 0, 5}),
       .referenceDistance = 4,
       .cone = Light::Cone{0.5f, 0.3f, 2}},
  };
  frame.environment.fog = {.kind = Fog::power, .start = 3, .end = 12};
  const Group cube = {.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}, .surface = Surface()};
  frame.groups = {cube, cube};
  frame.groups[1].placement = At({0.5, 0.5, -1});
  frame.groups[1].surface = Surface{.opacity = 90, .edgePower = 0.5f, .glazed = true};

  return frame;
}

scene_writer::Frame MapFrame() {
  using namespace scene_writer;
  const PictureFile picture = {"picture.tga", 8, 8};
  Frame frame;
  frame.settings.width = frame.settings.height = 8;
  frame.settings.quality = kSmooth | kTransparency;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 8;
  frame.lights = {{.kind = Light::point, .slide = Slide{picture}}};
  frame.groups = {{.geometry = "cube.geo",
                   .box = {{-1, -1, 4}, {1, 1, 6}},
                   .maps = {{.picture = picture, .projection = Map::cylinder, .placement = At({0, 0, 5})},
                            {.picture = picture, .purpose = Map::height, .bumpHeight = 0.1}},
                   .reflection = Reflection{picture}}};
  return frame;
}

scene_writer::Frame SkyFrame() {
  using namespace scene_writer;
  const PictureFile picture = {"picture.tga", 8, 8};
  const Shader shader = {.library = std::string(TEST_PLUGINS) + "/test_shader.shd", .parameters = "VIEW"};
  const SkyLayers around = {.maps = {{.picture = picture}}, .shaders = {shader}};
  Frame frame;
  frame.settings.width = frame.settings.height = 8;
  frame.settings.quality = kRayTraced | kTransparency;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 8;
  frame.lights = {{.gel = Gel{picture, 4}}};
  frame.sky =
      Sky{.background = around,
          .foreground = {.maps = {{.picture = picture, .projection = SkyMap::onScreen, .amount = 0.1f}}},
          .inMirrors = {.maps = around.maps}};
  frame.groups = {{.geometry = "cube.geo",
                   .box = {{-1, -1, 4}, {1, 1, 6}},
                   .surface = Surface{.reflectivity = {99, 99, 99}, .tracesReflections = true}}};
  return frame;
}

scene_writer::Frame IndirectLightFrame() {
  using namespace scene_writer;
  const SkyLayers around = {.maps = {{.picture = {"picture.tga", 8, 8}}}};
  Frame frame;
  frame.settings.width = frame.settings.height = 8;
  frame.settings.quality = kRayTraced;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 8;
  frame.lights = {{.kind = Light::point, .isGlobal = true, .ball = BallLight{.radius = 1}}};
  frame.globalIllumination =
      GlobalIllumination{.directions = 10,
                         .hitDirections = 5,
                         .gridLevel = 1,
                         .surroundings = {{.layers = around, .areLights = true, .highlights = 1}}};
  const Surface rough = {.reflectivity = {99, 99, 99}, .tracesReflections = true, .roughness = Roughness()};
  frame.groups = {{.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}, .surface = rough}};
  return frame;
}

scene_writer::Frame PhotonFrame() {
  using namespace scene_writer;
  const Photons kept = {.thousands = 0.3f, .replaceDirectLight = true, .file = "kept.phm"};
  Frame frame;
  frame.settings.width = frame.settings.height = 8;
  frame.settings.quality = kRayTraced | kTransparency;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 8;
  frame.lights = {{.kind = Light::point, .photons = kept, .caustics = Caustics{.strength = 5}},
                  {.kind = Light::point, .photons = kept, .bakedMesh = BakedMesh{.leastDistance = 1}},
                  {.kind = Light::point, .area = AreaLight{.samples = 3}, .photons = kept},
                  {.kind = Light::point, .area = AreaLight{.samples = 3, .source = AreaLight::groups}}};
  frame.lights[1].photons->baking = Photons::onFacets;
  frame.lights[1].photons->file = "facets.phm";
  frame.lights[2].photons->baking = Photons::atVertices;
  frame.lights[2].photons->file = "vertices.phm";
  const Surface glass = {.opacity = 128,
                         .reflectivity = {99, 99, 99},
                         .luminosity = 99,
                         .tracesReflections = true,
                         .tracesRefractions = true,
                         .causticsThrough = CausticSource(),
                         .mirroredCaustics = CausticSource()};
  frame.groups = {{.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}, .surface = glass, .lights = {3}}};
  return frame;
}

scene_writer::Frame ShapedFrame() {
  using namespace scene_writer;
  const std::string plugins = TEST_PLUGINS;
  Frame frame;
  frame.settings.width = frame.settings.height = 8;
  frame.settings.format = k32Bits;
  frame.settings.quality = kSmooth | kTransparency | kEdgeLines | kMotionBlur;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 8;
  frame.lights = {{}};
  const Group cube = {.geometry = "cube.geo",
                      .box = {{-1, -1, 4}, {1, 1, 6}},
                      .placementBefore = At({0.5, 0.5, 0}),
                      .isSmeared = true};
  frame.groups = {cube, {.geometry = plugins + "/test_geometry.plm", .box = {}}, cube};

  Group& shaped = frame.groups[0];
  shaped.outline = Outline{.edges = Outline::Line()};
  shaped.maps = {{.picture = {"picture.tga", 8, 8}, .purpose = Map::height, .displacement = 0.1f}};
  shaped.deformation = {
      .regions = {{.minimum = {-1, -1, 4}, .maximum = {1, 1, 6}, .deformers = {{.shape = Twist()}}}}};
  shaped.shaders = {
      {.library = plugins + "/test_shader.shd",
       .parameters = "DOTS    ",
       .objects = {{.parameterOffset = 4, .kind = Shader::Object::graph, .content = "a graph"}}}};
  const TestGeometry order;
  frame.groups[1].plugin =
      GeometryPlugin{std::string(reinterpret_cast<const char*>(&order), sizeof order), 1, 1};

  const LensFlare flare = {.library = plugins + "/test_flare.plm"};
  const Light lamp = {.kind = Light::point, .placement = At({1, 0, 9}), .ball = BallLight(), .flare = flare};
  frame.lights.insert(frame.lights.end(), 2, lamp);
  frame.lights.back().flare->behindObjects = true;
  return frame;
}

scene_writer::Frame LayerFrame() {
  using namespace scene_writer;
  using plugin_protocol::LayerDesc;
  constexpr uint32_t kImage = LayerDesc::kImage;
  const std::vector<TestLayer> pictures = {
      {{.flags = kImage | LayerDesc::kAdditive, .type = LayerDesc::kColor, .channel = LayerDesc::kLight}},
      {{.flags = kImage | LayerDesc::kOwnTransparency,
        .type = LayerDesc::kColor,
        .channel = LayerDesc::kPicture}},
      {{.flags = kImage, .type = LayerDesc::kMasks, .size = 9, .name = LayerNamed("#")}},
  };
  const std::vector<TestLayer> filled = {
      {{.type = 99, .size = 30, .channel = LayerDesc::kPicture}, TestLayer::kFillLayers},
      {{.flags = kImage, .type = LayerDesc::kOpaqueColor, .channel = LayerDesc::kPicture},
       TestLayer::kSlabLayers},
      {{.flags = kImage | LayerDesc::kPostProcessed, .type = LayerDesc::kColor, .size = 4},
       TestLayer::kProcLayers},
  };
  const auto shader = [](const std::vector<TestLayer>& layers) {
    return Shader{.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
  };
  Frame frame;
  frame.settings.width = frame.settings.height = 8;
  frame.settings.quality = kSmooth | kTransparency;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 8;
  frame.lights = {{}};
  frame.layers = RenderLayers{.document = "layers.psd",
                              .sets = {{"Pictures", {shader(pictures)}}, {"Filled", {shader(filled)}}}};
  const Group cube = {
      .geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}, .name = "cube", .layerSets = {0, 1}};
  frame.groups = {cube, cube};
  frame.groups[1].surface = Surface{.opacity = 128};
  frame.groups[1].placement = At({0.5, 0.5, -1});
  return frame;
}

static std::string JobOf(const scene_writer::Frame& frame, const std::string& output) {
  ControlFile job;
  job.cacheStamp = -1;  // each run reads its pictures
  job.Init({.output = output});
  job.Main(output, frame);
  job.Quit();
  return job.Compose();
}

std::string SceneJob() { return JobOf(SceneFrame(), "scene"); }
std::string MapJob() { return JobOf(MapFrame(), "maps"); }
std::string SkyJob() { return JobOf(SkyFrame(), "sky"); }
std::string IndirectLightJob() { return JobOf(IndirectLightFrame(), "indirect"); }
std::string PhotonJob() { return JobOf(PhotonFrame(), "photons"); }
std::string LayerJob() { return JobOf(LayerFrame(), "layered"); }
std::string ShapedJob() { return JobOf(ShapedFrame(), "shaped"); }

std::string MapPicture() {
  return scene_writer::Targa(8, 8, [](int column, int row) {
    return scene_writer::Color{uint8_t(column * 32), uint8_t(row * 32), 99};
  });
}

static scene_writer::Frame EmptyFrame() {
  scene_writer::Frame frame;
  frame.settings.width = frame.settings.height = 8;
  return frame;
}

std::vector<std::function<void(ControlFile&)>> EveryCommand() {
  using Result = ControlFile::Result;
  return {
      [](ControlFile& job) { job.Init({.frameCount = 3, .output = "out.png"}); },
      [](ControlFile& job) { job.Message("for the reader of the file"); },
      [](ControlFile& job) { job.Delete("c.tmp"); },  // a run before this one may have left them
      [](ControlFile& job) { job.Delete("d.tmp"); },
      [](ControlFile& job) { job.Main("out.png", EmptyFrame()); },
      [](ControlFile& job) { job.Temp("a.tmp", EmptyFrame()); },
      [](ControlFile& job) { job.BlurTemp("b.tmp", EmptyFrame()); },
      [](ControlFile& job) { job.GlowTemp(7, "c.tmp", EmptyFrame()); },
      [](ControlFile& job) { job.Blur("b.tmp", "out.png", 4); },
      [](ControlFile& job) { job.Blur("a.tmp", "d.tmp", 4, Result::temporary); },
      [](ControlFile& job) {
        job.Glow("c.tmp", "d.tmp", "out.png", {3, 0.5f});
      },
      [](ControlFile& job) {
        job.Glow("c.tmp", "d.tmp", "e.tmp", {3, 0.5f}, Result::temporary);
      },
      [](ControlFile& job) { job.Panorama("e.tmp", "out.png"); },
      [](ControlFile& job) { job.Convert("out.png"); },
      [](ControlFile& job) { job.AssembleMovie("sound.mov", "out.mov", 1); },
      [](ControlFile& job) {
        job.MakeObjectMovie("object.mov", {1, 2, 3, 4, 5, 1, 2, 3, 4, 5});
      },
      [](ControlFile& job) { job.Quit(); },
  };
}

ControlFile JobWithEveryBlock() {
  ControlFile job;
  job.effectSettings = std::string(12, '\0');  // a short block without an output path
  job.compression = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  job.rayRecursion = 5;
  job.cacheMemory = 1 << 20;
  job.cacheStamp = -1;
  return job;
}

}  // namespace test_support
