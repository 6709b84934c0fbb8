// A swing ride at dusk. Its seats and lamps smear along their way, and the lamps glow.
#include <numbers>

#include "examples/examples.h"
#include "examples/models.h"
#include "examples/shapes.h"

using namespace scene_writer;
using std::numbers::pi;

static constexpr char kGeometryName[] = "swing_ride.geo";
static constexpr double kRimRadius = 2.5, kRimHeight = 5.2, kTurnBetweenFrames = 0.16;

static constexpr Surface kPaint = {.specular = {150, 150, 150}, .specularExponent = 90};
static constexpr uint32_t kLamps = 1;  // the group that glows
static constexpr Surface kLamp = {
    .specular = {}, .luminosity = 255, .glow = {255, 190, 110}, .castsShadows = false};

// ---- What stands still ----

static void AddGround(Models& models) {
  models.Add(shapes::Block({300, 0.5, 300}, {58, 60, 68}),
             {.specular = {120, 120, 130},
              .specularExponent = 40,
              .reflectivity = {46, 48, 54},
              .tracesReflections = true},
             At({0, -0.25, 0}));
}

static void AddTower(Models& models) {
  const std::vector<shapes::Outline> tower = {{0, 0},      {1.5, 0},    {1.5, 0.25}, {1.1, 0.3}, {0.6, 0.5},
                                              {0.42, 1.2}, {0.36, 2.8}, {0.4, 4.2},  {0.55, 4.6}};
  models.Add(shapes::Turned(tower, 96, {196, 60, 52}), kPaint, {});
}

// Lamps on a wire from post to post.
static void AddLampString(Models& models) {
  constexpr int kCount = 44;
  constexpr double kFrom = -11, kTo = 11, kPosts = 4;
  Group lamp = models.Store(shapes::Sphere(0.075, 20, {255, 214, 140}));
  lamp.glowGroup = kLamps;
  for (int i = 0; i < kCount; ++i) {
    const double way = (i + 0.5) / kCount, sag = std::abs(std::sin(kPosts * pi * way));
    Group& group = models.groups.emplace_back(lamp);
    group.surface = kLamp;
    group.placement = At({kFrom + way * (kTo - kFrom), 4.1 - 0.8 * sag, 6.5});
  }
}

// ---- What turns ----

class Ride {
 public:
  Ride(Models& models, double turn) : models(models), turn(turn) {}

  void Add(const Group& model, const Surface& surface, const Placement& place) {
    Group& group = models.groups.emplace_back(model);
    group.surface = surface;
    group.placement = place * TurnedAboutY(turn);
    group.placementBefore = place * TurnedAboutY(turn - kTurnBetweenFrames);
    group.isSmeared = true;
  }

 private:
  Models& models;
  const double turn;
};

static void AddCrown(Models& models, Ride& ride) {
  const std::vector<shapes::Outline> crown = {{0.5, 4.5}, {2.3, 4.95}, {kRimRadius, 5.0}, {kRimRadius, 5.4},
                                              {2.3, 5.5}, {0.9, 6.2},  {0.25, 6.9},       {0, 7.1}};
  ride.Add(models.Store(shapes::Turned(crown, 128, {226, 178, 74})), kPaint, {});
  constexpr int kCount = 36;
  Group lamp = models.Store(shapes::Sphere(0.085, 20, {255, 226, 160}));
  lamp.glowGroup = kLamps;
  for (int i = 0; i < kCount; ++i) {
    ride.Add(lamp, kLamp, At({kRimRadius + 0.07, kRimHeight, 0}) * TurnedAboutY(2 * pi * i / kCount));
  }
}

// Each hangs on two chains, which the turning has swung outwards.
static void AddSeats(Models& models, Ride& ride) {
  constexpr int kSeats = 13;
  constexpr double kChain = 2.9, kSwing = 0.62, kHalfWidth = 0.2;
  const Group chain = models.Store(shapes::Turned({{0.012, -kChain}, {0.012, 0}}, 8, {210, 210, 214}));
  const Group seat = models.Store(shapes::Block({0.46, 0.07, 0.46}, {62, 134, 190}));
  const Group back = models.Store(shapes::Block({0.07, 0.42, 0.46}, {62, 134, 190}));
  const Placement swung = {
      {std::cos(kSwing), std::sin(kSwing), 0}, {-std::sin(kSwing), std::cos(kSwing), 0}, {0, 0, 1}, {}};
  for (int i = 0; i < kSeats; ++i) {
    const Placement hook = swung * At({kRimRadius - 0.1, 5.0, 0}) * TurnedAboutY(2 * pi * (i + 0.5) / kSeats);
    for (const double side : {-kHalfWidth, kHalfWidth}) ride.Add(chain, kPaint, At({0, 0, side}) * hook);
    ride.Add(seat, kPaint, At({0, -kChain, 0}) * hook);
    ride.Add(back, kPaint, At({-0.22, -kChain + 0.2, 0}) * hook);
  }
}

// ---- The picture ----

static std::vector<Light> Lights() {
  std::vector<Light> lights = {
      {.kind = Light::ambient, .red = 30000, .green = 36000, .blue = 65535, .intensity = 0.3f},
      {.kind = Light::parallel,
       .red = 40000,
       .green = 46000,
       .blue = 65535,
       .intensity = 0.3f,
       .placement = Facing({-4, 5, -6}, {0, 0, 0}),
       .rayShadows = RayShadows{}}};
  for (const double angle : {0.4, 2.5, 4.6}) {
    lights.push_back({.kind = Light::point,
                      .red = 65535,
                      .green = 50000,
                      .blue = 30000,
                      .intensity = 0.42f,
                      .placement = At({1.9 * std::cos(angle), 3.7, 1.9 * std::sin(angle)}),
                      .rayShadows = RayShadows{},
                      .referenceDistance = 3.2f});
  }
  return lights;
}

// The glow is a picture of the lamps alone, which is spread over the whole scene.
static ControlFile Job(const Frame& frame) {
  constexpr char kPicture[] = "swing_ride.png";
  const FileName scene = {"scene", FileName::temporary}, lamps = {"lamps", FileName::temporary};
  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.output = kPicture});
  const auto deleteFrames = [&] {
    job.Delete(scene);
    job.Delete(lamps);
  };
  deleteFrames();  // those of an interrupted run: new ones would follow them in the same files
  job.Temp(scene, frame);
  job.GlowTemp(kLamps, lamps, frame);
  job.Glow(lamps, scene, kPicture, {.size = 24, .intensity = 3});
  deleteFrames();
  job.Quit();
  return job;
}

Example SwingRide() {
  Models models(kGeometryName);
  AddGround(models);
  AddTower(models);
  AddLampString(models);
  Ride ride(models, 0.4);
  AddCrown(models, ride);
  AddSeats(models, ride);

  Frame frame = StillFrame(Facing({-1.5, 1.1, -12.5}, {0.2, 3.7, 0}), 1.45);
  frame.gamma = 2.2f;
  frame.settings.quality |= kMotionBlur | kSkyGradient;
  frame.environment.background = {22, 26, 52};
  frame.environment.sky = {.exponent = 2, .horizon = {138, 74, 74}, .pole = {12, 16, 44}};
  frame.lights = Lights();
  frame.groups = models.groups;
  return {"swing_ride.pxq", Job(frame), {{kGeometryName, models.Geometry()}}};
}
