// The camera goes once around a golden knot that mirrors the sky, on a marble floor with glass spheres, a
// carved ball, a pillar that twists, columns that fade into the haze, and a light of each kind; one of them
// shines through a rose window.
#include <cmath>
#include <numbers>
#include <string>

#include "common/four_char_code.h"
#include "examples/examples.h"
#include "examples/models.h"
#include "examples/scene_writer/control_file.h"
#include "examples/shapes.h"
#include "examples/textures.h"

using namespace scene_writer;
using std::numbers::pi;

constexpr int kFrames = 48;
constexpr double kFramesPerSecond = 24;
constexpr char kGeometryName[] = "example.geo";

constexpr Color kHorizon{196, 205, 214}, kZenith{38, 72, 128};
constexpr double kKnotHeight = 2.35;

// ---- Textures ----

constexpr Texture kTiles = {"tiles.tga", textures::kTileSize, textures::kTileSize, textures::MarbleTiles};
constexpr Texture kTileHeights = {"tile_heights.tga", textures::kTileSize, textures::kTileSize,
                                  textures::TileHeights};
constexpr Texture kVeins = {"stone.tga", textures::kStoneSize, textures::kStoneSize, textures::Stone};
constexpr Texture kCarving = {"carving.tga", textures::kCarvingWidth, textures::kCarvingHeight,
                              textures::Carving};
constexpr Texture kWindow = {"window.tga", textures::kWindowSize, textures::kWindowSize,
                             textures::RoseWindow};
constexpr Texture kSky = {"sky.tga", textures::kSkyWidth, textures::kSkyHeight, textures::Sky};

// Seen from above, two tiles wide.
static std::vector<Map> FloorMaps() {
  constexpr Placement kLying = {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {}};
  constexpr double kSize = 2;
  return {{.picture = kTiles.Picture(),
           .blend = Map::multiply,
           .placement = kLying,
           .sizeX = kSize,
           .sizeY = kSize},
          {.picture = kTileHeights.Picture(),
           .purpose = Map::height,
           .placement = kLying,
           .sizeX = kSize,
           .sizeY = kSize,
           .bumpHeight = 0.02}};
}

// Around a turned body.
static std::vector<Map> StoneMaps(double height) {
  return {{.picture = kVeins.Picture(),
           .blend = Map::multiply,
           .projection = Map::cylinder,
           .placement = Placement(),
           .sizeY = height}};
}

// ---- Geometry ----

// A trefoil that lies around the vertical axis.
static Vector KnotCurve(double at) {
  const double t = 2 * pi * at;
  const double radius = 1.25 + 0.55 * std::cos(3 * t);
  return {radius * std::cos(2 * t), 0.62 * std::sin(3 * t), radius * std::sin(2 * t)};
}

struct Ball {
  Vector center;
  double radius;
  Color color;
};
constexpr Ball kBalls[] = {
    {{3.1, 0.8, -1.5}, 0.8, {120, 200, 235}},  {{2.2, 0.55, -3.0}, 0.55, {240, 120, 90}},
    {{-3.0, 1.0, -1.2}, 1.0, {120, 225, 150}}, {{-1.7, 0.5, -3.1}, 0.5, {250, 205, 90}},
    {{0.4, 0.7, 3.4}, 0.7, {190, 140, 240}},
};

constexpr Ball kCarvedBall = {{-2.7, 0.86, 2.1}, 0.8, {226, 200, 172}};

constexpr Vector kPillarPlace{3.1, 0, 2.0};
constexpr double kPillarWidth = 0.8, kPillarHeight = 2.6;

// How much of the sky a point of the floor sees past the bodies that stand on it.
static double FloorShade(const Vector& point) {
  double open = 1;
  const auto cover = [&](const Vector& center, double radius, double density) {
    const Vector way = center - point;
    const double distance = std::max(Length(way), radius);
    open *= 1 - density * way.y / distance * radius * radius / (distance * distance);
  };
  for (const Ball& ball : kBalls) cover(ball.center, ball.radius, 0.75);
  cover(kCarvedBall.center, kCarvedBall.radius, 1);
  cover(kPillarPlace + Vector{0, 0.5, 0}, 0.55, 1);
  cover({0, 0.45, 0}, 0.95, 1);          // the pedestal
  cover({0, kKnotHeight, 0}, 1.7, 0.7);  // the knot
  return open;
}

