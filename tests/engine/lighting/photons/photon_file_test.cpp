#include "engine/lighting/photons/photon_file.h"

#include <cmath>
#include <functional>
#include <limits>
#include <vector>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/photons/photon_file_head.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/stored_bytes.h"

using namespace engine;
using test_support::StoredBytes;

// A frame with one light that keeps its photons in "light.phm".
class PhotonFile : public EngineFiles {
 protected:
  PhotonFile() {
    photonMap = {};
    photonMap.lights.Append({});  // so that the light is not the first one
    LightPhotonSettings settings;
    settings.light = &light;
    settings.file = Spec("light.phm");
    settings.flags = kPhotonsInFile | kPhotonsInView | kPhotonsAreDirect;
    settings.count = 1000;
    settings.mostBounces = 5;
    settings.survival = 0.75f;
    photonMap.lights.Append(settings);
    placement[3][1] = 4;
    SetCamera({});
  }
  ~PhotonFile() override {
    photonMap = {};
    frame = {};
    SetHost(nullptr);
  }

  LightPhotonSettings& Settings() { return photonMap.lights[kLight]; }

  void SetCamera(const Matrix4d& world) {
    frame.camera.world = world;
    frame.camera.inverseWorld = MatrixInvert4d(world);
    light.transform = MatrixProduct(placement, world);
  }

  void Store(const std::vector<Photon>& photons) {
    const int64_t first = photonMap.photons.count;
    for (const Photon& photon : photons) photonMap.photons.Append(photon);
    PhmpStoreLightPhotons(kLight, first);
    EXPECT_EQ(Error(), "");
    photonMap.photons.count = first;
  }

  bool Read() {
    const bool isRead = PhmpReadFile(kLight);
    EXPECT_FALSE(Settings().file->open);
    EXPECT_FALSE(errors.QuietFlag);
    return isRead;
  }

  static StoredBytes Head(uint32_t kind, uint32_t flags) {
    StoredBytes head;
    head.Raw("LGHT").Put(148, kind);
    for (const double row : {0, 1, 2, 3}) {
      for (const double column : {0, 1, 2, 3})
        head.Put(row == column ? 1.0 : row == 3 && column == 1 ? 4.0 : 0.0);
    }
    return head.Put(1000, flags, 5, 0.75f);
  }

  static constexpr int32_t kLight = 1;
  static constexpr uint32_t kStoredDirect = 0x40;
  Matrix4d placement;  // in the world
  LightRec light;
};

static Matrix4d TurnedCamera() {
  Matrix4d world;
  const double sine = std::sin(0.7), cosine = std::cos(0.7);
  world[0][0] = world[2][2] = cosine;
  world[0][2] = -(world[2][0] = sine);
  Matrix4d tilted;
  tilted[1][1] = tilted[2][2] = cosine;
  tilted[1][2] = -(tilted[2][1] = sine);
  world = MatrixProduct(world, tilted);
  world[3][0] = 300, world[3][1] = -20, world[3][2] = 5;
  return world;
}

static void ExpectDirection(uint32_t packed, const Vec3& expected) {
  const Vec3 direction = UnpackDirection(packed);
  constexpr double kTwoSteps = 0.05;  // each time a direction is stored it loses up to one
  EXPECT_NEAR(direction.x, expected.x, kTwoSteps);
  EXPECT_NEAR(direction.y, expected.y, kTwoSteps);
  EXPECT_NEAR(direction.z, expected.z, kTwoSteps);
}

// ---- The format ----

