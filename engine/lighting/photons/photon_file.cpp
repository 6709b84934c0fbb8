#include "engine/lighting/photons/photon_file.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/lighting/photons/light_baking.h"
#include "engine/lighting/photons/photon_file_head.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/lighting/photons/photon_memory.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"

// Behind the head: 'PHOT', their count, and the photons as they are in memory, but in the world.
namespace engine {

constexpr uint32_t kPhotons = FourCC("PHOT");
constexpr int32_t kNumbersInPhoton = sizeof(Photon) / sizeof(uint32_t);

static void MovePhoton(Photon& photon, const Matrix4d& transform, const Matrix3f& rotation) {
  const auto turn = [&](uint32_t& packed) {
    packed = PackDirection(TurnVector(UnpackDirection(packed), rotation)) | (packed & ~Photon::kDirection);
  };
  TransformVec3(photon.place, transform);
  turn(photon.path);
  turn(photon.normal);
}

// False when the visit or the host has ended it.
template <class Visit>
static bool ForEachPhoton(const char* title, Photon* first, int64_t count, Visit visit) {
  constexpr int64_t kStep = 10000;
  BeginProgress(title, "Photon", uint32_t(count));
  for (int64_t i = 0; i < count; ++i) {
    if (i % kStep == 0 && !WorkStep(uint32_t(i), int32_t(i))) return false;
    if (!visit(first[i])) return false;
  }
  EndProgress();
  return !errors.AbortFlag;
}

// ---- Reading ----

// A file that fails is no failure of the run: the photons can be sent again. Only the host stops it, and want
// of memory, which would be missing then too.
template <class Work>
static bool Try(Work work) {
  const bool wasQuiet = std::exchange(errors.QuietFlag, true);
  const bool isDone = work() && !errors.AbortFlag;
  errors.QuietFlag = wasQuiet;
  errors.AbortFlag = errors.kind != kNoError || host.record->abort.load(std::memory_order_relaxed) != 0;
  return isDone;
}

static bool ReadCount(FileSpec* file, int64_t& count) {
  const uint32_t id = BfioReadLong(file);
  count = BfioReadLong(file);
  return id == kPhotons && count * int64_t{sizeof(Photon)} == BfioGetLength(file) - BfioTell(file);
}

static bool MakeRoom(int64_t count) {
  GrowArray<Photon>& photons = photonMap.photons;
  if (photons.count + count <= photons.capacity || photons.Reserve(photons.count + count)) return true;
  ReportNoMemoryForPhotons(uint64_t(count) * sizeof(Photon));
  return false;
}

static bool ReadPhotons(int32_t light, int64_t count) {
  Photon* first = photonMap.photons.end();
  BfioReadNumbers(photonMap.lights[light].file, reinterpret_cast<uint32_t*>(first), count * kNumbersInPhoton);
  const auto rotation = MatrixPart<Matrix3f>(frame.camera.world);
  const bool isWhole = ForEachPhoton("Loading photons", first, count, [&](Photon& photon) {
    MovePhoton(photon, frame.camera.world, rotation);
    photon.path = (photon.path & (Photon::kDirection | Photon::kIsDirect)) | uint32_t(light);
    const Vec3& place = photon.place;
    return std::isfinite(place.x) && std::isfinite(place.y) && std::isfinite(place.z);
  });
  if (isWhole) photonMap.photons.count += count;
  return isWhole;
}

static bool ReadBody(int32_t light, const PhotonFileHead& head) {
  const LightPhotonSettings& settings = photonMap.lights[light];
  if (settings.Has(kPhotonsBake)) return Try([&] { return PhmpLoadBakedLight(light, head); });
  int64_t count = 0;
  return Try([&] { return ReadCount(settings.file, count); }) && MakeRoom(count) &&
         Try([&] { return ReadPhotons(light, count); });
}

static bool IsOfLight(const LightPhotonSettings& settings, PhotonFileHead& head) {
  return ReadPhotonFileHead(settings.file, head) && IsSameLight(head, PhotonFileHeadOf(settings));
}

bool PhmpReadFile(int32_t light) {
  constexpr int32_t kDoesNotFit = -37;
  const LightPhotonSettings& settings = photonMap.lights[light];
  FileSpec* file = settings.file;
  if (errors.AbortFlag || !file || !Try([&] { return BfioOpenRead(file); })) return false;
  PhotonFileHead head;
  const bool isRead = Try([&] { return IsOfLight(settings, head); }) && ReadBody(light, head);
  BfioCloseRead(file);
  if (!isRead && settings.Has(kPhotonsNeedFile)) {
    ReportMessage(FourCC("PHMP"), kDoesNotFit, TempPString("Incompatible Photon Map File: "), file);
  }
  return isRead;
}

// ---- Writing ----

void PhmpCreateFile(int32_t light) {
  const LightPhotonSettings& settings = photonMap.lights[light];
  if (BfioCreateAside(settings.file)) PhmpWriteFile(settings.file, settings);
}

void PhmpStoreLightPhotons(int32_t light, int64_t first) {
  FileSpec* file = photonMap.lights[light].file;
  const int64_t count = photonMap.photons.count - first;
  const auto rotation = MatrixPart<Matrix3f>(frame.camera.inverseWorld);
  PhmpCreateFile(light);
  BfioWriteLong(file, kPhotons);
  BfioWriteLong(file, uint32_t(count));
  ForEachPhoton("Storing photons", photonMap.photons.begin() + first, count, [&](Photon photon) {
    MovePhoton(photon, frame.camera.inverseWorld, rotation);
    SwapNumbers(&photon, kNumbersInPhoton, sizeof(uint32_t));
    BfioWriteBytes(file, &photon, sizeof photon);
    return true;
  });
  BfioCloseWrite(file);
}

}  // namespace engine
