#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "examples/scene_writer/mesh.h"
#include "examples/scene_writer/placement.h"

// What bends, twists or poses the geometry of a group.
namespace scene_writer {

// ---- Bones ----

// Lies along the z axis of its placement.
struct Bone {
  struct Envelope {
    double inner, outer;   // distances between which the bone lets go
    uint32_t falloff = 0;  // 0: smooth, 1: linear, 2 to 5: ever steeper
  };

  Placement atRest, now;
  double length = 0;
  double strength = 1;
  std::optional<Envelope> envelope = std::nullopt;  // not given: holds everything
  std::string vertexBytes = {};                     // one for each vertex, 255 for all; none: all
  std::optional<double> bulge = std::nullopt;       // pushes away instead of carrying; not for skins
};

enum class DistancePower : uint32_t { first = 1, second, fourth, eighth, sixteenth, thirtySecond };

// ---- Deformers ----

// Each acts with the amount and along the axis of its deformer.
struct Scale {};
struct Tilt {};
struct Twist {};
struct Taper {
  bool easesIn = false, easesOut = false;
};
struct Bend {
  bool fromCenter = false;
};
struct Bulge {
  bool hasSmoothEnds = false;
};
struct Wave {
  double halfWaves = 2, phase = 0;  // degrees
  bool isOneSided = false;
};
struct RingWave {
  int16_t oscillations = 1;
};
// Fits what is in a box into the region.
struct BoxWarp {
  Vector minimum, maximum;
  Placement placement = {};
  double margin = 0;  // around the box, as a share of its size; the warp fades there
};
struct Path {
  struct End {
    Vector place, up;  // up: a point above the place
    Vector handleBefore = {}, handleAfter = {};
  };
  std::vector<End> ends;  // 2 to 5
  bool isSquareToPath = true;
};
struct Bones {
  std::vector<Bone> bones;
  DistancePower power = DistancePower::second;
};
struct Ripple {
  uint32_t oscillations = 1;
  double height = 1, length = 1, gap = 0;         // of a packet of waves
  double innerRadius = 1000, outerRadius = 1001;  // the waves fade between them
};
struct Rough {
  double frequency = 1;
  uint32_t octaves = 1;
  double exponent = 1;
  Vector offset = {}, cellSize = {1, 1, 1};
};
using DeformerShape =
    std::variant<Scale, Tilt, Twist, Taper, Bend, Bulge, Wave, RingWave, BoxWarp, Path, Bones, Ripple, Rough>;

// Sides of the region beyond which a deformer leaves points alone.
enum RegionSide : uint32_t {
  kLeastX = 1 << 0,
  kMostX = 1 << 1,
  kLeastY = 1 << 2,
  kMostY = 1 << 3,
  kLeastZ = 1 << 4,
  kMostZ = 1 << 5,
  kAllSides = 63,
};

struct Deformer {
  enum Axis : uint8_t { alongX, alongY, alongZ };

  DeformerShape shape;
  double amount = 100;  // degrees, percent or units
  Axis axis = alongY;
  bool movesX = true, movesY = true, movesZ = true;
  uint32_t sides = 0;
};

struct DeformedRegion {
  Vector minimum, maximum;
  std::vector<Deformer> deformers;
  Placement placement = {};
};

// ---- Skins ----

struct WeighedBone {
  struct Weight {
    uint32_t vertex;  // from 0, in ascending order
    double weight;
  };
  Placement move;
  std::vector<Weight> weights;
  std::string vertexBytes = {};
};
struct WeighedSkin {
  std::vector<WeighedBone> bones;
};
// Finds its bones by their distance.
struct EnvelopeSkin {
  std::vector<Bone> bones;
  DistancePower power = DistancePower::second;
  uint32_t mostInfluences = 1000;
  double threshold = 0;  // the share of all influence that a bone must have
};
using Skin = std::variant<WeighedSkin, EnvelopeSkin>;

// ---- All together ----

struct Deformation {
  std::vector<DeformedRegion> regions;
  std::vector<Skin> skins = {};  // after the regions
  Placement placement = {};      // of the space in which all of this is measured
};

std::string StoredDeformation(const Deformation& deformation);

}  // namespace scene_writer
