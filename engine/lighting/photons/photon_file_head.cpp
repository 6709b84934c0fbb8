#include "engine/lighting/photons/photon_file_head.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/photons/photon_display.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {

// ---- The light as it is ----

constexpr uint32_t kStoredFlags =
    kPhotonsThroughWindow | kPhotonsAreDirect | kPhotonsAskSurface | kPhotonsBake | kPhotonsBakeFacets;

static PhotonFileHead::Kind KindOf(const LightRec& light) {
  if (light.flags3 & kLightArea) return PhotonFileHead::area;
  if (light.flags & kLightParallel) return PhotonFileHead::parallel;
  return light.flags & kLightProjectedMap ? PhotonFileHead::projector : PhotonFileHead::point;
}

// Files have always told of a window only for lights with a shadow buffer.
static uint32_t FlagsOf(const LightPhotonSettings& settings) {
  const uint32_t flags = settings.flags & kStoredFlags;
  const bool tellsWindow = settings.light->flags & kLightShadowBuffer;
  return PhotonFileHead::kTellsCone | (tellsWindow ? flags : flags & ~kPhotonsThroughWindow);
}

static PhotonFileHead::Baking BakingOf(const LightPhotonSettings& settings) {
  PhotonFileHead::Baking baking;
  if (!settings.Has(kPhotonsBake)) return baking;
  baking.directRadius = settings.radius[LightPhotonSettings::ofDirectPhotons];
  baking.otherRadius = settings.radius[LightPhotonSettings::ofOtherPhotons];
  if (!settings.Has(kPhotonsBakeFacets)) return baking;
  baking.leastDistance = photonDisplay.leastDistance;
  baking.edgeParts = photonDisplay.edgeParts;
  return baking;
}

PhotonFileHead PhotonFileHeadOf(const LightPhotonSettings& settings) {
  const LightRec& light = *settings.light;
  PhotonFileHead head;
  head.kind = KindOf(light);
  head.transform = MatrixProduct(light.transform, frame.camera.inverseWorld);
  head.count = settings.count;
  head.flags = FlagsOf(settings);
  head.mostBounces = settings.mostBounces;
  head.survival = settings.Has(kPhotonsAskSurface) ? 0 : settings.survival;
  if (light.flags & (kLightSpot | kLightProjectedMap)) head.cone = {light.innerCosine, light.outerCosine};
  if (const AreaLightSampler* sampler = light.sampler) {
    if (const AreaLightShape* shape = sampler->shape) {
      head.shape = {shape->width, shape->height, shape->exponentX, shape->exponentY};
    } else {
      head.radius = light.radius;
    }
  }
  head.baking = BakingOf(settings);
  return head;
}

// ---- Comparing ----

static bool IsSamePlace(const Matrix4d& a, const Matrix4d& b) {
  constexpr double kTolerance = 0.0001;
  const auto isClose = [](double one, double other) { return std::fabs(one - other) <= kTolerance; };
  return std::ranges::equal(
      a.m, b.m, [&](const auto& row, const auto& other) { return std::ranges::equal(row, other, isClose); });
}

static bool IsSameShape(const PhotonFileHead::Area& a, const PhotonFileHead::Area& b) {
  constexpr float kTolerance = 0.1f;
  return std::fabs(a.width - b.width) <= kTolerance && std::fabs(a.height - b.height) <= kTolerance &&
         a.exponentX == b.exponentX && a.exponentY == b.exponentY;
}

bool IsSameLight(const PhotonFileHead& stored, const PhotonFileHead& wanted) {
  const bool tellsCone =
      stored.flags & PhotonFileHead::kTellsCone || stored.kind == PhotonFileHead::projector;
  return stored.kind == wanted.kind && IsSamePlace(stored.transform, wanted.transform) &&
         stored.count == wanted.count && ((stored.flags ^ wanted.flags) & kStoredFlags) == 0 &&
         stored.mostBounces == wanted.mostBounces && stored.survival == wanted.survival &&
         (!tellsCone || stored.cone == wanted.cone) &&
         (stored.kind != PhotonFileHead::area || IsSameShape(stored.shape, wanted.shape)) &&
         stored.radius == wanted.radius && stored.baking == wanted.baking;
}

// ---- In the file ----
//
// 'LGHT', the length of the fixed part, the fixed part; then parts with an id and a length each, in any
// order, up to one with the id 0.

constexpr uint32_t kLight = FourCC("LGHT"), kCone = FourCC("SCOS"), kShape = FourCC("AREA"),
                   kRadius = FourCC("RADI"), kBaking = FourCC("BAKE"), kEnd = 0;
constexpr uint32_t kFixedLength = 148;

// Reading and writing go through the same lists of fields.
template <class Head, class Visit>
static void VisitFixedPart(Head& head, Visit visit) {
  visit(head.kind);
  for (auto& row : head.transform.m) visit(row[0], row[1], row[2], row[3]);
  visit(head.count, head.flags, head.mostBounces, head.survival);
}

// False for a part that no file has.
template <class Head, class Visit>
static bool VisitPart(Head& head, uint32_t id, Visit visit) {
  auto& cone = head.cone;
  auto& shape = head.shape;
  auto& baking = head.baking;
  switch (id) {
    case kCone:
      visit(cone.innerCosine, cone.outerCosine);
      return true;
    case kShape:
      visit(shape.width, shape.height, shape.exponentX, shape.exponentY);
      return true;
    case kRadius:
      visit(head.radius);
      return true;
    case kBaking:
      visit(baking.leastDistance, baking.edgeParts, baking.directRadius, baking.otherRadius);
      return true;
  }
  return false;
}

bool ReadPhotonFileHead(FileSpec* file, PhotonFileHead& head) {
  const auto read = [&]<class... Field>(Field&... fields) { ((fields = BfioReadNumber<Field>(file)), ...); };
  if (BfioReadLong(file) != kLight) return false;
  BfioSkip(file, sizeof kFixedLength);
  VisitFixedPart(head, read);
  for (;;) {
    const uint32_t id = BfioReadLong(file);
    BfioSkip(file, sizeof(uint32_t));
    if (id == kEnd) return !errors.AbortFlag;
    if (!VisitPart(head, id, read)) return false;
  }
}

void PhmpWriteFile(FileSpec* file, const LightPhotonSettings& settings) {
  const PhotonFileHead head = PhotonFileHeadOf(settings);
  const auto write = [&](const auto&... fields) { (BfioWriteReversed(file, &fields, sizeof fields), ...); };
  const auto writePart = [&](uint32_t id) {
    VisitPart(head, id,
              [&](const auto&... fields) { write(id, uint32_t((sizeof fields + ...)), fields...); });
  };
  write(kLight, kFixedLength);
  VisitFixedPart(head, write);
  if (head.kind == PhotonFileHead::projector || head.cone != PhotonFileHead::Cone()) writePart(kCone);
  if (head.kind == PhotonFileHead::area) writePart(kShape);
  if (head.radius > 0) writePart(kRadius);
  if (head.baking != PhotonFileHead::Baking()) writePart(kBaking);
  write(kEnd, uint32_t{0});
}

}  // namespace engine
