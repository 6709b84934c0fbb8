// A courtyard with painted walls. The sun reaches one of them only, through a gap in the roof: all other
// light in the rooms comes from there, and from the sky over the door.
#include "examples/examples.h"
#include "examples/models.h"
#include "examples/paving.h"
#include "examples/shapes.h"
#include "examples/textures.h"

using namespace scene_writer;

static constexpr char kGeometryName[] = "patio.geo";

static constexpr Surface kPlaster = {.specular = {}};
static constexpr Color kWhitewash{238, 234, 226}, kPink{226, 62, 96}, kOchre{242, 160, 30},
    kClay{200, 96, 58}, kSky{120, 170, 235};

namespace {

// By two corners.
struct Room {
  Vector least, most;
};

}  // namespace

// Light goes on smoothly over the parts of one body.
static void AddBlock(Mesh& body, const Room& room, Color color) {
  const auto& [a, b] = room;
  const Vector middle = 0.5 * (a + b);
  const auto first = uint32_t(body.vertices.size());
  const Mesh block = shapes::Block(b - a, color);
  for (const Vector& vertex : block.vertices) body.vertices.push_back(vertex + middle);
  for (Mesh::Facet facet : block.facets) {
    for (uint32_t& corner : facet.corners) corner += first;
    body.facets.push_back(facet);
  }
}

static void AddWalls(Models& models) {
  constexpr double kRoof = 4.4, kTop = 7;
  Mesh walls;
  AddBlock(walls, {{-3.6, 0, -6}, {-3.2, kTop, 7.4}}, kPink);
  AddBlock(walls, {{3.4, 0, -6}, {3.8, kRoof, 7.4}}, kWhitewash);
  AddBlock(walls, {{-1.6, kRoof, -6}, {3.8, kRoof + 0.4, 7.4}}, kWhitewash);
  AddBlock(walls, {{-3.6, 0, -6.4}, {3.8, kTop, -6}}, kWhitewash);
  // The end of the room, with a door to the next wall.
  AddBlock(walls, {{-3.6, 0, 7}, {0.4, kTop, 7.4}}, kWhitewash);
  AddBlock(walls, {{2.2, 0, 7}, {3.8, kTop, 7.4}}, kWhitewash);
  AddBlock(walls, {{0.4, 3.2, 7}, {2.2, kTop, 7.4}}, kWhitewash);
  AddBlock(walls, {{-1.5, 0, 10.4}, {5, 5, 10.8}}, kOchre);
  models.Add(walls, kPlaster, {});
}

static void AddFloor(Models& models) {
  models.Add(shapes::Block({18, 0.4, 24}, {226, 214, 196}), kPlaster, At({0, -0.2, 2})).maps =
      Paving(6, 2.4, 0.01);
}

static void AddStairs(Models& models) {
  constexpr int kSteps = 9;
  Mesh stairs;
  for (int i = 0; i < kSteps; ++i) {
    const double height = 0.42 * (i + 1), depth = 1.4 + 0.55 * i;
    AddBlock(stairs, {{2.3, height - 0.12, depth}, {3.5, height, depth + 0.62}}, kWhitewash);
  }
  models.Add(stairs, kPlaster, {});
}

static void AddJars(Models& models) {
  const std::vector<shapes::Outline> jar = {
      {0, 0},       {0.3, 0},    {0.34, 0.05}, {0.5, 0.45},  {0.56, 0.8}, {0.5, 1.12}, {0.32, 1.35},
      {0.24, 1.42}, {0.25, 1.5}, {0.32, 1.56}, {0.28, 1.56}, {0.2, 1.48}, {0.2, 1.4},  {0, 1.2}};
  models.Add(shapes::Turned(shapes::Rounded(jar), 96, kClay), kPlaster, At({-1.9, 0, 5.2}));
  models.Add(shapes::Sphere(0.45, 96, kWhitewash), kPlaster, At({-0.75, 0.45, 4.1}));
}

Example Patio() {
  Models models(kGeometryName);
  AddWalls(models);
  AddFloor(models);
  AddStairs(models);
  AddJars(models);

  Frame frame = StillFrame(Facing({0.5, 1.7, -4.6}, {-0.25, 1.85, 5}), 1.1);
  frame.gamma = 2.2f;
  frame.environment.background = kSky;
  frame.lights = {{.kind = Light::parallel,
                   .red = 65535,
                   .green = 59000,
                   .blue = 48000,
                   .intensity = 2.6f,
                   .placement = Facing({0, 6, -1.2}, {-1.35, 0, 1.2}),
                   .rayShadows = RayShadows{}}};
  frame.globalIllumination =
      GlobalIllumination{.directions = 1000,
                         .colorPrecision = 0.25f,
                         .surroundings = GlobalIllumination::Surroundings{.intensity = 3, .color = kSky},
                         .diffuseFactor = 1.8f};  // for all the ways over more than one wall
  frame.groups = models.groups;

  return {
      "patio.pxq",
      JobOf("patio.png", frame),
      {{kGeometryName, models.Geometry()}, {kPaving.file, kPaving.Paint()}, {kJoints.file, kJoints.Paint()}}};
}