// The heights of its picture move the surface, and shade what is too fine for its vertices.
static void AddCarvedBall(Models& models, const Surface& surface) {
  constexpr float kDepth = 0.1f;
  const auto& [center, radius, color] = kCarvedBall;
  models.Add(shapes::Sphere(radius, 384, color), surface, At(center)).maps = {{.picture = kCarving.Picture(),
                                                                               .purpose = Map::height,
                                                                               .projection = Map::sphere,
                                                                               .placement = Placement(),
                                                                               .bumpHeight = kDepth,
                                                                               .displacement = kDepth}};
}

struct MovingGroups {
  Group knot, pillar;
};

// All that stands still goes into the models.
static MovingGroups BuildScene(Models& models) {
  constexpr Surface kMarble = {.specular = {70, 70, 75}, .specularExponent = 60};
  constexpr Surface kStone = {.specular = {40, 40, 40}, .specularExponent = 20};
  constexpr Surface kGlass = {.specularExponent = 260,
                              .opacity = 40,
                              .edgePower = 0.45f,
                              .reflectivity = {90, 90, 90},
                              .glazed = true};
  constexpr Surface kGold = {.specular = {255, 225, 150},
                             .specularExponent = 60,
                             .reflectivity = {190, 145, 60},
                             .diffuse = {140, 140, 140}};
  constexpr Surface kBronze = {.specular = {200, 230, 220},
                               .specularExponent = 40,
                               .reflectivity = {50, 62, 58},
                               .diffuse = {205, 205, 205}};
  const Reflection sky = {.picture = kSky.Picture()};

  models.Add(shapes::Floor(80, FloorShade), kMarble, {}).maps = FloorMaps();
  models
      .Add(shapes::Turned({{1.05, 0},
                           {1.05, 0.12},
                           {0.95, 0.16},
                           {0.72, 0.26},
                           {0.6, 0.42},
                           {0.58, 0.6},
                           {0.66, 0.78},
                           {0.86, 0.88},
                           {0.92, 0.93},
                           {0.92, 1.02},
                           {0.9, 1.05},
                           {0, 1.05}},
                          96, {225, 220, 210}),
           kStone, {})
      .maps = StoneMaps(2.6);
  const Mesh column = shapes::Turned({{0.62, 0},
                                      {0.62, 0.2},
                                      {0.5, 0.3},
                                      {0.44, 0.5},
                                      {0.42, 3},
                                      {0.38, 6},
                                      {0.44, 6.3},
                                      {0.6, 6.5},
                                      {0.62, 6.7},
                                      {0, 6.7}},
                                     48, {222, 214, 200});
  constexpr int kColumns = 14;
  const Group columnModel = models.Store(column);
  for (int i = 0; i < kColumns; ++i) {
    const double angle = 2 * pi * (i + 0.5) / kColumns;
    Group group = columnModel;
    group.surface = kStone;
    group.placement = At({10 * std::cos(angle), 0, 10 * std::sin(angle)});
    group.maps = StoneMaps(2.6);
    models.groups.push_back(group);
  }
  for (const Ball& ball : kBalls) {
    models.Add(shapes::Sphere(ball.radius, 96, ball.color), kGlass, At(ball.center)).reflection = sky;
  }

  AddCarvedBall(models, kStone);

  Group knot = models.Store(shapes::ClosedTube(KnotCurve, 0.3, 360, 36, {232, 176, 62}));
  knot.surface = kGold;
  knot.reflection = sky;
  Group pillar = models.Store(shapes::Pillar(kPillarWidth, kPillarHeight, 120, {96, 150, 136}));
  pillar.surface = kBronze;
  pillar.reflection = sky;
  pillar.placement = At(kPillarPlace);
  return {knot, pillar};
}

