#include "engine/scene/group_chunks.h"

#include "common/byte_order.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/scene/group_flags.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/scene_services.h"
#include "examples/scene_writer/shared_parts.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::StoredBytes;

constexpr uint32_t kEnd = 0, kNext = 0x12345678;

// What the floors above were asked for.
struct Requests {
  struct Map {
    MapRec map;
    MapOptionRec options;
    bool isTexture = false;
    uint16_t attributeFlags = 0;
  };
  std::vector<Map> maps;
  ShaderHeaderRec shader;
  uint8_t* parameterBlocks = nullptr;
  Vec3 boxFade;
  uint32_t blend = 0;
};
Requests requests;

class GroupChunks : public EngineFiles {
 protected:
  GroupChunks() {
    BuildByteFractionTable();
    frame.number = 12;
    requests = {};
    sceneServices.readMapLayer = [](GroupRec*, const MapRec& map, const MapOptionRec& options,
                                    const AttributeRec* attributes, MapListEntry*) {
      requests.maps.push_back(
          {map, options, attributes != nullptr, attributes ? attributes->flags : uint16_t(0)});
    };
    sceneServices.createShader = [](GroupRec*, const ShaderHeaderRec& header, uint8_t* parameterBlocks,
                                    const Vec3& boxFade, uint32_t blend) {
      requests.shader = header;
      requests.parameterBlocks = parameterBlocks;
      requests.boxFade = boxFade;
      requests.blend = blend;
    };
  }
  ~GroupChunks() override {
    CloseControlFile();
    sceneServices = {};
    groups = {};
    frame = {};
  }

  void CloseControlFile() {
    if (control.file) BfioCloseRead(control.file);
    AnioFreeFileSpec(control.file);
    control = {};
  }

  // The group that the chunks describe; a sound list is read to its end and no further.
  GroupRec* Read(const StoredBytes& chunks) {
    CloseControlFile();
    folder.Write("scene.pxq", StoredBytes().Raw(chunks.bytes).Put(kEnd, kNext).bytes);
    control.file = Spec("scene.pxq");
    const std::string references = files.ReferenceTable();
    control.file->referenceTable = static_cast<uint8_t*>(EngineAlloc(references.size()));
    std::memcpy(control.file->referenceTable, references.data(), references.size());
    EXPECT_TRUE(BfioOpenRead(control.file));
    GroupRec* group = GrprNewGroup(1, nullptr, false);
    EXPECT_TRUE(errors.AbortFlag || BfioReadLong(control.file) == kNext);
    return group;
  }

  std::string ErrorOf(const StoredBytes& chunks) {
    ResetErrorState();
    Read(chunks);
    return Error();
  }

  scene_writer::SharedParts files;
};

StoredBytes Record(uint32_t id, const StoredBytes& record) {
  return StoredBytes().Put(id, uint32_t(record.bytes.size())).Raw(record.bytes);
}
StoredBytes Info(uint32_t flags) {
  StoredBytes record;
  for (int i = 0; i < 16; ++i) record.Put(i % 5 == 0 ? 1.0 : i == 14 ? 10.0 : 0.0);  // moved along z
  for (float side : {-1.f, -2.f, -3.f, 1.f, 2.f, 3.f}) record.Put(side);
  return Record(FourCC("GIMN"), record.Put(flags));
}
StoredBytes CompactBlur(uint32_t flags, float streakFactor) {
  return Record(FourCC("GBMN"), StoredBytes().Put(flags, streakFactor).Raw("cut"));
}

TEST_F(GroupChunks, PlaceTheGroupBeforeTheCamera) {
  frame.camera.world[3][0] = 5;
  frame.camera.motionWorld[3][0] = 7;
  frame.settings.geometricBlur = true;

  const GroupRec* still = Read(Info(0));
  EXPECT_EQ(still->transform[3][0], 5);
  EXPECT_EQ(still->transform[3][2], 10);
  EXPECT_EQ(still->inverseTransform[3][2], -10);
  EXPECT_EQ(still->previousTransform, still->transform);
  EXPECT_EQ(still->motionTransform, still->transform);
  EXPECT_EQ(still->box[5], 3);
  EXPECT_EQ(still->settings->info.transform4[3][2], 10);

  const GroupRec* moving = Read(Info(0).Raw(CompactBlur(1u << 31 | 1u << 30, 3).bytes));
  EXPECT_EQ(moving->flags & (kGroupGeometricBlur | kGroupVectorBlur | kGroupStreaks),
            kGroupGeometricBlur | kGroupStreaks);
  EXPECT_EQ(moving->streakFactor, 3);
  EXPECT_EQ(moving->previousTransform[3][0], 7);
  EXPECT_EQ(moving->previousTransform[3][2], 0);
  EXPECT_EQ(moving->motionTransform[3][2], 20);  // goes on as it came
}

