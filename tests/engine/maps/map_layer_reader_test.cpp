#include "engine/maps/map_layer_reader.h"

#include <cmath>
#include <cstring>
#include <limits>

#include "engine/maps/map_channels.h"
#include "engine/maps/map_list_entries.h"
#include "engine/maps/map_records.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_material.h"
#include "examples/scene_writer/shared_parts.h"
#include "tests/engine/runtime/engine_files.h"

namespace engine {
namespace {

// Bits of the map's flags.
constexpr uint16_t kOff = 1, kInvertsAlpha = 2, kHasTarget = 4, kClampsX = 16, kOverrides = 256,
                   kMirrorsY = 512, kRepeatsY = 1 << 14;

class MapLayerReader : public EngineFiles {
 protected:
  MapLayerReader() {
    BuildByteFractionTable();
    FrameSettings& settings = frame.settings;
    settings.textures = settings.reflections = settings.transparencies = true;
    SetRect(settings.raster.imageRect, 0, 0, 640, 480);
    map.flags = kHasTarget;
    map.target = kTargetSurface;
    map.crop = {10, 20, 50, 100};
    control.file = AnioNewFileSpec();
    sceneServices.readMapLayer = TrtnReadMapLayer;
    sceneServices.readToneCurve = ReadToneCurve;
    sceneServices.layer = mapLayerEntries;
  }
  ~MapLayerReader() override {
    control = {};
    sceneServices = {};
    groups = {};
    frame = {};
    run = {};
  }

  uint32_t Reference(const std::string& name) {
    const uint32_t number = files.Reference(name);
    const std::string table = files.ReferenceTable();
    EngineFree(control.file->referenceTable);
    control.file->referenceTable = static_cast<uint8_t*>(EngineAlloc(table.size()));
    std::memcpy(control.file->referenceTable, table.data(), table.size());
    return number;
  }

  // The layer that the map makes in a group of its own; null when there is none.
  const MapLayerRec* Read(const std::string& name, bool isTexture = true) {
    map.fileReference = Reference(name);
    group = GroupRec();
    group.glowGroup = 5;
    TrtnReadMapLayer(&group, map, options, isTexture ? &attributes : nullptr, nullptr);
    EXPECT_EQ(group.maps, group.lastMap);
    return static_cast<const MapLayerRec*>(group.maps);
  }
  const MapLayerRec* ReadTarget(uint32_t target) {
    map.target = uint16_t(target);
    return Read("wood.img");
  }
  const MapLayerRec* ReadMatte(uint32_t kind, uint32_t source) {
    map.flags &= ~kHasTarget;
    return ReadTarget(kind << 8 | source);
  }
  int32_t VideoSource(const std::string& name) {
    const MapLayerRec* layer = Read(name);
    return layer ? layer->videoSource : -1;
  }

