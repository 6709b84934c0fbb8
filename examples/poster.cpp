// A still frame: an armillary sphere on a marble table, in the sun that falls through a high window.
#include <cmath>
#include <numbers>

#include "examples/armillary.h"
#include "examples/examples.h"
#include "examples/scene_writer/control_file.h"
#include "examples/shapes.h"
#include "examples/textures.h"

using namespace scene_writer;

static constexpr char kGeometryName[] = "poster.geo";
static constexpr Texture kShutters = {"shutters.tga", textures::kShuttersSize, textures::kShuttersSize,
                                      textures::Shutters};
static constexpr Texture kSlab = {"slab.tga", textures::kSlabSize, textures::kSlabSize, textures::Slab};

static const Placement kCamera = Facing({2, 4.6, -15}, {1.9, 2.75, 0});
constexpr double kWindowSize = 0.33, kWindowDistance = 30;

// The sun's picture of the window lies so that the camera looks along its bars, and between the shafts.
static Placement SunPlacement() {
  const Vector subject = {0.7, 2.2, 0}, way = Unit({0.7, -0.68, -0.25}), toCamera = kCamera.origin - subject;
  const Vector x = Unit(toCamera - Dot(toCamera, way) * way);
  return {x, Cross(way, x), way, subject - 50 * way};
}
static const Placement kSun = SunPlacement();

// ---- The room ----

static void AddTable(Models& models) {
  constexpr Surface kPolished = {.specular = {90, 90, 90},
                                 .specularExponent = 120,
                                 .tracesReflections = true,
                                 .refractionIndex = 1.5f,
                                 .fresnel = true};
  constexpr Placement kLying = {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {}};
  models.Add(shapes::Block({60, 0.5, 60}, {235, 228, 218}), kPolished, At({0, -0.25, 0})).maps = {
      {.picture = kSlab.Picture(), .blend = Map::multiply, .placement = kLying, .sizeX = 9, .sizeY = 9}};
}

static void AddWall(Models& models) {
  constexpr Surface kPlaster = {.specular = {}};
  models.Add(shapes::Block({60, 40, 0.5}, {44, 50, 64}), kPlaster, At({0, 10, 17}));
}

// Only the dust is cut by it: on surfaces its shadow is the sun's slide, soft as that of a far thing.
static void AddWindow(Models& models) {
  const double scale = kWindowDistance * kWindowSize;
  const auto block = [&](double left, double bottom, double right, double top) {
    const Vector middle = {(left + right - 1) / 2, (bottom + top - 1) / 2, kWindowDistance / scale};
    models
        .Add(shapes::Block(scale * Vector{right - left, top - bottom, 0.01}, {}), {.specular = {}},
             At(scale * middle) * kSun)
        .info |= kHiddenFromLights | kHiddenInMirrors;
  };
  for (const auto& [bottom, top] : textures::kBars) block(-1, bottom, 2, top);
  for (const auto& [left, right] : textures::kPosts) block(left, -1, right, 2);
}

// Bright cards that only show in what is polished, as a photographer would set them up.
static void AddPanels(Models& models) {
  const auto panel = [&](const Vector& place, double width, double height, Color color) {
    models
        .Add(shapes::Block({width, height, 0.01}, {}), {.specular = {}, .addedColor = color},
             Facing(place, {0, 3, 0}))
        .info |= kHiddenFromCamera | kHiddenFromLights | kHiddenInGlass;
  };
  panel({-12, 8, -8}, 6, 9, {255, 226, 190});
  panel({13, 6, -6}, 3, 12, {120, 160, 235});
}

// ---- Lights ----

static const Light kSunlight = {.kind = Light::point,
                                .red = 65535,
                                .green = 54000,
                                .blue = 38000,
                                .intensity = 1.1f,
                                .placement = kSun,
                                .rayShadows = RayShadows{},
                                .cone = Light::Cone{0.24f, 0.24f},
                                .slide = Slide{kShutters.Picture(), kWindowSize}};

// The dust in the same light.
static const Light kShafts = {
    .kind = Light::point,
    .intensity = 0,
    .placement = kSun,
    .shadowBuffer = ShadowBuffer{.file = "sun.shadow"},
    .cone = Light::Cone{0.16f, 0.15f},
    .volume = VisibleLight{.innerRadius = 60,
                           .outerRadius = 61,
                           .innerColor = {255, 188, 106},
                           .outerColor = {255, 188, 106},
                           .intensity = 1.15f,
                           .fullLength = 12,
                           .shadowSteps = 160,
                           .shadowExponent = 3,
                           .noise = Noise{.size = 2.2, .contrast = 1, .least = 0.7f, .samplesPerUnit = 1}}};

static const Light kSky = {.kind = Light::point,
                           .red = 30000,
                           .green = 42000,
                           .blue = 65535,
                           .intensity = 0.42f,
                           .placement = Facing({20, 26, -18}, {0, 0, 0}),
                           .shadowBuffer = ShadowBuffer{.file = "sky.shadow", .minimumBlur = 6},
                           .cone = Light::Cone{0.7f, 0.5f}};

static const Light kAmbient = {
    .kind = Light::ambient, .red = 30000, .green = 40000, .blue = 65535, .intensity = 0.08f};

static Frame PosterFrame(Models& models) {
  Frame frame = StillFrame(kCamera, 1.8);
  frame.lights = {kSunlight, kShafts, kSky, kAmbient};
  frame.environment.background = {12, 14, 20};
  AddArmillarySphere(models);
  AddTable(models);
  AddWall(models);
  AddWindow(models);
  AddPanels(models);
  frame.groups = models.groups;
  return frame;
}

// What a light sees, but for the glass: its shadows are the sun's.
static void AddShadowBuffer(ControlFile& job, const Frame& frame, const Light& light, uint32_t size) {
  Frame view = LightView(frame, light, size);
  std::erase_if(view.groups, [](const Group& group) { return group.surface->tracesRefractions; });
  job.Temp(light.shadowBuffer->file, view);
}

Example Poster() {
  Models models(kGeometryName);
  const Frame frame = PosterFrame(models);
  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.output = "poster.png"});
  AddShadowBuffer(job, frame, kShafts, 2048);
  AddShadowBuffer(job, frame, kSky, 1024);
  job.Main("poster.png", frame);
  job.Quit();
  return {"poster.pxq",
          job,
          {{kGeometryName, models.Geometry()},
           {kSlab.file, kSlab.Paint()},
           {kShutters.file, kShutters.Paint()},
           {kDegrees.file, kDegrees.Paint()}}};
}