TEST_F(GroupChunks, ChooseHowCoarselyAGroupIsShaded) {
  const struct {
    int samples, minimum;
    bool antialiasing;
    uint32_t coarseness, expected;
  } cases[] = {{16, 4, true, 0, 16}, {16, 4, true, 1, 8}, {16, 4, true, 3, 4}, {16, 1, false, 3, 16}};
  for (const auto& c : cases) {
    frame.settings.raster.samplesPerSide = c.samples;
    frame.settings.minimumShadingResolution = c.minimum;
    frame.settings.raster.antialiasing = c.antialiasing;
    EXPECT_EQ(Read(Info(c.coarseness))->shadingResolution, c.expected) << c.coarseness;
  }
}

// The side that is left out is the same one of the object, however its transform turns or mirrors it.
TEST_F(GroupChunks, KeepTheSideOfAMirroredGroup) {
  constexpr uint32_t kOneSided = 1u << 18, kOtherSide = 1u << 17;
  EXPECT_EQ(Read(Info(0))->seenSides, SeenSides::both);
  EXPECT_EQ(Read(Info(kOneSided))->seenSides, SeenSides::facing);
  EXPECT_EQ(Read(Info(kOneSided | kOtherSide))->seenSides, SeenSides::averted);
  frame.camera.world[0][0] = -1;
  GroupRec* mirrored = Read(Info(kOneSided));
  EXPECT_EQ(mirrored->seenSides, SeenSides::averted);

  frame.camera.world[0][0] = 1;
  GroupRec* group = Read(Info(kOneSided));
  group->settings->changes = GroupSettingsRec::kInfo;  // a plug-in has looked at the record
  GrprFinishGroup(group, false);
  EXPECT_EQ(group->seenSides, SeenSides::facing);
}

TEST_F(GroupChunks, LeaveLightsOut) {
  frame.counters.lights = 33;
  const GroupRec* group = Read(StoredBytes()
                                   .Raw(Record(FourCC("GLEX"), StoredBytes().Raw("\x80\x01")).bytes)
                                   .Raw(Record(FourCC("PORT"), StoredBytes().Raw("0123456789")).bytes));
  ASSERT_EQ(HeapBlockSize(group->excludedLights), 8u);
  EXPECT_EQ(std::string(reinterpret_cast<char*>(group->excludedLights), 8),
            std::string("\x80\x01\0\0\0\0\0\0", 8));
  EXPECT_EQ(std::string(reinterpret_cast<char*>(group->linkedLights), 8), "01234567");

  frame.counters.lights = 0;
  EXPECT_EQ(Read(Record(FourCC("GLEX"), StoredBytes().Raw("\x80")))->excludedLights, nullptr);
  EXPECT_EQ(Error(), "");
}

TEST_F(GroupChunks, GiveEachTimeItsDeformation) {
  const StoredBytes both = Record(FourCC("DEFM"), StoredBytes().Raw("both")),
                    previous = Record(FourCC("DEFB"), StoredBytes().Raw("before"));
  const uint64_t blocks = HeapGetStats().blockCount;
  for (const StoredBytes& chunks :
       {both, previous, StoredBytes().Raw(both.bytes + previous.bytes + both.bytes)}) {
    GroupRec* group = Read(chunks);
    EXPECT_TRUE(group->previousDeformation);
    EXPECT_NE(group->deformation, group->previousDeformation);
    GrprUnlinkGroup(group);
    CloseControlFile();
    EXPECT_EQ(HeapGetStats().blockCount, blocks);
  }
}

TEST_F(GroupChunks, EmptyRecordsStandForNothing) {
  StoredBytes chunks = Record(FourCC("DEFM"), StoredBytes().Raw("both"));
  for (const char* id : {"DEFB", "DEFM", "DDEF", "DDFB", "MORF"}) {
    chunks.Raw(Record(LoadBigEndian<uint32_t>(id), {}).bytes);
  }
  const GroupRec* group = Read(chunks);
  EXPECT_EQ(Error(), "");
  EXPECT_FALSE(group->deformation || group->previousDeformation || group->morphs);
}

