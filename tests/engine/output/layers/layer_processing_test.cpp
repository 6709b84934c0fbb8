#include "engine/output/layers/layer_processing.h"
#include "engine/maps/frame_memory.h"

#include "engine/shading/shaders/shader_host.h"
#include "tests/engine/output/layers/layered_frame.h"

namespace engine {
namespace {

using plugin_protocol::ProcLayersRecord;

// A shader that draws stripes by the rows and columns of the whole frame.
int32_t callCount = 0;
int32_t DrawStripes(ProcLayersRecord* record) {
  ++callCount;
  const plugin_protocol::LayerRect& part = record->view.partSamples;
  EXPECT_EQ(record->putRow(part.top - 1, nullptr, nullptr), -1);
  EXPECT_EQ(record->putRow(part.bottom, nullptr, nullptr), -1);
  std::vector<uint32_t> row(size_t(part.width));
  for (int32_t y = part.top; y < part.bottom; ++y) {
    for (int32_t x = 0; x < part.width; ++x) {
      const bool isEmpty = (x / 50 + y / 9) % 5 == 0;
      row[size_t(x)] = isEmpty ? 0 : WordOfColor({255, uint8_t(x / 20), uint8_t(y * 2), uint8_t(x * y / 99)});
    }
    if (record->putRow(y, row.data(), nullptr) != 0) return 1;
  }
  return 0;
}
int32_t Fail(ProcLayersRecord*) { return 5; }

class LayerProcessing : public LayeredFrame {
 protected:
  LayerProcessing() {
    SetPurgeCallback(CacbPurgeHook);
    CacbSetFrameBudget();
    SetFrame(1000, 30, 4);
    callCount = 0;
  }

  void FinishFrame(const std::string& document, int32_t (*shaderFunction)(ProcLayersRecord*)) {
    ShaderModule module;
    module.procLayers = shaderFunction;
    ShaderRec shader;
    shader.module = &module;
    shader.call.needFlags = kShaderProcessesLayers;
    BeginLayers(Spec(document));
    AddFolder("Finish");
    Add("Stripes", LayerDesc::kColor, LayerDesc::kPostProcessed, &shader);
    ASSERT_TRUE(LayOutRecords() && CreateLayerFile());
    LayrFinishFrame();
    EndLayers();
  }
};

TEST_F(LayerProcessing, SlicesGiveTheSamePictureAsTheWholeFrame) {
  for (const bool isLayered : {false, true}) {
    frame.layeredSamples = isLayered;
    FinishFrame("whole.psd", DrawStripes);
    EXPECT_EQ(std::exchange(callCount, 0), 1);
    void* const held = EngineAlloc(HeapFreeBudget() - (800 << 10));
    FinishFrame("slices.psd", DrawStripes);
    EXPECT_GT(std::exchange(callCount, 0), 2);
    EngineFree(held);
    ASSERT_EQ(Error(), "");
    EXPECT_EQ(folder.Read("slices.psd"), folder.Read("whole.psd"));
    const std::string red = ReadDocument("whole.psd")["Stripes"].channels.at(0);
    EXPECT_EQ(uint8_t(red[1000 + 500]), (500 + 1) * 4 / 20);
  }
}

TEST_F(LayerProcessing, FailuresEndTheFrame) {
  FinishFrame("failed.psd", Fail);
  EXPECT_EQ(Error(), "LAYR 22");
  EXPECT_FALSE(folder.Has("failed.psd"));
}

}  // namespace
}  // namespace engine
