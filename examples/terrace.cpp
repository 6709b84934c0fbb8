// A still life in the open: porcelain, glass and steel on a terrace, in the soft light of a hazy sun.
#include <vector>

#include "examples/examples.h"
#include "examples/models.h"
#include "examples/paving.h"
#include "examples/shapes.h"
#include "examples/textures.h"

using namespace scene_writer;

static constexpr char kGeometryName[] = "terrace.geo";
static constexpr Texture kClouds = {"clouds.tga", textures::kWideSkyWidth, textures::kWideSkyHeight,
                                    textures::WideSky};

static void AddTerrace(Models& models) {
  constexpr Surface kStone = {.specular = {50, 50, 50}, .specularExponent = 40};
  models.Add(shapes::Block({24, 0.5, 16}, {232, 214, 190}), kStone, At({0, -0.25, 0})).maps =
      Paving(7, 3, 0.012);

  // The balustrade.
  const Mesh baluster = shapes::Turned(shapes::Rounded({{0.2, 0},
                                                        {0.2, 0.08},
                                                        {0.1, 0.14},
                                                        {0.19, 0.42},
                                                        {0.16, 0.6},
                                                        {0.08, 0.9},
                                                        {0.1, 1.0},
                                                        {0.17, 1.06},
                                                        {0.17, 1.12},
                                                        {0, 1.12}}),
                                       48, {236, 230, 218});
  const Group model = models.Store(baluster);
  for (int i = -14; i <= 14; ++i) {
    Group group = model;
    group.surface = kStone;
    group.placement = At({0.7 * i, 0, 6});
    models.groups.push_back(group);
  }
  models.Add(shapes::Block({24, 0.16, 0.5}, {240, 234, 222}), kStone, At({0, 1.2, 6}));
}

static void AddStillLife(Models& models) {
  constexpr Surface kPorcelain = {.specular = {220, 220, 220},
                                  .specularExponent = 300,
                                  .tracesReflections = true,
                                  .refractionIndex = 1.5f,
                                  .fresnel = true};
  constexpr Surface kSteel = {.specular = {255, 255, 255},
                              .specularExponent = 400,
                              .reflectivity = {225, 228, 232},
                              .diffuse = {10, 10, 10},
                              .tracesReflections = true};
  constexpr Surface kMatt = {.specular = {}};
  const std::vector<shapes::Outline> vase = {
      {0, 0},      {0.44, 0.02}, {0.47, 0.08}, {0.78, 0.6},  {0.92, 1.15}, {0.8, 1.7},  {0.5, 2.15},
      {0.33, 2.5}, {0.33, 2.8},  {0.46, 3.05}, {0.43, 3.06}, {0.29, 2.8},  {0.29, 2.5}, {0, 2}};
  models.Add(shapes::Turned(shapes::Rounded(vase), 160, {66, 104, 176}), kPorcelain, At({-1.35, 0, 1.1}));
  models.Add(shapes::Sphere(0.85, 128, {255, 255, 255}), kSteel, At({1.2, 0.85, 0.9}));
  models.Add(shapes::Sphere(0.42, 96, {226, 88, 40}), kMatt, At({0.0, 0.42, -0.55}));
  models.Add(shapes::Sphere(0.42, 96, {238, 150, 30}), kMatt, At({-0.62, 0.42, -1.2}));
  models.Add(shapes::Sphere(0.38, 96, {150, 180, 52}), kMatt, At({2.3, 0.38, -0.7}));
}

Example Terrace() {
  Models models(kGeometryName);
  AddTerrace(models);
  AddStillLife(models);

  Frame frame = StillFrame(Facing({0.9, 1.7, -8.5}, {0.35, 1.55, 0}), 1.55);
  frame.lights = {{.kind = Light::point,
                   .red = 65535,
                   .green = 60500,
                   .blue = 52000,
                   .intensity = 1.0f,
                   .placement = Facing({-10, 7, -1}, {0, 0.5, 0.5}),
                   .rayShadows = RayShadows{},
                   .falloff = Falloff{.distance = 13.5},
                   .area = AreaLight{.width = 3, .height = 3, .samples = 64, .raySamples = 16}},
                  {.kind = Light::ambient, .red = 42000, .green = 52000, .blue = 65535, .intensity = 0.42f}};
  const SkyLayers sky = {.maps = {{.picture = kClouds.Picture(), .placement = TurnedAboutY(0.2)}}};
  frame.sky = Sky{.background = sky, .inMirrors = sky, .inGlass = sky};
  frame.groups = models.groups;

  return {"terrace.pxq",
          JobOf("terrace.png", frame),
          {{kGeometryName, models.Geometry()},
           {kPaving.file, kPaving.Paint()},
           {kJoints.file, kJoints.Paint()},
           {kClouds.file, kClouds.Paint()}}};
}