  scene_writer::SharedParts files;
  MapRec map;
  MapOptionRec options;
  AttributeRec attributes = AttributeRec::OfTexture();
  GroupRec group;
};

TEST_F(MapLayerReader, MakesALayerOfTheRecord) {
  map.flags |= kInvertsAlpha | kClampsX | kRepeatsY | kMirrorsY;
  map.offset = {30, 20, 0.5};
  map.scale = {40, 0, std::numeric_limits<double>::infinity()};
  map.amount = 0.25;
  map.filterSize = 2;
  map.frameNumber = 7;
  options.opacity = 0.75f;
  options.fadeExtents[2] = 1;
  options.matteReference = int32_t(Reference("first.img") + 1);
  Reference("matte.img");
  const MapLayerRec& layer = *Read("wood.img");
  EXPECT_EQ(layer.kind, MapListEntry::kTextureMap);
  EXPECT_EQ(layer.flags, kLayerEnabled | kLayerFades);
  EXPECT_EQ(layer.channels, kChannelSurface);
  EXPECT_FLOAT_EQ(layer.offset.x, 0.125);
  EXPECT_FLOAT_EQ(layer.offset.y, 0.25);
  EXPECT_FLOAT_EQ(layer.scale.x, 0.5);
  EXPECT_FLOAT_EQ(layer.scale.y, 1.0 / 40);
  EXPECT_FLOAT_EQ(layer.scale.z, 1);
  EXPECT_EQ(layer.bumpStrength, 0.25f);
  EXPECT_EQ(layer.amount, 0.75f);
  EXPECT_EQ(layer.footprint[1], 2);

  const MapImageRec& image = layer.image;
  EXPECT_EQ(AnioGetFileName(image.imageFile).View(), "wood.img");
  EXPECT_EQ(AnioGetFileName(image.matteFile).View(), "matte.img");
  EXPECT_EQ(image.wrapX, MapWrap::clamp);
  EXPECT_EQ(image.wrapY, MapWrap::mirror);
  EXPECT_TRUE(image.invertAny && image.invertAlpha && !image.invertColor);
  EXPECT_TRUE(image.matted);
  EXPECT_EQ(image.width, 80);
  EXPECT_EQ(image.frameNumber, 7);
  EXPECT_EQ(image.faceCount, 1u);
  EXPECT_FLOAT_EQ(image.cellFraction, 0.2f);
  EXPECT_FLOAT_EQ(image.exactFilterArea, 37.5f);
}

TEST_F(MapLayerReader, LeavesOutMapsWithoutUse) {
  EXPECT_FALSE(Read("~~wood.img"));
  EXPECT_FALSE(Read("%%wood.img"));
  EXPECT_TRUE(Read("~~wood.img", false));
  frame.settings.textures = false;
  EXPECT_FALSE(Read("wood.img"));
  EXPECT_TRUE(Read("wood.img", false));
  frame.settings.textures = true;
  map.flags |= kOff;
  EXPECT_FALSE(Read("wood.img"));
  map.flags = kHasTarget;
  map.crop.right = map.crop.left;
  EXPECT_FALSE(Read("wood.img"));
  EXPECT_EQ(Error(), "");
}

TEST_F(MapLayerReader, FollowsTheSwitchesOfTheFrame) {
  FrameSettings& settings = frame.settings;
  const struct {
    bool& isOn;
    std::vector<uint32_t> targets;
  } cases[] = {
      {settings.bumpMapsAllowed, {1, 27}},
      {settings.clipMapsAllowed, {3}},
      {settings.transparencies, {3, 4, 15, 22, kTargetDrivesOpacity}},
      {settings.diffuseFactorsAllowed, {11, 12, 18, 19}},
      {settings.specularAllowed, {13, 20}},
      {settings.reflections, {14, 21, 28}},
      {settings.addedColorAllowed, {6, 16, 23}},
      {settings.translucencyAllowed, {17, 24}},
      {run.settings.rayTracedReflection, {25}},
  };
  for (const auto& [isOn, targets] : cases) {
    for (const uint32_t target : targets) {
      EXPECT_TRUE(ReadTarget(target)) << target;
      isOn = false;
      EXPECT_FALSE(ReadTarget(target)) << target;
      EXPECT_TRUE(ReadTarget(10)) << target;
      isOn = true;
    }
  }
  settings.transparencies = false;
  EXPECT_EQ(ReadTarget(10 | kTargetDrivesOpacity)->target, 10u);
  map.amount = 0;
  EXPECT_FALSE(ReadTarget(1));
}

TEST_F(MapLayerReader, ReadsTheOlderFormOfTheTarget) {
  const MapLayerRec* layer = ReadMatte(10, 6);
  EXPECT_EQ(layer->target, kTargetMatte);
  EXPECT_EQ(layer->channels, kChannelColorMix | kChannelAddedColor | kChannelTransparency);
  EXPECT_FALSE(layer->image.matted);
  frame.settings.transparencies = false;
  EXPECT_EQ(ReadMatte(10, 6)->matteSource, 1);
  EXPECT_FALSE(ReadMatte(9, 6));
  EXPECT_FALSE(ReadMatte(2, 8));
  EXPECT_TRUE(ReadMatte(4, 1)->flags & kLayerBumps);
  EXPECT_EQ(Error(), "");
  const struct {
    uint32_t kind, source;
    std::string error;
  } cases[] = {{0, 1, "TRTN 6"}, {14, 1, "TRTN 6"}, {1, 0, "TRTN 7"}, {1, 11, "TRTN 7"}};
  for (const auto& c : cases) {
    ResetErrorState();
    EXPECT_FALSE(ReadMatte(c.kind, c.source));
    EXPECT_EQ(Error(), c.error);
  }
  ResetErrorState();
  map.projection = 10;
  ReadMatte(1, 2);
  EXPECT_EQ(Error(), "TRTN 8");
}

TEST_F(MapLayerReader, OverridesWhatDiffersFromTheGroup) {
  map.flags |= kOverrides;
  attributes.flags = 1 << 14 | 1 << 13 | 1 << 12;
  attributes.ambientReflectance.red = 7;
  attributes.specularExponent = 3;
  GroupRec plain;
  GrprConvertMaterial(AttributeRec(), plain.material);
  map.fileReference = Reference("wood.img");
  map.flags &= ~kHasTarget;
  map.target = 0x0102;
  TrtnReadMapLayer(&plain, map, options, &attributes, nullptr);
  const auto* layer = static_cast<const MapLayerRec*>(plain.maps);
  EXPECT_TRUE(layer->flags & kLayerOverrides);
  EXPECT_EQ(layer->channels, kChannelSurface | kChannelAmbient | kChannelSpecularShape);
}

TEST_F(MapLayerReader, KeepsForAGlowOnlyWhatItShows) {
  frame.pass.glowGroup = 5;
  EXPECT_FALSE(ReadTarget(10));
  EXPECT_EQ(ReadTarget(10 | kTargetDrivesOpacity)->channels, kChannelOpacity);
  EXPECT_EQ(ReadTarget(9)->channels, kChannelLuminous);
  EXPECT_FALSE(Read("wood.img", false));
  frame.pass.glowGroup = 6;
  EXPECT_FALSE(ReadTarget(9));
  EXPECT_TRUE(ReadTarget(4));
  frame.pass.glowGroup = 0;
  EXPECT_FALSE(ReadTarget(9));
  frame.settings.singleSample = true;
  options.clipThreshold = 0;
  EXPECT_FALSE(ReadTarget(10));
  EXPECT_EQ(ReadTarget(3)->clipThreshold, 0.5f);
}

// In passes that see nothing else of the map too.
TEST_F(MapLayerReader, KeepsWhatDisplaces) {
  options.displacementScale = 1;
  EXPECT_FALSE(ReadTarget(10)->flags & kLayerDisplaces);
  for (const bool isDepthPass : {false, true}) {
    frame.settings.singleSample = isDepthPass;
    EXPECT_TRUE(ReadTarget(1)->flags & kLayerDisplaces);
  }
}

TEST_F(MapLayerReader, FindsLiveVideo) {
  auto& sources = run.effects.channelSource;
  EXPECT_EQ(VideoSource("$MainAlpha$.img"), -1);  // no effect is rendered
  frame.settings.effectOutput = true;
  EXPECT_EQ(VideoSource("$MainAlpha$.img"), 1);
  EXPECT_TRUE(static_cast<MapLayerRec*>(group.maps)->image.imageFile);
  EXPECT_EQ(VideoSource("price in $.img"), 0);
  std::ranges::copy(std::array{-1, 1, 0}, sources);
  EXPECT_EQ(VideoSource("$program$.img"), 4);
  EXPECT_EQ(VideoSource("$PREVIEW$"), 3);
  EXPECT_EQ(VideoSource("$warp1$"), -1);
  run.effects.active = true;
  EXPECT_EQ(VideoSource("$warp1$"), 3);
  EXPECT_EQ(VideoSource("$warp3$"), 4);
  EXPECT_FALSE(static_cast<MapLayerRec*>(group.maps)->image.imageFile);
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(VideoSource("$aux$"), -1);
  EXPECT_EQ(errors.moduleTag, 0u);
  EXPECT_EQ(errors.number, 15);
}

// What lies to the right of the camera lies somewhere else in the world.
TEST_F(MapLayerReader, ReflectsTheWorldWhereverTheCameraLooks) {
  Matrix4d& camera = frame.camera.world;  // looks along x instead of -z, from (100, 0, 0)
  camera[0][0] = camera[2][2] = 0;
  camera[0][2] = -1;
  camera[2][0] = 1;
  camera[3][2] = 100;
  frame.camera.inverseWorld = MatrixInvert4d(camera);
  for (const uint16_t projection : {kSpherical, kPlanarPerVertex}) {
    map.projection = projection;
    const Matrix4f& transform = Read("sky.img", false)->transform;
    const auto ahead = [&](int axis) { return -transform[2][axis]; };
    EXPECT_NEAR(ahead(0), 1, 1e-6);
    EXPECT_NEAR(ahead(1), 0, 1e-6);
    EXPECT_NEAR(ahead(2), 0, 1e-6);
    EXPECT_NEAR(transform[3][0], projection == kSpherical ? 0 : 100, 1e-4);
  }
}

TEST_F(MapLayerReader, MakesCubesOfReflections) {
  map.crop = {0, 0, 64, 64};
  const MapLayerRec& layer = *Read("$cubic$.img", false);
  EXPECT_EQ(layer.projection, kCubic);
  EXPECT_EQ(layer.image.faceCount, 6u);
  EXPECT_FLOAT_EQ(layer.scale.x, 0.5f);
  EXPECT_FLOAT_EQ(layer.offset.x, 0.5f);
  EXPECT_EQ(layer.flags, kLayerEnabled | kLayerPerVertex);
  EXPECT_EQ(layer.kind, MapListEntry::kReflectionMap);
  EXPECT_EQ(Read("$cubic$.img")->projection, kPlanar);
}

// ---- Layers of groups ----

TEST_F(MapLayerReader, TellsTheGroupWhatItsMapsNeed) {
  const auto flagsOf = [&](const MapLayerRec* layer) {
    group.mapFlags = 0;
    sceneServices.layer.addGroupFlags(layer, &group);
    return group.mapFlags;
  };
  EXPECT_EQ(flagsOf(ReadTarget(10)), kMapsTexture | kMapsTextureSpace);
  EXPECT_EQ(group.channels, kChannelSurface);
  EXPECT_EQ(flagsOf(ReadTarget(27 | kTargetObjectSpace)), kMapsTexture | kMapsBump | kMapsObjectSpace);
  EXPECT_EQ(flagsOf(Read("sky.img", false)), kMapsReflect);
  static_cast<MapLayerRec*>(group.maps)->flags |= kLayerDropped;
  EXPECT_EQ(flagsOf(static_cast<MapLayerRec*>(group.maps)), 0u);
}

TEST_F(MapLayerReader, CopiesOwnEverythingTheyFree) {
  map.flags |= kOverrides;
  options.matteReference = int32_t(Reference("wood.img") + 1);
  Reference("matte.img");
  Reference("wood.img");
  const uint64_t blocks = HeapGetStats().blockCount;
  options.effectData = EngineAlloc(10);
  options.toneCurve = EngineNew<ToneCurveRec>();
  Read("wood.img");
  MapListEntry* copy = sceneServices.layer.copy(group.maps);
  sceneServices.layer.free(group.maps);
  const auto* layer = static_cast<const MapLayerRec*>(copy);
  EXPECT_EQ(AnioGetFileName(layer->image.matteFile).View(), "matte.img");
  EXPECT_EQ(layer->image.toneCurve->exponent, 1);
  EXPECT_EQ(HeapBlockSize(layer->image.effectData), 10u);
  EXPECT_EQ(layer->overrideMaterial->attributeFlags, 0x7FFFu);
  sceneServices.layer.free(copy);
  EXPECT_EQ(HeapGetStats().blockCount, blocks);
}

// A plug-in sees the map's record and may change it.
TEST_F(MapLayerReader, RenewsALayerInItsPlace) {
  const std::string longName = "a name of more than thirty-one letters.img";
  folder.Write("program/" + longName, "");
  folder.Write("program/other.img", "");
  Reference(longName);
  const uint64_t blocks = HeapGetStats().blockCount;
  options.toneCurve = EngineNew<ToneCurveRec>();
  Read(longName);
  auto* layer = static_cast<MapLayerRec*>(group.maps);
  MapListEntry next;
  layer->next = &next;
  const ToneCurveRec* toneCurve = options.toneCurve;
  options.toneCurve = nullptr;

  const auto renew = [&] { TrtnReadMapLayer(&group, map, options, &attributes, layer); };
  const auto fileName = [&] { return std::string(AnioGetFileName(layer->image.imageFile).View()); };
  map.fileName.length = 31;
  std::memcpy(map.fileName.text, longName.data(), 31);
  const std::string program = folder / "program/";
  map.folderName.length = uint8_t(std::min<size_t>(program.size(), 31));
  std::memcpy(map.folderName.text, program.data(), map.folderName.length);
  map.target = 11;
  renew();
  EXPECT_EQ(layer->target, 11u);
  EXPECT_EQ(layer->next, &next);
  EXPECT_EQ(layer->image.toneCurve, toneCurve);
  EXPECT_EQ(fileName(), longName);

  std::memcpy(map.fileName.text, "other.img", map.fileName.length = 9);
  renew();
  EXPECT_EQ(fileName(), "other.img");

  map.target = 0;
  renew();
  EXPECT_EQ(layer->flags & (kLayerEnabled | kLayerDropped), kLayerDropped);
  sceneServices.layer.free(layer);
  EXPECT_EQ(HeapGetStats().blockCount, blocks);
}

}  // namespace
}  // namespace engine
