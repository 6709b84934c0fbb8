#include "engine/output/layers/layer_slabs.h"

#include "engine/output/layers/layer_sets.h"
#include "tests/engine/output/layers/layer_records.h"

namespace engine {
namespace {

using plugin_protocol::LayerRect;
using plugin_protocol::SlabLayersRecord;

using LayerSlabs = LayerRecordsTest;

LayerRect Part(int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t width) {
  return {top, left, bottom, right, width, bottom - top};
}

// Layers in any order, more than once, and in rows that are longer than the rectangle.
TEST_F(LayerSlabs, CopiesRectanglesOfLayers) {
  const LayerId ids[] = {AddRaw(2), AddRaw(3), AddRaw(150)};
  ASSERT_TRUE(LayOutRecords());
  BeginBand(-7, 5, 43, 36);
  const LayerId listed[] = {ids[2], ids[0], ids[1]};
  constexpr int32_t kLeft = -3, kTop = 6, kRight = 41, kBottom = 35, kWidth = 50, kBytes = 155;
  const LayerRect part = Part(kLeft, kTop, kRight, kBottom, kWidth);
  std::vector<uint8_t> values = RandomBytes(size_t{kWidth * (kBottom - kTop) * kBytes});
  ASSERT_EQ(LayrSlabWriteCallback(&part, 3, listed, values.data()), 0);
  for (int32_t row = kTop; row < kBottom; ++row) {
    for (int32_t column = kLeft; column < kRight; ++column) {
      const auto* value =
          reinterpret_cast<const char*>(values.data()) + ((row - kTop) * kWidth + column - kLeft) * kBytes;
      ASSERT_EQ(Stored(ids[2], column, row) + Stored(ids[0], column, row) + Stored(ids[1], column, row),
                std::string(value, kBytes));
    }
  }
  EXPECT_EQ(Stored(ids[0], kLeft - 1, kTop), std::string(2, '\0'));
  EXPECT_EQ(Stored(ids[0], kRight, kTop), std::string(2, '\0'));

  std::string read(5 * 4 * 2, 'x');  // two rows of two, where rows of four lie
  const LayerId twice[] = {ids[0], ids[1]};
  const LayerRect corner = Part(0, 10, 2, 12, 4);
  ASSERT_EQ(LayrSlabReadCallback(&corner, 2, twice, read.data()), 0);
  const std::string gap(10, 'x');
  const auto at = [&](int32_t x, int32_t y) { return Stored(ids[0], x, y) + Stored(ids[1], x, y); };
  EXPECT_EQ(read, at(0, 10) + at(1, 10) + gap + at(0, 11) + at(1, 11) + gap);
}

TEST_F(LayerSlabs, RefusesWhatIsNotInTheBand) {
  const LayerId id = AddRaw(1);
  ASSERT_TRUE(LayOutRecords());
  BeginBand(-4, 0, 4, 2);
  constexpr int32_t kLeast = INT32_MIN, kMost = INT32_MAX;
  const struct {
    LayerRect part;
    int32_t count;
    LayerId id;
    int32_t result;
  } cases[] = {{Part(-4, 0, 4, 2, 8), 1, id, 0},          {Part(4, 2, 4, 2, 0), 1, id, 0},
               {Part(-4, 0, 5, 2, 9), 1, id, -1},         {Part(-5, 0, 4, 2, 9), 1, id, -1},
               {Part(-4, -1, 4, 2, 8), 1, id, -1},        {Part(-4, 0, 4, 3, 8), 1, id, -1},
               {Part(-4, 0, 4, 2, 7), 1, id, -1},         {Part(3, 0, 2, 2, 8), 1, id, -1},
               {Part(kLeast, 0, kMost, 2, 8), 1, id, -1}, {Part(-4, 0, 4, 2, 8), 1, id + 1, -1},
               {Part(-4, 0, 4, 2, 8), -1, id, -1},        {Part(-4, 0, 4, 2, 8), 1, 0, -1}};
  uint8_t values[16] = {};
  int i = 0;
  for (const auto& [part, count, layer, result] : cases) {
    EXPECT_EQ(LayrSlabReadCallback(&part, count, &layer, values), result) << i;
    EXPECT_EQ(LayrSlabWriteCallback(&part, count, &layer, values), result) << i++;
  }
  EXPECT_EQ(LayrSlabReadCallback(nullptr, 1, &id, values), -1);
  EXPECT_EQ(LayrSlabReadCallback(&cases[0].part, 1, &id, nullptr), -1);
  errors.AbortFlag = true;
  EXPECT_EQ(LayrSlabReadCallback(&cases[0].part, 1, &id, values), -1);
}

TEST_F(LayerSlabs, CallsTheShadersOfAllSets) {
  static std::vector<std::string> calls;
  static int32_t result;
  calls.clear();
  result = 0;
  ShaderModule module;
  module.slabLayers = [](SlabLayersRecord* record) {
    calls.push_back(std::string(record->setName) + (record->before ? " before " : " after ") +
                    std::to_string(record->pass & ~SlabLayersRecord::kLastPass) +
                    (record->pass & SlabLayersRecord::kLastPass ? " last" : ""));
    return result;
  };
  ShaderRec first, silent, second;
  for (ShaderRec* shader : {&first, &silent, &second}) shader->module = &module;
  first.call.needFlags = second.call.needFlags = kShaderReadsSlabs;
  first.next = &silent;
  const std::string longName(255, 'n');
  GroupRec lists[5];
  lists[0].maps = &first;
  lists[1].maps = lists[4].maps = &second;
  GroupRec* list = lists;
  for (const std::string& name :
       {std::string("Light"), std::string("Light"), std::string("Light"), longName, longName})
    layerSets.Append({.name = TempPString(name), .shaders = list++});

  AddRaw(1);
  ASSERT_TRUE(LayOutRecords());
  SetRect(band.sampleRect, 0, 0, 4, 4);
  LayrCaptureBand(band, 0, true, false);
  LayrCaptureBand(band, 1, false, true);
  const std::string cutName = longName + "(2)";
  EXPECT_EQ(calls, (std::vector<std::string>{"Light before 0", "Light(2) before 0", cutName + " before 0",
                                             "Light after 1 last", "Light(2) after 1 last",
                                             cutName + " after 1 last"}));
  calls.clear();
  result = 5;
  LayrCaptureBand(band, 0, true, true);
  EXPECT_EQ(calls.size(), 1u);
  EXPECT_EQ(errors.number, 22);
  layerSets.Free();
}

}  // namespace
}  // namespace engine