// One photon that has come down to (1, 0, 3) straight from the light, in the world.
static StoredBytes OnePhoton() {
  StoredBytes body;
  body.Raw("PHOT").Put(1, 1.0f, 0.0f, 3.0f);
  body.Put(0x80C0'E0FFu, 0x8040'0007u);  // down and up: 128 / 256 of a half turn from z, 3/4 and 1/4 round
  return body.Put(uint32_t{0xFF'80'00'80});  // orange of strength 1
}

TEST_F(PhotonFile, IsReadAsOthersWriteIt) {
  folder.Write("light.phm", Head(0, kStoredDirect).Put(0, 0).Raw(OnePhoton().bytes).bytes);
  photonMap.photons.Append({});
  for (const Matrix4d& camera : {Matrix4d(), TurnedCamera()}) {
    SetCamera(camera);
    photonMap.photons.count = 1;
    ASSERT_TRUE(Read());
    ASSERT_EQ(photonMap.photons.count, 2);
    const Photon& photon = photonMap.photons[1];
    Vec3 place = photon.place;
    TransformVec3(place, frame.camera.inverseWorld);
    EXPECT_NEAR(place.x, 1, 1e-4);
    EXPECT_NEAR(place.y, 0, 1e-4);
    EXPECT_NEAR(place.z, 3, 1e-4);
    const double* up = camera[1];
    ExpectDirection(photon.path, {-float(up[0]), -float(up[1]), -float(up[2])});
    ExpectDirection(photon.normal, {float(up[0]), float(up[1]), float(up[2])});
    EXPECT_EQ(photon.path & ~Photon::kDirection, Photon::kIsDirect | kLight);
    const Color3 power = UnpackPower(photon.power);
    EXPECT_NEAR(power.red, 1, 0.01);
    EXPECT_NEAR(power.green, 0.5, 0.01);
    EXPECT_EQ(power.blue, 0);
  }
}

TEST_F(PhotonFile, IsWrittenAsOthersReadIt) {
  const Photon photon = {
      .place = {1, 0, 3}, .path = Photon::kIsDirect | kLight, .normal = 7, .power = 0xFF800080};
  for (const uint32_t count : {0, 3}) {
    Store(std::vector<Photon>(count, photon));
    StoredBytes expected = Head(0, kStoredDirect | PhotonFileHead::kTellsCone).Put(0, 0);
    expected.Raw("PHOT").Put(count);
    for (uint32_t i = 0; i < count; ++i) expected.Put(1.0f, 0.0f, 3.0f, 0x2001, 7, 0xFF800080);
    EXPECT_EQ(folder.Read("light.phm"), expected.bytes);
    EXPECT_EQ(expected.bytes.size(), 172 + 24 * count);
    EXPECT_TRUE(Read());
    EXPECT_EQ(std::exchange(photonMap.photons.count, 0), count);
  }
}

// The camera moves between two frames, the scene does not.
TEST_F(PhotonFile, KeepsPhotonsOnTheirSurfaces) {
  SetCamera(TurnedCamera());
  std::vector<Photon> photons;
  for (int i = 0; i < 25000; ++i) {
    Photon photon = {.place = {float(i % 100), 0, float(i / 100)}};
    TransformVec3(photon.place, frame.camera.world);
    const double* up = frame.camera.world[1];
    photon.normal = PackDirection({float(up[0]), float(up[1]), float(up[2])});
    photons.push_back(photon);
  }
  Store(photons);
  SetCamera({});
  ASSERT_TRUE(Read());
  ASSERT_EQ(photonMap.photons.count, 25000);
  for (int i = 0; i < 25000; i += 777) {
    const Photon& photon = photonMap.photons[i];
    EXPECT_NEAR(photon.place.x, i % 100, 1e-3);
    EXPECT_NEAR(photon.place.y, 0, 1e-3);
    EXPECT_NEAR(photon.place.z, i / 100, 1e-3);
    ExpectDirection(photon.normal, {0, 1, 0});
  }
}

// ---- Which light it serves ----

TEST_F(PhotonFile, ServesTheLightThatItWasMadeFor) {
  AreaLightShape shape{.width = 10, .height = 10};
  AreaLightSampler rectangle, ball;
  rectangle.shape = &shape;
  const auto makeSpot = [&] {
    light.flags = kLightSpot;
    light.innerCosine = 0.9f, light.outerCosine = 0.8f;
  };
  const auto makeProjector = [&] { makeSpot(), light.flags = kLightProjectedMap; };
  const auto makeArea = [&] { light.flags3 = kLightArea, light.sampler = &rectangle; };
  const auto makeBall = [&] { light.radius = 2, light.sampler = &ball; };
  const auto plain = [] {};
  const auto move = [&](double way) { return [&, way] { placement[3][0] += way, SetCamera({}); }; };
  const auto set = [](auto& field, auto value) { return [&field, value] { field = value; }; };
  LightPhotonSettings& settings = Settings();

  const struct {
    const char* change;
    std::function<void()> before, after;
    bool serves;
  } cases[] = {
      {"nothing", plain, plain, true},
      {"the camera", plain, [&] { SetCamera(TurnedCamera()); }, true},
      {"a hair's breadth", plain, move(0.00005), true},
      {"place", plain, move(0.0002), false},
      {"colour", plain, set(light.color, Color3{1, 0, 0}), true},
      {"where photons show", plain, set(settings.flags, kPhotonsInFile | kPhotonsAreDirect), true},
      {"direct photons", plain, set(settings.flags, kPhotonsInFile), false},
      {"number of photons", plain, set(settings.count, 1001), false},
      {"bounces", plain, set(settings.mostBounces, 4), false},
      {"survival", plain, set(settings.survival, 0.5f), false},
      {"to a parallel light", plain, set(light.flags, uint32_t{kLightParallel}), false},
      {"to a spot light", plain, makeSpot, false},
      {"from a spot light", makeSpot, set(light.flags, 0u), false},
      {"no cone", makeSpot, plain, true},
      {"inner cone", makeSpot, set(light.innerCosine, 0.95f), false},
      {"outer cone", makeSpot, set(light.outerCosine, 0.7f), false},
      {"projector's cone", makeProjector, set(light.outerCosine, 0.7f), false},
      {"no rectangle", makeArea, plain, true},
      {"to a rectangle", plain, makeArea, false},
      {"width a little", makeArea, set(shape.width, 10.05f), true},
      {"width", makeArea, set(shape.width, 10.2f), false},
      {"exponent", makeArea, set(shape.exponentY, 0.01f), false},
      {"no radius", makeBall, plain, true},
      {"radius", makeBall, set(light.radius, 2.01f), false},
  };
  const LightRec plainLight = light;
  const LightPhotonSettings plainSettings = settings;
  const AreaLightShape plainShape = shape;
  const Matrix4d plainPlacement = placement;
  for (const auto& [change, before, after, serves] : cases) {
    light = plainLight, settings = plainSettings, shape = plainShape, placement = plainPlacement;
    SetCamera({});
    before();
    Store({{}});
    after();
    EXPECT_EQ(Read(), serves) << change;
    EXPECT_EQ(std::exchange(photonMap.photons.count, 0), serves) << change;
    EXPECT_EQ(Error(), "") << change;
  }
}

// They tell the cones of projectors only.
TEST_F(PhotonFile, OfOldStillServesSpotLights) {
  constexpr uint32_t kPoint = 0, kProjector = 2;
  const auto write = [&](StoredBytes head) {
    folder.Write("light.phm", head.Put(0, 0).Raw(OnePhoton().bytes).bytes);
  };
  light.innerCosine = 0.9f, light.outerCosine = 0.8f;
  light.flags = kLightSpot;
  write(Head(kPoint, kStoredDirect));
  EXPECT_TRUE(Read());
  light.flags = kLightProjectedMap;
  write(Head(kProjector, kStoredDirect).Raw("SCOS").Put(8, 0.9f, 0.8f));
  EXPECT_TRUE(Read());
  write(Head(kProjector, kStoredDirect).Raw("SCOS").Put(8, 0.9f, 0.7f));
  EXPECT_FALSE(Read());
  write(Head(kProjector, kStoredDirect).Raw("SCOS").Put(8, 0.9f, 0.8f).Raw("MORE").Put(0));
  EXPECT_FALSE(Read());
}

// ---- Trouble ----

TEST_F(PhotonFile, IsNotUsedWhenItIsDamaged) {
  light.flags = kLightSpot;
  light.outerCosine = 0.5f;
  Store({{.place = {1, 2, 3}}, {.place = {4, 5, 6}}});
  const std::string whole = folder.Read("light.phm");
  for (size_t size = 0; size < whole.size(); ++size) {
    folder.Write("light.phm", whole.substr(0, size));
    ASSERT_FALSE(Read()) << size;
    ASSERT_EQ(photonMap.photons.count, 0) << size;
    ASSERT_EQ(Error(), "") << size;
  }
  for (size_t i = 0; i < whole.size(); ++i) {
    for (const int change : {1, 0x7F, 0x80, 0xFF}) {
      std::string damaged = whole;
      damaged[i] = char(damaged[i] ^ change);
      folder.Write("light.phm", damaged);
      const bool isRead = Read();
      ASSERT_EQ(std::exchange(photonMap.photons.count, 0), isRead ? 2 : 0) << i;
      ASSERT_EQ(Error(), "") << i;
    }
  }
  for (const float nowhere :
       {std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN()}) {
    std::string damaged = whole;
    StoreBigEndian(&damaged[whole.size() - 24], nowhere);
    folder.Write("light.phm", damaged);
    EXPECT_FALSE(Read());
  }
}

TEST_F(PhotonFile, StopsTheRunWhenItMustFit) {
  Settings().flags |= kPhotonsNeedFile;
  EXPECT_FALSE(Read());
  EXPECT_EQ(Error(), "");  // there is none yet
  Store({{}});
  EXPECT_TRUE(Read());
  Settings().count = 7;
  EXPECT_FALSE(Read());
  EXPECT_EQ(Error(), "PHMP -37");
  EXPECT_EQ(errors.message.View(), "Incompatible Photon Map File: " + (folder / "light.phm"));
}

TEST_F(PhotonFile, IsLeftAloneWhenTheHostStopsTheRun) {
  Settings().flags |= kPhotonsNeedFile;
  Store({{}});
  const std::string stored = folder.Read("light.phm");
  InterfaceRec record;
  record.callbackDue = record.abort = 1;
  SetHost(&record);
  EXPECT_FALSE(Read());
  EXPECT_TRUE(errors.AbortFlag);
  EXPECT_EQ(errors.number, 0);
  errors.AbortFlag = false;
  photonMap.photons.Append({});
  PhmpStoreLightPhotons(kLight, 0);
  EXPECT_EQ(folder.Read("light.phm"), stored);
}

TEST_F(PhotonFile, TellsWhenItIsTooLargeForTheMemory) {
  constexpr int64_t kMany = 100'000;
  folder.Write("light.phm", Head(0, kStoredDirect).Put(0, 0).Raw("PHOT").Put(uint32_t(kMany)).bytes +
                                std::string(kMany * sizeof(Photon), 0));
  const LightPhotonSettings settings = Settings();
  FreeAllHeaps();
  InitHeaps(1 << 20);
  photonMap = {};
  photonMap.lights.Append({});
  photonMap.lights.Append(settings);
  Settings().file = Spec("light.phm");
  EXPECT_FALSE(Read());
  EXPECT_EQ(Error(), "PHMP 1");
}
