#include "examples/textures.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "examples/pictures.h"

const std::string& Texture::Paint() const {
  static std::map<std::string (*)(), std::string> painted;
  std::string& picture = painted[painter];
  if (picture.empty()) picture = painter();
  return picture;
}

namespace textures {

using pictures::Clouds;
using pictures::Mix;
using pictures::Paint;
using pictures::Tint;
using std::numbers::pi;

// From 0 to 1 between two places.
static double Ramp(double from, double to, double at) {
  const double t = std::clamp((at - from) / (to - from), 0.0, 1.0);
  return t * t * (3 - 2 * t);
}

// ---- Floor and stone ----

// Thin lines where twisted layers of the stone meet.
static double Vein(double x, double y, int period) {
  const double fold = Clouds(x, y, period, 6) + 0.35 * Clouds(x * 2 + 7, y * 2 + 3, period * 2, 5);
  return 1 - Ramp(0, 0.05, std::fabs(std::fmod(fold * 5, 1.0) - 0.5) * 0.5);
}

static double DistanceFromJoint(double x, double y) {
  const auto toEdge = [](double at) { return 0.5 - std::fabs(at * 2 - std::floor(at * 2) - 0.5); };
  return std::min(toEdge(x), toEdge(y));
}

std::string MarbleTiles() {
  return Paint(kTileSize, kTileSize, [](double x, double y) {
    constexpr Tint kLight{0.93, 0.9, 0.84}, kLightVein{0.62, 0.58, 0.55};
    constexpr Tint kDark{0.36, 0.12, 0.1}, kDarkVein{0.78, 0.6, 0.52}, kJoint{0.3, 0.28, 0.26};
    const bool isLight = (x < 0.5) == (y < 0.5);
    const double vein = Vein(x * 6, y * 6, 6), cloud = Clouds(x * 5 + 2, y * 5, 5, 5);
    const Tint stone =
        isLight ? Mix(kLight, kLightVein, 0.5 * vein + 0.3 * cloud) : Mix(kDark, kDarkVein, 0.55 * vein);
    return Mix(kJoint, (0.85 + 0.25 * cloud) * stone, Ramp(0.006, 0.014, DistanceFromJoint(x, y)));
  });
}

std::string TileHeights() {
  return Paint(kTileSize, kTileSize, [](double x, double y) {
    const double height = Ramp(0.004, 0.03, DistanceFromJoint(x, y)) - 0.04 * Clouds(x * 16, y * 16, 16, 3);
    return height * Tint{1, 1, 1};
  });
}

std::string Stone() {
  return Paint(kStoneSize, kStoneSize, [](double x, double y) {
    constexpr Tint kPlain{1, 0.98, 0.95}, kVein{0.6, 0.56, 0.54};
    return (0.8 + 0.2 * Clouds(x * 9, y * 9, 9, 5)) * Mix(kPlain, kVein, 0.7 * Vein(x * 4, y * 4, 4));
  });
}

std::string Carving() {
  return Paint(kCarvingWidth, kCarvingHeight, [](double x, double y) {
    constexpr int kRidges = 9;
    const double up = kRidges * (x + y), down = kRidges * (x - y);
    const auto ridge = [](double at) { return std::pow(std::fabs(std::sin(pi * at)), 0.7); };
    const double weave = 0.25 * std::sin(pi * up) * std::sin(pi * down) + 0.75;
    return weave * std::max(ridge(up), ridge(down)) * Ramp(0, 0.06, std::min(y, 1 - y)) * Tint{1, 1, 1};
  });
}

// A thin line where the stone's layers fold, stronger in one place than in another.
static double Fold(double x, double y, int period, double narrow) {
  const double bend = 1.5 * Clouds(x + 11, y + 5, period, 4), drift = 1.5 * Clouds(x + 3, y + 17, period, 4);
  const double height = Clouds(x + bend, y + drift, period, 2);
  const double strength = Ramp(0.3, 0.75, Clouds(x * 2 + 9, y * 2, 2 * period, 3));
  return strength * std::pow(1 - std::fabs(2 * height - 1), narrow);
}

std::string Slab() {
  return Paint(kSlabSize, kSlabSize, [](double x, double y) {
    constexpr Tint kPlain{0.95, 0.93, 0.9}, kCloud{0.78, 0.77, 0.77}, kVein{0.42, 0.4, 0.42};
    const double veins = std::max(Fold(x * 3, y * 3, 3, 40), 0.6 * Fold(x * 7 + 0.5, y * 7, 7, 30));
    const double cloud = Ramp(0.35, 0.8, Clouds(x * 4 + 1, y * 4 + 2, 4, 6));
    return Mix(Mix(kPlain, kCloud, cloud), kVein, 0.8 * veins);
  });
}

std::string Graduation() {
  return Paint(kGraduationWidth, kGraduationHeight, [](double x, double y) {
    const double degree = x * 360, height = std::fabs(2 * y - 1);
    const auto near = [=](double step) {
      return std::fabs(degree - step * std::round(degree / step)) < 0.22;
    };
    const double tick = near(30) ? 0 : near(10) ? 0.25 : near(2) ? 0.5 : 1;
    const bool isCut = (height > tick && height < 0.76) || std::fabs(height - 0.78) < 0.03;
    return (isCut ? 0.25 : 1) * Tint{1, 1, 1};
  });
}

// ---- Light ----

std::string RoseWindow() {
  return Paint(kWindowSize, kWindowSize, [](double x, double y) {
    constexpr Tint kGlass[] = {{1, 0.25, 0.12}, {0.15, 0.4, 1}, {1, 0.75, 0.15}, {0.2, 0.85, 0.45}};
    constexpr int kPetals = 12;
    const double radius = 2 * std::hypot(x - 0.5, y - 0.5);
    const double turn = std::atan2(y - 0.5, x - 0.5) / (2 * pi) * kPetals + kPetals;
    const double ring = radius * 4;
    const double lead = std::min(std::fabs(ring - std::round(ring)) / 4,
                                 std::fabs(turn - std::round(turn)) * radius * 2 * pi / kPetals);
    const int petal = int(turn), circle = int(ring);
    const Tint glass = circle == 0 ? Tint{1, 0.95, 0.8} : kGlass[(petal * (1 + circle % 2) + circle) % 4];
    const double opening = Ramp(0.012, 0.024, lead) * (1 - Ramp(0.97, 0.99, radius));
    return opening * glass;
  });
}

std::string Shutters() {
  const auto passing = [](double at, const auto& spans) {
    constexpr double kBlur = 0.006;
    double light = 1;
    for (const auto& [from, to] : spans) {
      light *= 1 - Ramp(from - kBlur, from + kBlur, at) * (1 - Ramp(to - kBlur, to + kBlur, at));
    }
    return light;
  };
  return Paint(kShuttersSize, kShuttersSize, [&](double x, double y) {
    return passing(x, kPosts) * passing(y, kBars) * Tint{1, 1, 1};
  });
}

// Clouds fade towards the horizon below a height.
static std::string PaintSky(int width, int height, double cloudsFrom) {
  return Paint(width, height, [=](double x, double y) {
    constexpr Tint kHorizon{0.8, 0.83, 0.87}, kZenith{0.15, 0.28, 0.5}, kFloor{0.4, 0.33, 0.3};
    constexpr Tint kCloud{1, 0.98, 0.95}, kSun{1, 0.95, 0.8};
    const double height = 2 * y - 1;  // from the floor below to the sky above
    if (height < 0) return Mix(kHorizon, kFloor, Ramp(0, 0.12, -height));
    const double cloud = Ramp(0.5, 0.75, Clouds(x * 8, y * 10, 8, 6)) * Ramp(0.02, cloudsFrom, height);
    const double sun = 1 - Ramp(0.02, 0.09, std::hypot((x - 0.4) * 2, (height - 0.45) / 2));
    const Tint air = Mix(kHorizon, kZenith, Ramp(0, 0.9, height));
    return Mix(Mix(air, kCloud, 0.75 * cloud), kSun, sun);
  });
}

std::string Sky() { return PaintSky(kSkyWidth, kSkyHeight, 0.3); }
std::string WideSky() { return PaintSky(kWideSkyWidth, kWideSkyHeight, 0.12); }

}  // namespace textures