static std::vector<Light> Lights() {
  const Light sun = {.kind = Light::parallel,
                     .red = 65535,
                     .green = 60000,
                     .blue = 50000,
                     .intensity = 0.62f,
                     .placement = Facing({-6, 7, -8}, {0, 0, 0})};
  const Light sky = {.kind = Light::point,
                     .red = 40000,
                     .green = 52000,
                     .blue = 65535,
                     .intensity = 0.55f,
                     .placement = At({7, 8, 6}),
                     .referenceDistance = 7};
  const Light spot = {.kind = Light::point,
                      .intensity = 0.55f,
                      .placement = Facing({0.5, 9, -1}, {0, 0, 0}),
                      .slide = Slide{kWindow.Picture()}};
  const Light haze = {
      .kind = Light::ambient, .red = 50000, .green = 56000, .blue = 65535, .intensity = 0.24f};
  return {sun, sky, spot, haze};
}

// Twisted by so many degrees, and thinner towards its top.
static Deformation PillarTwist(double degrees) {
  constexpr double kHalf = kPillarWidth / 2;
  return {
      .regions = {{.minimum = {-kHalf, 0, -kHalf},
                   .maximum = {kHalf, kPillarHeight, kHalf},
                   .deformers = {{.shape = Taper(), .amount = -45}, {.shape = Twist(), .amount = degrees}}}}};
}

static Frame ExampleFrame(const std::vector<Group>& still, const MovingGroups& moving, int number) {
  const double turn = double(number - 1) / kFrames;
  const double angle = 2 * pi * turn;

  Frame frame;
  frame.settings.width = 640;
  frame.settings.height = 360;
  frame.settings.format = k32Bits | kAdaptiveFilter;
  frame.settings.quality = kSmooth | kTransparency | kFogColors | kSkyGradient;
  frame.number = number;
  frame.duration = 1 / kFramesPerSecond;
  frame.time = (number - 1) * frame.duration;

  const double distance = 8.6 + 0.6 * std::cos(angle), height = 3 + 0.9 * std::sin(angle);
  frame.camera.placement =
      Facing({distance * std::sin(angle), height, -distance * std::cos(angle)}, {0, 1.45, 0});
  frame.camera.projection.scale = 560;
  frame.camera.projection.y = -1;
  frame.camera.motionProjection = frame.camera.projection;

  frame.lights = Lights();
  frame.environment.background = kHorizon;
  frame.environment.fog = {.kind = Fog::exponential, .color = kHorizon, .start = 12, .end = 24};
  frame.environment.sky = {.exponent = 3, .horizon = kHorizon, .pole = kZenith};

  frame.groups = still;
  frame.groups.push_back(moving.knot);
  frame.groups.back().placement = TurnedAboutY(-2 * angle) * At({0, kKnotHeight, 0});
  frame.groups.push_back(moving.pillar);
  frame.groups.back().deformation = PillarTwist(270 * std::cos(angle));
  return frame;
}

static ControlFile ExampleAnimation(const std::vector<Group>& still, const MovingGroups& moving) {
  constexpr char kMovie[] = "example.mov";
  ControlFile job;
  job.pictures = Pictures::movie;
  job.compression = {
      .codec = FourCC("jpeg"), .quality = 950, .frameRate = uint32_t(kFramesPerSecond * 65536)};
  job.Init({.frameCount = kFrames, .output = kMovie});
  for (int number = 1; number <= kFrames; ++number) job.Main(kMovie, ExampleFrame(still, moving, number));
  job.Quit();
  return job;
}

Example Animation() {
  Models models(kGeometryName);
  const MovingGroups moving = BuildScene(models);
  Files files = {{kGeometryName, models.Geometry()}};
  for (const Texture& texture : {kTiles, kTileHeights, kVeins, kCarving, kWindow, kSky}) {
    files[texture.file] = texture.Paint();
  }
  return {"example.pxq", ExampleAnimation(models.groups, moving), files};
}
