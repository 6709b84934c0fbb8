#include <cstring>
#include <random>

#include "engine/maps/map_records.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/scene_services.h"
#include "engine/shading/shaders/shader_host.h"
#include "examples/scene_writer/shader.h"
#include "tests/engine/runtime/engine_files.h"

namespace engine {
namespace {

using plugin_protocol::DataOfParameter;
using scene_writer::Shader;

const char* const kLibrary = TEST_PLUGINS "/test_shader.shd";

class ShaderRecords : public EngineFiles {
 protected:
  ShaderRecords() {
    frame = {};
    run = {};
    frame.settings.transparencies = frame.settings.reflections = true;
    sceneServices.createShader = ScalCreateShader;
    sceneServices.shader = shaderEntries;
    files.Reference("picture.png");
  }
  ~ShaderRecords() override {
    Close();
    ScalUnloadShader();
    sceneServices = {};
    shaderObjectServices = {};
    groups = {};
    frame = {};
    run = {};
  }

  void Close() {
    if (control.file) BfioCloseRead(control.file);
    AnioFreeFileSpec(control.file);
    control = {};
  }

  void Open(const std::string& chunks) {
    Close();
    folder.Write("scene.pxq", chunks);
    control.file = Spec("scene.pxq");
    const std::string references = files.ReferenceTable();
    control.file->referenceTable = static_cast<uint8_t*>(EngineAlloc(references.size()));
    std::memcpy(control.file->referenceTable, references.data(), references.size());
    EXPECT_TRUE(BfioOpenRead(control.file));
  }

  // The shader as the group of a scene has it; null when it has none.
  ShaderRec* Read(const Shader& shader, int32_t glowGroup = 0) {
    constexpr uint32_t kEnd = 0;
    ByteWriter chunks;
    if (glowGroup != 0) chunks.Add(FourCC("GLYR"), 4, glowGroup);
    AddShader(chunks, shader, files);
    chunks.Add(kEnd);
    Open(chunks.Content());
    group = GrprNewGroup(1, nullptr, false);
    return group ? static_cast<ShaderRec*>(group->maps) : nullptr;
  }

