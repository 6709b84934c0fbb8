#include "tests/plugins/test_layers.h"

#include <cstring>

#include "engine/plugins/protocol/shader_entries.h"

// A shader library that makes render layers, and no surfaces.
using namespace plugin_protocol;

struct Instance {
  std::vector<TestLayer> layers;  // with the ids that the engine has given them
};

static std::vector<TestLayer> LayersOf(const void* parameters, uint32_t size) {
  std::vector<TestLayer> layers(size / sizeof(TestLayer));
  if (layers.empty()) return layers;
  std::memcpy(static_cast<void*>(layers.data()), parameters, layers.size() * sizeof(TestLayer));
  return layers;
}

// Calls fill(layer) for those that an entry has to fill. 0, or the first other answer.
template <class Fill>
static int32_t ForEachLayer(void* instance, TestLayer::Filler filler, Fill fill) {
  for (const TestLayer& layer : static_cast<Instance*>(instance)->layers) {
    if (layer.filler != filler) continue;
    if (const int32_t result = fill(layer.desc)) return result;
  }
  return 0;
}

// ---- Life ----

int32_t ZqShaderInformation(ShaderInformationRecord* record) {
  for (const TestLayer& layer : LayersOf(record->parameters, record->parameterSize)) {
    if (layer.filler == TestLayer::kFillLayers) record->needFlags |= kShaderFillsLayers;
    if (layer.filler == TestLayer::kSlabLayers) record->needFlags |= kShaderReadsSlabs;
    if (layer.filler == TestLayer::kProcLayers) record->needFlags |= kShaderProcessesLayers;
  }
  return 0;
}

int32_t ZqShaderInitialize(ShaderInitializeRecord* record) {
  record->instance = new Instance{LayersOf(record->parameters, record->parameterSize)};
  return 0;
}

int32_t ZqShaderFinish(ShaderFinishRecord* record) {
  delete static_cast<Instance*>(record->instance);
  return 0;
}

// ---- Layers ----

// An answer other than 0 leaves the frame without any layers.
int32_t ZqShaderInitLayers(InitLayersRecord* record) {
  for (TestLayer& layer : static_cast<Instance*>(record->instance)->layers) {
    if (const int32_t result = record->addLayer(&layer.desc)) return result;
  }
  return 0;
}

int32_t ZqShaderFillLayers(ShaderCallRecord* call) {
  return ForEachLayer(call->instance, TestLayer::kFillLayers, [=](const LayerDesc& layer) {
    float color[4] = {};
    if (call->queryLayers(kGetChannel, layer.channel, color) != 0) return 0;
    for (int i = 1; i < 4; ++i) color[i] = 1 - color[i];
    thread_local std::vector<uint8_t> value;
    value.assign(std::max<size_t>(layer.size, sizeof color), TestLayer::kFurtherByte);
    std::memcpy(value.data(), color, sizeof color);
    return call->queryLayers(kSetLayerValue, int32_t(layer.id), value.data());
  });
}

// 0 for those that are no colours.
static size_t ColorSize(const LayerDesc& layer) {
  if (layer.flags & LayerDesc::kPostProcessed) return 0;
  return layer.type == LayerDesc::kColor ? 4 : layer.type == LayerDesc::kOpaqueColor ? 3 : 0;
}

int32_t ZqShaderSlabLayers(SlabLayersRecord* record) {
  if (record->before || !(record->pass & SlabLayersRecord::kLastPass)) return 0;
  return ForEachLayer(record->instance, TestLayer::kSlabLayers, [=](const LayerDesc& layer) {
    const LayerRect& band = record->view.partSamples;
    const size_t size = ColorSize(layer);
    if (size == 0) return 0;
    std::vector<uint8_t> values(size_t(band.width) * size_t(band.height) * size);
    if (const int32_t result = record->read(&band, 1, &layer.id, values.data())) return result;
    for (size_t i = 0; i < values.size(); ++i) {
      const bool isAlpha = size == 4 && i % size == 0;
      if (!isAlpha) values[i] = uint8_t(255 - values[i]);
    }
    return record->write(&band, 1, &layer.id, values.data());
  });
}

int32_t ZqShaderProcLayers(ProcLayersRecord* record) {
  struct Bytes {
    uint8_t alpha, red, green, blue;
  };
  const LayerRect &whole = record->view.frameSamples, &slice = record->view.partSamples;
  const std::vector<Bytes> nothingPasses(size_t(whole.width), Bytes{255, 0, 0, 0});
  std::vector<Bytes> colors(nothingPasses.size());
  for (int32_t row = slice.top; row < slice.bottom; ++row) {
    const auto green = uint8_t(255 * (row - whole.top) / whole.height);
    for (int32_t x = 0; x < whole.width; ++x)
      colors[size_t(x)] = {255, uint8_t(255 * x / whole.width), green, 0};
    if (const int32_t result = record->putRow(row, colors.data(), nothingPasses.data())) return result;
  }
  return 0;
}
