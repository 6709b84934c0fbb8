#include "examples/scene_writer/map.h"

#include <numbers>

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {
namespace {

using std::numbers::pi;

// As a control file stores every map of a surface. Offset and scale turn a place in the map's frame into
// texels.
struct StoredMap {
  uint16_t flags = 0, target = 0, projection = 0;
  Placement toFrame = {};
  PictureFile picture;
  Vector offset = {}, scale{1, 1, 1};
  double bumpHeight = 1;
  float filterSize = 1;
};

enum Flag : uint16_t {
  kNamedTarget = 1 << 2,
  kClampY = 1 << 3,
  kClampX = 1 << 4,
  kFootprints = 1 << 5,  // sharp near the viewer, averaged far away
  kNoDepthFade = 1 << 13,
  kRepeatY = 1 << 14,
  kRepeatX = 1 << 15,
};

void AddStored(ByteWriter& out, uint32_t id, const StoredMap& map, SharedParts& shared) {
  constexpr uint32_t kSize = 256;
  constexpr uint16_t kUsualSamples = 0;
  out.Add(id, kSize, map.flags, map.target, map.projection);
  AddMatrix(out, map.toFrame);
  out.Add(uint16_t(0), uint16_t(0), map.picture.height, map.picture.width);
  out.AddText(std::string(32, '\0'));
  out.Add(map.offset.x, map.offset.y, map.offset.z, map.scale.x, map.scale.y, map.scale.z, map.bumpHeight);
  out.Add(0.0, 0.0);
  out.Add(shared.Reference(map.picture.file), map.filterSize, kUsualSamples);
}

// The angles of a turn become the picture's width.
void GoAround(StoredMap& map) {
  map.scale.x = map.picture.width / (2 * pi);
  map.offset.x = map.picture.width / 2.0;
}
void GoFromPoleToPole(StoredMap& map) {
  GoAround(map);
  map.scale.y = map.picture.height / pi;
  map.offset.y = map.picture.height / 2.0;
}

// Maps without any bumps are left out, also when they displace.
double BumpHeightOf(const Map& map) {
  constexpr double kInvisible = 1e-9;
  return map.bumpHeight == 0 && map.displacement != 0 ? kInvisible : map.bumpHeight;
}

// Without it such pictures are not read. This one changes nothing.
void AddToneCurve(ByteWriter& out) {
  constexpr uint32_t kVersion = 2, kNoMinimum = 1, kNoPoints = 0;
  constexpr float kMinimum = 0, kMaximum = 1e30f, kKnee = 1, kTop = 1, kExponent = 1;
  constexpr uint8_t kOff = 0;
  out.Add(FourCC("HDRI"), kVersion, kMinimum, kNoMinimum, kMaximum, kNoPoints, kOff, kKnee, kTop, kExponent);
}

}  // namespace

void AddMap(ByteWriter& out, const Map& map, SharedParts& shared) {
  constexpr uint16_t kInObject = 1 << 5, kByAlpha = 1 << 14;
  const PictureFile& picture = map.picture;
  StoredMap stored = {.flags = kNamedTarget | kFootprints | kNoDepthFade,
                      .target = uint16_t(uint16_t(map.purpose) | uint16_t(map.blend)),
                      .projection = map.projection,
                      .picture = picture,
                      .scale = {picture.width / map.sizeX, picture.height / map.sizeY, 1},
                      .bumpHeight = BumpHeightOf(map)};
  if (map.matte) stored.target |= kByAlpha;
  if (map.repeats) stored.flags |= kRepeatX | kRepeatY;
  if (map.placement) {
    stored.target |= kInObject;
    stored.toFrame = Inverse(*map.placement);
  }
  if (map.projection == Map::cylinder) GoAround(stored);
  if (map.projection == Map::sphere) GoFromPoleToPole(stored);
  if (map.projection == Map::projector) stored.offset = {picture.width / 2.0, picture.height / 2.0, 0};

  AddStored(out, FourCC("TMMN"), stored, shared);
  if (map.amount != 1) out.Add(FourCC("TOPA"), map.amount);
  if (map.displacement != 0) out.Add(FourCC("TDIS"), map.displacement, FourCC("DSEA"), map.restLevel);
  if (map.isBright) AddToneCurve(out);
  if (map.matte) out.Add(FourCC("TALP"), shared.Reference(*map.matte));
}

void AddReflection(ByteWriter& out, const Reflection& reflection, SharedParts& shared) {
  constexpr uint16_t kReflection = 28;
  StoredMap stored = {.flags = kNamedTarget | kFootprints | kNoDepthFade | kRepeatX | kClampY,
                      .target = kReflection,
                      .projection = Map::sphere,
                      .picture = reflection.picture,
                      .filterSize = reflection.blur};
  GoFromPoleToPole(stored);
  AddStored(out, FourCC("RMMN"), stored, shared);
}

// Covers what lies behind it by its own alpha, and not as on a surface.
static void AddCoverage(ByteWriter& out, float amount) {
  constexpr uint32_t kCovers = 1;
  out.Add(FourCC("ABLD"), kCovers);
  if (amount != 1) out.Add(FourCC("ROPA"), amount);
}

void AddSkyMap(ByteWriter& out, const SkyMap& map, SharedParts& shared) {
  constexpr uint16_t kScreen = 5;
  const bool isAround = map.projection == SkyMap::around;
  StoredMap stored = {.flags = kNamedTarget | kNoDepthFade | kClampY,
                      .target = uint16_t(uint16_t(Map::reflection) | uint16_t(map.blend)),
                      .projection = isAround ? uint16_t(Map::sphere) : kScreen,
                      .picture = map.picture};
  stored.flags |= isAround ? kRepeatX : kClampX;
  if (map.placement) stored.toFrame = Inverse(*map.placement);
  GoFromPoleToPole(stored);
  AddStored(out, FourCC("RMMN"), stored, shared);
  if (map.isBright) AddToneCurve(out);
  if (map.blend == Map::replace) return AddCoverage(out, map.amount);
  if (map.amount != 1) out.Add(FourCC("ROPA"), map.amount);
}

void AddGel(ByteWriter& out, const Gel& gel, SharedParts& shared) {
  constexpr uint16_t kPlane = 1;
  const double width = gel.picture.width, height = gel.picture.height;
  const StoredMap stored = {.flags = kNamedTarget | kNoDepthFade,
                            .target = Map::reflection,
                            .projection = kPlane,
                            .picture = gel.picture,
                            .offset = {width / 2, height / 2, 0},
                            .scale = {width / gel.magnification, height / gel.magnification, 1}};
  AddStored(out, FourCC("RMMN"), stored, shared);
  AddCoverage(out, gel.amount);
}

void AddSlide(ByteWriter& out, const Slide& slide, SharedParts& shared) {
  constexpr uint32_t kFrame = 0;
  constexpr float kCenter = 0.5f, kFilterSize = 1;
  constexpr uint8_t kNeighbors = 1, kEndsAtEdge = 0, kUsualSamples = 0;
  const float scale = 1 / slide.magnification;
  out.Add(shared.Reference(slide.picture.file), kFrame);
  out.Add(uint16_t(0), uint16_t(0), slide.picture.height, slide.picture.width);
  out.Add(kCenter, kCenter, scale, scale, kFilterSize);
  out.Add(kNeighbors, kEndsAtEdge, kEndsAtEdge, kUsualSamples);
}

}  // namespace scene_writer