  scene_writer::SharedParts files;
  GroupRec* group = nullptr;
};

TEST_F(ShaderRecords, RunFromAScene) {
  Shader stored = {.library = kLibrary, .parameters = "COLR"};
  stored.placement = scene_writer::At({1, 0, 0});
  stored.box = {0, 8, 0};
  ShaderRec* shader = Read(stored);
  ASSERT_TRUE(shader) << Error();
  EXPECT_EQ(ShaderCoordinates(*shader, {1.25f, 0, 0}), (Vec3{0.25f, 0, 0}));
  ScalInitializeShader(*group, *shader);

  MaterialRec material;
  ShadingSampleRec sample;
  sample.group = group;
  sample.material = &material;
  sample.surfacePoint = {0, 4, 0};
  shader->call.coordinates = {0.25f, 3.5f, -0.25f};
  ScalShadeSample(*shader, sample);
  EXPECT_FLOAT_EQ(material.surface.red, 0.125f);
  EXPECT_FLOAT_EQ(material.surface.green, 0.25f);
  EXPECT_FLOAT_EQ(material.surface.blue, 0.375f);
  ScalFinishShader(*shader);
  EXPECT_EQ(Error(), "");
}

TEST_F(ShaderRecords, ShareALibrary) {
  const ShaderRec* first = Read({.library = kLibrary, .parameters = "COLR"});
  const ShaderRec* second = Read({.library = kLibrary, .parameters = "BUMP"});
  ASSERT_TRUE(first && second);
  EXPECT_EQ(first->module, second->module);

  const uint64_t blocks = HeapGetStats().blockCount;
  GroupRec* copy = GrprNewGroup(-1, group, false);
  ASSERT_TRUE(copy->maps);
  EXPECT_NE(static_cast<ShaderRec*>(copy->maps)->library, second->library);
  EXPECT_EQ(std::memcmp(static_cast<ShaderRec*>(copy->maps)->Parameters(), "BUMP", 4), 0);
  GrprUnlinkGroup(copy);
  EXPECT_EQ(HeapGetStats().blockCount, blocks);
}

TEST_F(ShaderRecords, ReportWhatFails) {
  folder.Write("broken.shd", "no library");
  EXPECT_FALSE(Read({.library = folder / "missing.shd", .parameters = "COLR"}));
  EXPECT_EQ(Error(), "SCAL 4");
  ResetErrorState();
  EXPECT_FALSE(Read({.library = folder / "broken.shd", .parameters = "COLR"}));
  EXPECT_EQ(Error(), "SCAL 2");
  ResetErrorState();
  ShaderRec* shader = Read({.library = kLibrary, .parameters = "FAIL"});
  ASSERT_TRUE(shader);
  ScalInitializeShader(*group, *shader);
  EXPECT_EQ(Error(), "SCAL 6");
  EXPECT_FALSE(shader->call.initialized);
}

// ---- Objects among the parameters ----

uint32_t SlotAt(ShaderRec& shader, uint32_t offset) {
  uint32_t slot;
  std::memcpy(&slot, shader.Parameters() + offset, sizeof slot);
  return slot;
}

TEST_F(ShaderRecords, FindTheObjectsOfTheirParameters) {
  static int freed;
  freed = 0;
  shaderObjectServices.read = [](uint32_t kind, const uint8_t* data, uint32_t size) {
    return kind == ShaderObjectServices::kGraph && size == 5 && data[0] == 'g' ? 99u : 0u;
  };
  shaderObjectServices.free = [](uint32_t kind, uint32_t handle) { freed += kind == 2 && handle == 99; };
  const Shader stored = {.library = kLibrary,
                         .parameters = "COLR............",
                         .objects = {{4, Shader::Object::data, "some text"},
                                     {8, Shader::Object::data, ""},
                                     {12, Shader::Object::graph, "graph"}}};
  ShaderRec* shader = Read(stored);
  ASSERT_TRUE(shader) << Error();
  const uint32_t text = SlotAt(*shader, 4);
  EXPECT_EQ(std::memcmp(DataOfParameter(shader->Parameters(), text), "some text", 9), 0);
  EXPECT_EQ(DataOfParameter(shader->Parameters(), SlotAt(*shader, 8)), nullptr);
  EXPECT_EQ(SlotAt(*shader, 12), 99u);
  ScalUnloadShader();
  EXPECT_EQ(freed, 1);
}

TEST_F(ShaderRecords, SurviveDamagedTables) {
  std::mt19937 random(7);
  shaderObjectServices.read = [](uint32_t, const uint8_t*, uint32_t) { return 0u; };
  const uint32_t library = files.Reference(kLibrary);
  Open(" ");
  int refused = 0;
  for (int i = 0; i < 5000; ++i) {
    uint32_t table[] = {48, 2, 0, 12, 1 << 24, 0, 0x01020304, 4, 12, 2 << 24, 0, 0x01020304};
    const uint32_t values[] = {0, 1, 7, 8, 11, 16, uint32_t(random()), UINT32_MAX, UINT32_MAX - 8};
    for (int n = int(random() % 4); n > 0; --n) table[random() % std::size(table)] = values[random() % 9];
    const uint64_t tableSize = random() % 3 == 0 ? 1 + random() % sizeof table : sizeof table;
    ShaderHeaderRec header;
    header.libraryReference = library;
    header.parameterSize = random() % 3 == 0 ? uint32_t(random() % 10) : 8;
    header.parameters = static_cast<uint8_t*>(EngineAlloc(header.parameterSize));
    std::fill_n(header.parameters, header.parameterSize, uint8_t(0));
    auto* objects = static_cast<uint8_t*>(EngineAlloc(tableSize));
    std::memcpy(objects, table, tableSize);

    ResetErrorState();
    GroupRec owner;
    ScalCreateShader(&owner, header, objects, {}, 0);
    auto* shader = static_cast<ShaderRec*>(owner.maps);
    if (!shader) {
      EXPECT_EQ(Error(), "SCAL 4");
      ++refused;
      continue;
    }
    EXPECT_EQ(Error(), "");
    sceneServices.shader.free(shader);
  }
  EXPECT_GT(refused, 1000);
  EXPECT_LT(refused, 4500);
}

}  // namespace
}  // namespace engine
