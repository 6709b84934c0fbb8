#include "engine/output/layers/layer_shading.h"

#include <cstring>

#include "engine/shading/layer_samples.h"
#include "tests/engine/output/layers/layer_fixture.h"

using namespace engine;
using namespace plugin_protocol;

// One group in the second of two sets, and a sample on it.
class LayerShaders : public LayerTest {
 protected:
  void SetUp() override {
    constexpr auto kFiller = TestLayer::kFillLayers;
    AddSet("Other", {{{.type = LayerDesc::kColor, .channel = LayerDesc::kPicture}, kFiller}});
    AddSet("Own", {{{.type = LayerDesc::kColor, .channel = LayerDesc::kPicture}},
                   {{.type = LayerDesc::kColor, .channel = LayerDesc::kPicture}, kFiller},
                   {{.type = 99, .size = 30, .channel = LayerDesc::kPicture}, kFiller}});
    AddGroup("first", {});
    AddGroup("second", {1, 2, 0xFFFFFFFF});
    Load();
    ASSERT_EQ(Error(), "");
    layerStore.isActive = true;
    LayrBeginCapture();
    sample.group = groups.last;
    sample.material = &material;
    sample.alpha = 1;
    sample.color = {0.25f, 0.5f, 1};
  }

  void Shade() {
    LayrClearColourSlots();
    layerSamples.services->shade(sample);
  }
  static int32_t Ask(int32_t request, int32_t number, void* data) {
    return layerSamples.services->query(request, number, data);
  }

  MaterialRec material;
  ShadingSampleRec sample;
};

TEST_F(LayerShaders, FillTheLayersOfTheirSet) {
  Shade();
  EXPECT_FALSE(layerStore.folders[0].isTouched);
  EXPECT_TRUE(layerStore.folders[1].isTouched);
  const auto& layers = layerStore.folders[1].layers;
  EXPECT_FALSE(layerStore.folders[0].layers[0].hasValue || layers[0].hasValue);
  for (const int place : {1, 2}) {
    ASSERT_TRUE(layers[place].hasValue);
    AlphaColor value;
    std::memcpy(&value, layers[place].value, sizeof value);
    EXPECT_EQ(value.alpha, 1);
    EXPECT_EQ(value.color.red, 0.75f);
    EXPECT_EQ(value.color.blue, 0);
  }
  EXPECT_EQ(layers[2].value[29], TestLayer::kFurtherByte);

  // The next sample starts anew, and one that shows in no layer leaves no trace.
  sample.group = groups.first;
  Shade();
  EXPECT_FALSE(layerStore.folders[1].isTouched || layers[1].hasValue || layers[2].hasValue);
}

TEST_F(LayerShaders, AskAboutTheSampleAtHand) {
  static int asked;
  asked = 0;
  auto* shader = static_cast<ShaderRec*>(layerSets[1].shaders->maps);
  shader->module->fillLayers = [](ShaderCallRecord* call) {
    ++asked;
    float value[4] = {};
    EXPECT_EQ(call->queryLayers(kGetLayerValue, 0x20001, value), 0);
    EXPECT_EQ(value[2], 0.5f);
    EXPECT_EQ(call->queryLayers(kGetChannel, LayerDesc::kGroupNumber, value), 0);
    EXPECT_EQ(value[0], 1);
    const float own[4] = {7, 8, 9, 10};
    EXPECT_EQ(call->queryLayers(kSetLayerValue, 0x20001, const_cast<float*>(own)), 0);
    EXPECT_EQ(call->queryLayers(kGetLayerValue, 0x20001, value), 0);
    EXPECT_EQ(value[3], 10);
    EXPECT_EQ(call->queryLayers(kSetColorSlot, LayerDesc::kFog, const_cast<float*>(own)), 0);
    EXPECT_EQ(call->queryLayers(kGetChannel, LayerDesc::kFog, value), 0);
    EXPECT_EQ(value[0], 7);

    for (const int32_t request : {kGetLayerValue, kSetLayerValue, kGetStoredValue}) {
      for (const int32_t id : {0, 0x20000, 0x20004, 0x30001, 1, -1}) {
        EXPECT_EQ(call->queryLayers(request, id, value), -1) << request << ", " << id;
      }
    }
    EXPECT_EQ(call->queryLayers(kGetChannel, 0, value), -1);
    EXPECT_EQ(call->queryLayers(kGetChannel, 17, value), -1);
    EXPECT_EQ(call->queryLayers(kSetColorSlot, 17, value), -1);
    EXPECT_EQ(call->queryLayers(6, 0x20001, value), -1);
    EXPECT_EQ(call->queryLayers(kGetChannel, LayerDesc::kPicture, nullptr), -1);
    return 0;
  };
  Shade();
  EXPECT_EQ(asked, 1);
  float value[4];
  EXPECT_EQ(Ask(kGetChannel, LayerDesc::kPicture, value), -1);  // the sample is done
}
