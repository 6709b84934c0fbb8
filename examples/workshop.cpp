// What the plug-ins do. Curvane has built the shell. Of the columns one has only the six facets of its block,
// and Tessmo has cut those of the other before both were twisted. The edges of one dice are round with
// Edgrel.
#include "examples/examples.h"
#include "examples/models.h"
#include "examples/paving.h"
#include "examples/plugin_host/curvane_parameters.h"
#include "examples/plugin_host/plugin_host.h"
#include "examples/scene_writer/plugin_settings.h"
#include "examples/shapes.h"

using namespace scene_writer;

static constexpr char kGeometryName[] = "workshop.geo";
static constexpr Texture kClouds = {"clouds.tga", textures::kWideSkyWidth, textures::kWideSkyHeight,
                                    textures::WideSky};
static constexpr Surface kPolished = {.specular = {220, 220, 220},
                                      .specularExponent = 120,
                                      .tracesReflections = true,
                                      .refractionIndex = 1.5f,
                                      .fresnel = true};

// ---- Curvane: a tube that gets wider along a spiral ----

static Mesh Shell(const std::string& programFolder, Color color) {
  const plugin_host::Formula formula{
      .name = "Shell",
      .parameters = {{"turns", 4.5}, {"growth", 1.9}, {"tube", 0.62}, {"height", 1.9}},
      .statements = {"turn = turns * A1 * pi / 180", "round = A2 * pi / 180",
                     "size = growth ^ (turns * (A1 / 360 - 1))", "ribs = 1 + 0.06 * cos(turn * 16)",
                     "X = size * (1 + tube * ribs * cos(round)) * cos(turn)",
                     "Y = size * (1 + tube * ribs * cos(round)) * sin(turn)",
                     "Z = size * tube * ribs * sin(round) + height * (1 - size)"}};
  Mesh mesh =
      plugin_host::Build(programFolder + "/Zq Sockets/Curvane.plm", plugin_host::CurvaneParameters(formula),
                         {{"Longtitude(A1)/From", 0},
                          {"Longtitude(A1)/To", 360},
                          {"Longtitude(A1)/Steps", 1400},
                          {"Lattitude(A2)/From", 0},
                          {"Lattitude(A2)/To", 360},
                          {"Lattitude(A2)/Steps", 48}});
  for (Mesh::Facet& facet : mesh.facets) facet.color = color;
  mesh.textures.clear();
  return mesh;
}

// A block on the ground. Each facet has corners of its own, with its normal.
static Mesh Block(const Vector& size, Color color) {
  const Mesh block = shapes::Block(size, color);
  Mesh mesh;
  for (const Mesh::Facet& facet : block.facets) {
    Vector middle;
    for (const uint32_t corner : facet.corners) middle = middle + 0.25 * block.vertices[corner - 1];
    const auto first = uint32_t(mesh.vertices.size());
    for (const uint32_t corner : facet.corners) {
      mesh.vertices.push_back(block.vertices[corner - 1] + Vector{0, size.y / 2, 0});
      mesh.normals.push_back(Unit(middle));
    }
    mesh.facets.push_back({color, {first + 1, first + 2, first + 3, first + 4}});
  }
  return mesh;
}

// ---- Tessmo: cuts facets until their edges are short enough to bend ----

static Deformation Twisted(double degrees, const Vector& size) {
  return {.regions = {{.minimum = {-size.x / 2, 0, -size.z / 2},
                       .maximum = {size.x / 2, size.y, size.z / 2},
                       .deformers = {{.shape = Twist(), .amount = degrees}}}}};
}

static void AddColumns(Models& models, const std::string& programFolder) {
  constexpr Vector kSize = {0.9, 3.4, 0.9};
  const Mesh block = Block(kSize, {214, 120, 70});
  const Deformation twist = Twisted(120, kSize);

  models.Add(block, kPolished, At({-3.6, 0, 1.6})).deformation = twist;

  Group& tessmo = models.Add(block, kPolished, At({-2, 0, 1.6}));
  tessmo.geometry = {programFolder + "/Zq Sockets/Tessmo.plm", FileName::plugin};
  tessmo.plugin =
      GeometryPlugin{.parameters = StoredSettings(TessmoSettings{.segmentLength = 0.08f, .mostSteps = 8}),
                     .children = 1,
                     .descendants = 1};
  tessmo.deformation = twist;
  models.Add(block, kPolished, At({-2, 0, 1.6}));
}

// ---- Edgrel: rounds the edges at which two facets have different normals ----

static void AddDice(Models& models, const std::string& programFolder) {
  constexpr EdgrelSettings kRound = {
      .edgeWidth = 0.12f, .cornerWidth = 0.12f, .cornerRadius = 0.12f, .cornerBlendRadius = 0.24f};
  const Mesh block = Block({1.2, 1.2, 1.2}, {70, 120, 190});
  models.Add(block, kPolished, TurnedAboutY(0.5) * At({2.5, 0, 0.9}));
  models.Add(block, kPolished, TurnedAboutY(0.35) * At({3.1, 0, -1.2})).shaders = {
      {.library = {programFolder + "/Zq Shaders/Edgrel.shd", FileName::shader},
       .parameters = StoredSettings(kRound)}};
}

Example Workshop(const std::string& programFolder) {
  Models models(kGeometryName);
  models
      .Add(shapes::Block({24, 0.5, 16}, {232, 214, 190}), {.specular = {50, 50, 50}, .specularExponent = 40},
           At({0, -0.25, 0}))
      .maps = Paving(7, 3, 0.012);
  AddColumns(models, programFolder);
  constexpr Placement kUpright = {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {}};  // the formula's z axis points up
  models.Add(Shell(programFolder, {240, 196, 150}), kPolished, Scaled(0.85) * kUpright * At({0.4, 0.55, 1}));
  AddDice(models, programFolder);

  Frame frame = StillFrame(Facing({0.6, 2.6, -8.5}, {0.3, 1.4, 0}), 1.72);
  frame.lights = {{.kind = Light::point,
                   .red = 65535,
                   .green = 62000,
                   .blue = 57000,
                   .intensity = 1.0f,
                   .placement = Facing({-7, 8, -6}, {0, 0.5, 0.5}),
                   .rayShadows = RayShadows{},
                   .falloff = Falloff{.distance = 12},
                   .area = AreaLight{.width = 3, .height = 3, .samples = 64, .raySamples = 16}},
                  {.kind = Light::ambient, .red = 52000, .green = 58000, .blue = 65535, .intensity = 0.45f}};
  const SkyLayers sky = {.maps = {{.picture = kClouds.Picture(), .placement = TurnedAboutY(0.2)}}};
  frame.sky = Sky{.background = sky, .inMirrors = sky, .inGlass = sky};
  frame.groups = models.groups;
  return {"workshop.pxq",
          JobOf("workshop.png", frame),
          {{kGeometryName, models.Geometry()},
           {kPaving.file, kPaving.Paint()},
           {kJoints.file, kJoints.Paint()},
           {kClouds.file, kClouds.Paint()}}};
}