TEST_F(GroupChunks, RefuseWhatTheyCannotRead) {
  EXPECT_EQ(ErrorOf(StoredBytes().Put(FourCC("WHAT"))), "GRPR 17");
  EXPECT_EQ(ErrorOf(Record(FourCC("MORF"), StoredBytes().Raw("short"))), "GRPR 5");
  EXPECT_EQ(ErrorOf(Record(FourCC("DDEF"), StoredBytes().Put(0u, 1u, 0, 0))), "GRPR 12");
  EXPECT_EQ(ErrorOf(StoredBytes().Put(FourCC("TMAP"), 0, FourCC("TPFX"), 1, INT32_MAX)), "BFIO 3");
}

// ---- Maps ----

StoredBytes Map(uint32_t id, uint16_t target, int16_t right, float filterSize) {
  StoredBytes record;
  record.Put(uint16_t(0), target).Raw(std::string(32, 'r')).Put(uint16_t(0)).Raw(std::string(32, 'r'));
  for (int i = 0; i < 16; ++i) record.Extended(0);
  record.Raw("\x04name" + std::string(27, '\0'));
  record.Put(int16_t(1), int16_t(2), int16_t(30), right);
  for (int i = 0; i < 6; ++i) record.Extended(1);
  record.Put(0u).Raw(std::string(32, '\0'));
  for (int i = 0; i < 17; ++i) record.Extended(1);
  return Record(id, record.Put(1u, 0u, filterSize));
}

TEST_F(GroupChunks, TextureMapsComeWithTheirOptions) {
  files.Reference("textures/old/wood.img");
  StoredBytes chunks = Map(FourCC("TMAP"), 1, 40, 1);
  chunks.Put(FourCC("ABLD"), 5, FourCC("DSEA"), 0.25f, FourCC("TALP"), 7, FourCC("TCLP"), 0.75f);
  chunks.Put(FourCC("TDIS"), 2.f, FourCC("TFAL"), 1.f, 2.f, 3.f, FourCC("TFRM"), 99, FourCC("TOPA"), 0.5f);
  chunks.Put(FourCC("TPFX"), 8, 4).Raw("data").Put(FourCC("TATR"), 2, uint16_t(0x1234));
  chunks.Raw(Map(FourCC("TMAP"), 1, 2, 1).bytes);   // a crop without width
  chunks.Raw(Map(FourCC("TMAP"), 0, 40, 1).bytes);  // no map at all
  const GroupRec* group = Read(chunks);
  ASSERT_EQ(requests.maps.size(), 3u);

  const auto& [map, options, isTexture, attributeFlags] = requests.maps[0];
  EXPECT_TRUE(isTexture);
  EXPECT_EQ(attributeFlags, 0x1234);
  EXPECT_EQ(map.frameNumber, 99);
  EXPECT_EQ(map.crop.right, 40);
  EXPECT_EQ(map.fileName.length, 0);
  EXPECT_EQ(options.blend, 5);
  EXPECT_EQ(options.midLevel, 0.25f);
  EXPECT_EQ(options.matteReference, 7);
  EXPECT_EQ(options.clipThreshold, 0.75f);
  EXPECT_EQ(options.displacementScale, 2);
  EXPECT_EQ(options.fadeExtents[2], 3);
  EXPECT_EQ(options.opacity, 0.5f);
  EXPECT_EQ(std::string(static_cast<char*>(options.effectData), 4), "data");
  EXPECT_EQ(requests.maps[1].map.crop.bottom, 0);
  EXPECT_EQ(requests.maps[1].attributeFlags, 0x7FFF);
  EXPECT_EQ(requests.maps[1].map.frameNumber, 12);
  EXPECT_EQ(requests.maps[2].map.flags, 1);

  const GroupSettingsRec& settings = *group->settings;
  const ShortName &file = settings.textureMap[0].fileName, &parent = settings.textureMap[0].folderName;
  EXPECT_EQ(std::string(file.text, file.length), "wood.img");
  EXPECT_EQ(std::string(parent.text, parent.length), "textures/old/");
  EXPECT_EQ(settings.textureOptions[0].blend, 5);
  EXPECT_EQ(settings.textureAttributes[1].flags, 0x7FFF);
}

