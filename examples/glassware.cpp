// Glass on a table in the low sun, which gathers behind it into bright patterns. A brass ring mirrors it into
// a curve of its own.
#include "examples/examples.h"
#include "examples/models.h"
#include "examples/shapes.h"
#include "examples/textures.h"

using namespace scene_writer;

static constexpr char kGeometryName[] = "glassware.geo";
static constexpr Texture kSlab = {"table.tga", textures::kSlabSize, textures::kSlabSize, textures::Slab};

static void AddTable(Models& models) {
  constexpr Placement kLying = {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {}};
  models.Add(shapes::Block({30, 0.5, 30}, {214, 200, 180}), {.specular = {}}, At({0, -0.25, 0})).maps = {
      {.picture = kSlab.Picture(), .blend = Map::multiply, .placement = kLying, .sizeX = 7, .sizeY = 7}};
}

static Surface Glass(Color color) {
  return {.specular = {255, 255, 255},
          .specularExponent = 600,
          .opacity = 0,
          .transparency = color,
          .diffuse = {},
          .glazed = true,
          .tracesReflections = true,
          .tracesRefractions = true,
          .refractionIndex = 1.5f,
          .fresnel = true,
          .causticsThrough = CausticSource{.spread = 1.5f},
          .takesCaustics = 0};
}

static void AddGlass(Models& models) {
  constexpr Color kWhite{255, 255, 255};
  // Its inner wall follows the outer one.
  const std::vector<shapes::Outline> goblet = {
      {0, 0},      {0.5, 0.01}, {0.52, 0.03}, {0.2, 0.1},   {0.07, 0.25}, {0.06, 0.7},
      {0.09, 0.9}, {0.4, 1.15}, {0.56, 1.5},  {0.56, 1.9},  {0.48, 2.3},  {0.47, 2.32},
      {0.45, 2.3}, {0.53, 1.9}, {0.53, 1.52}, {0.38, 1.18}, {0, 0.96}};
  models.Add(shapes::Turned(shapes::Rounded(goblet), 160, kWhite), Glass({150, 205, 255}),
             At({-1.75, 0, 0.25}));
  models.Add(shapes::Sphere(0.55, 160, kWhite), Glass({190, 220, 205}), At({0.3, 0.55, 1.05}));
  models.Add(shapes::Sphere(0.3, 128, kWhite), Glass({255, 190, 90}), At({-1.35, 0.3, -1.25}));
}

static void AddRing(Models& models) {
  constexpr Surface kBrass = {.specular = {255, 225, 160},
                              .specularExponent = 300,
                              .reflectivity = {235, 190, 110},
                              .diffuse = {30, 24, 12},
                              .tracesReflections = true,
                              .mirroredCaustics = CausticSource{},
                              .takesCaustics = 0};
  models.Add(shapes::Ring(0.72, 0.3, 0.04, 240, {255, 220, 150}), kBrass, At({1.75, 0.15, -0.75}));
}

Example Glassware() {
  Models models(kGeometryName);
  AddTable(models);
  AddGlass(models);
  AddRing(models);

  Frame frame = StillFrame(Facing({0.6, 5.6, -6.2}, {0.05, 0.35, -0.1}), 1.55);
  frame.gamma = 2.2f;
  frame.environment.background = {40, 48, 66};
  frame.lights = {{.kind = Light::parallel,
                   .red = 65535,
                   .green = 58000,
                   .blue = 47000,
                   .intensity = 1.0f,
                   .placement = Facing({-6, 5.5, 4}, {0, 0, 0}),
                   .rayShadows = RayShadows{},
                   .caustics = Caustics{.strength = 60000}},
                  {.kind = Light::ambient, .red = 42000, .green = 50000, .blue = 65535, .intensity = 0.18f}};
  frame.groups = models.groups;
  return {"glassware.pxq",
          JobOf("glassware.png", frame),
          {{kGeometryName, models.Geometry()}, {kSlab.file, kSlab.Paint()}}};
}