TEST_F(GroupChunks, MapsMayComeInAShortForm) {
  files.Reference("oak.img");
  const uint32_t wood = files.Reference("wood.img");
  StoredBytes record;
  record.Put(uint16_t(4), uint16_t(10), uint16_t(3));
  for (int i = 0; i < 16; ++i) record.Put(double(i));
  record.Put(int16_t(1), int16_t(2), int16_t(30), int16_t(40)).Repeat(8, 0u);
  for (int i = 1; i <= 9; ++i) record.Put(double(i));
  record.Put(wood, 2.5f, uint16_t(6));
  StoredBytes cut;
  cut.Raw(record.bytes.substr(0, 255));
  Read(Record(FourCC("TMMN"), record).Raw(Record(FourCC("RMMN"), cut).bytes));
  ASSERT_EQ(requests.maps.size(), 2u);

  const MapRec& map = requests.maps[0].map;
  EXPECT_EQ(map.target, 10);
  EXPECT_EQ(map.projection, 3);
  EXPECT_EQ(map.transform[3][3], 15);
  EXPECT_EQ(map.crop.right, 40);
  EXPECT_EQ(map.offset.z, 3);
  EXPECT_EQ(map.scale.x, 4);
  EXPECT_EQ(map.amount, 7);
  EXPECT_EQ(map.fileReference, wood);
  EXPECT_EQ(map.filterSize, 2.5f);
  EXPECT_EQ(map.sampleCount, 6);
  EXPECT_EQ(map.frameNumber, 12);
  EXPECT_EQ(requests.maps[1].map.amount, 1);
  EXPECT_EQ(requests.maps[1].map.flags, 1) << "no map";
}

TEST_F(GroupChunks, ReflectionMapsMayReplaceReflectedRays) {
  frame.settings.rayTracedReflections = true;
  const StoredBytes info = Info(1u << 13), map = Map(FourCC("RMAP"), 1, 40, -2).Put(FourCC("RFRM"), 3);
  const GroupRec* group = Read(StoredBytes().Raw(info.bytes + map.bytes));
  EXPECT_EQ(group->featureFlags & kFeatureReflectsRays2, 0u);
  ASSERT_EQ(requests.maps.size(), 1u);
  EXPECT_FALSE(requests.maps[0].isTexture);
  EXPECT_EQ(requests.maps[0].map.filterSize, 2);
  EXPECT_EQ(group->settings->reflectionMap.frameNumber, 3);

  frame.settings.renderingLevel = 0;
  EXPECT_TRUE(Read(info)->featureFlags & kFeatureReflectsRays2);
  Read(map);
  EXPECT_EQ(requests.maps.size(), 1u);
}

// ---- Shaders ----

StoredBytes Shader() {
  const StoredBytes record = StoredBytes().Repeat(16, 0.f).Put(3u, 4u, 1.f, 1.f, 5u).Raw("param");
  return Record(FourCC("SHAD"), record);
}

TEST_F(GroupChunks, ShadersBringBlocksInTheMachinesOrder) {
  StoredBytes chunks = Shader();
  chunks.Put(FourCC("SFAL"), 1.f, 2.f, 3.f, FourCC("ABLD"), 6);
  chunks.Put(FourCC("SHA2"), 8 + 11 + 8, 2, 21, 3).Raw("abc").Put(22, 0);
  Read(chunks);
  EXPECT_EQ(requests.shader.libraryReference, 3u);
  EXPECT_EQ(requests.boxFade.z, 3);
  EXPECT_EQ(requests.blend, 6u);
  ASSERT_TRUE(requests.parameterBlocks);
  const auto word = [](int place) { return LoadLittleEndian<uint32_t>(requests.parameterBlocks + place); };
  EXPECT_EQ(word(0), 27u);
  EXPECT_EQ(word(4), 2u);
  EXPECT_EQ(word(8), 21u);
  EXPECT_EQ(word(12), 3u);
  EXPECT_EQ(requests.parameterBlocks[18], 'c');
  EXPECT_EQ(word(19), 22u);
}

TEST_F(GroupChunks, ShaderBlocksStayWithinTheirTotal) {
  const struct {
    int32_t total;
    uint32_t count, length;
  } cases[] = {{0, 0, 0},  {-1, 1, 0},          {7, 0, 0},  {15, 1, 0},
               {18, 1, 3}, {18, 1, UINT32_MAX}, {24, 3, 0}, {INT32_MAX, 1, 0}};
  for (const auto& c : cases) {
    StoredBytes chunks = Shader().Put(FourCC("SHA2"), c.total, c.count, 1, c.length, 0, 0, 0, 0, 0);
    EXPECT_EQ(ErrorOf(chunks), "GRPR 7") << c.total << " " << c.length;
  }
}

}  // namespace
}  // namespace engine
