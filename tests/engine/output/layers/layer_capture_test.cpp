#include <map>

#include "tests/engine/output/layers/layer_records.h"

namespace engine {
namespace {

using LayerCapture = LayerRecordsTest;
using enum LayerDesc::Flag;
using enum LayerDesc::Type;

// ---- Values ----

TEST_F(LayerCapture, TurnsValuesIntoTheBytesOfTheirTypes) {
  const float values[] = {0.5f, 2, -1, 0.999f};
  const std::string floats(reinterpret_cast<const char*>(values), sizeof values);
  const struct {
    LayerDesc desc;
    std::string bytes;
  } cases[] = {{{.type = kColor}, {"\x7F\xFF\x00\xFE", 4}},
               {{.type = kOpaqueColor}, {"\xFF\x00\xFE", 3}},
               {{.type = kByte}, floats.substr(0, 1)},
               {{.type = kVector}, floats.substr(0, 12)},
               {{.flags = kPostProcessed, .type = kColor, .size = 2}, floats.substr(0, 2)},
               {{.type = 100, .size = 16}, floats}};
  for (const auto& [desc, bytes] : cases) Add(desc);
  ASSERT_TRUE(LayOutRecords());
  BeginBand(0, 0, 8, 8);
  BeginSample();
  for (LayerRec& layer : layerStore.folders[0].layers) SetValue(layer.desc.id, values);
  Capture(3, 4);
  LayerId id = layerStore.folders[0].layers[0].desc.id;
  for (const auto& [desc, bytes] : cases) EXPECT_EQ(Stored(id++, 3, 4), bytes) << desc.type;
}

TEST_F(LayerCapture, KeepsLargeValues) {
  LayerDesc desc = {.type = 100, .size = 90};
  std::fill(std::begin(desc.defaultValue), std::end(desc.defaultValue), 'd');
  const LayerId id = Add(desc);
  ASSERT_TRUE(LayOutRecords());
  BeginBand(0, 0, 8, 8);
  EXPECT_EQ(Stored(id, 0, 0), std::string(64, 'd') + std::string(26, '\0'));

  uint8_t value[90];
  std::fill(std::begin(value), std::end(value), 'v');
  BeginSample();
  SetValue(id, value);
  Capture(0, 0);
  EXPECT_EQ(Stored(id, 0, 0), std::string(90, 'v'));
  BeginSample();  // the value was that sample's alone
  Capture(0, 0);
  EXPECT_EQ(Stored(id, 0, 0), std::string(64, 'd') + std::string(26, '\0'));
}

TEST_F(LayerCapture, LeavesSetsAloneThatTheSampleIsNotIn) {
  const LayerId first = Add({.type = kOpaqueColor});
  NewLayerFolder(PString());
  const LayerId second = Add({.type = kOpaqueColor});
  ASSERT_TRUE(LayOutRecords());
  BeginBand(0, 0, 8, 8);
  const ColorARGB red{255, 200, 0, 0}, green{255, 0, 200, 0};
  for (const auto& [touched, color] : {std::pair{0, red}, {1, green}}) {
    BeginSample(touched);
    SetColor(first, color);
    SetColor(second, color);
    Capture(1, 1);
  }
  EXPECT_EQ(StoredColor(first, 1, 1), red);
  EXPECT_EQ(StoredColor(second, 1, 1), green);
}

TEST_F(LayerCapture, RepeatsOnlyWhatWasCaptured) {
  const LayerId id = Add({.type = kOpaqueColor});
  ASSERT_TRUE(LayOutRecords());
  BeginBand(0, 0, 8, 8);
  const ColorARGB color{255, 1, 2, 3}, black{255, 0, 0, 0};
  LayrCaptureSpan(0, 0);
  BeginSample();
  SetColor(id, color);
  Capture(0, 0);
  LayrCaptureSpan(7, 7);
  BeginLayerSample();  // shaded, and nothing was seen
  LayrCaptureSpan(5, 5);
  EXPECT_EQ(StoredColor(id, 0, 0), color);
  EXPECT_EQ(StoredColor(id, 7, 7), color);
  EXPECT_EQ(StoredColor(id, 5, 5), black);
  BeginBand(0, 0, 8, 8);
  EXPECT_EQ(StoredColor(id, 0, 0), black);
}

// ---- Masks ----

TEST_F(LayerCapture, SetsTheBitOfTheGroupInFrontAndOfThoseBehind) {
  constexpr int kMaskCount = 11;
  GroupRec groups[kMaskCount], stranger;
  const LayerId bits = Add({.flags = kKeepsFirstPass, .type = kMasks, .size = 2});
  for (int i = 0; i <= kMaskCount; ++i) {  // the last for all groups
    const LayerId mask =
        Add({.flags = kImage | kKeepsFirstPass, .type = kMasks, .bits = bits, .firstPass = 9});
    FindLayer(mask)->bit = uint32_t(i);
    FindLayer(mask)->group = i < kMaskCount ? &groups[i] : nullptr;
  }
  ASSERT_TRUE(LayOutRecords());
  BeginBand(0, 0, 8, 8);
  const auto capture = [&](GroupRec& group, int32_t column, int32_t repeated) {
    BeginSample();
    sample.group = &group;
    Capture(column, 0);
    LayrCaptureSpan(repeated, 0);
  };
  capture(groups[2], 0, 1);
  capture(stranger, 2, 3);
  BeginPass(2);
  capture(groups[9], 0, 3);  // neighbours keep their own front
  EXPECT_EQ(Stored(bits, 0, 0), "\x04\x0A");
  EXPECT_EQ(Stored(bits, 1, 0), "\x04\x08");
  EXPECT_EQ(Stored(bits, 2, 0), std::string("\x00\x08", 2));
  EXPECT_EQ(Stored(bits, 3, 0), std::string("\x00\x0A", 2));
}

// ---- What later passes add ----

struct Surface {
  ColorARGB color;
  ColorARGB passing{};  // of its transparency layer
};

TEST_F(LayerCapture, PutsLaterPassesBehind) {
  enum Transparency { none, shared, own };
  constexpr int32_t kTransmission = 9;
  constexpr ColorARGB kOpaque{255, 0, 0, 0}, kGlass{255, 128, 0, 255};
  const struct {
    const char* name;
    LayerDesc desc;
    Transparency transparency;
    Surface front, behind, both;
  } cases[] = {
      {"opaque hides", {.type = kColor}, none, {{255, 9, 9, 9}}, {{255, 50, 50, 50}}, {{255, 9, 9, 9}}},
      {"empty shows", {.type = kColor}, none, {{0, 9, 9, 9}}, {{3, 50, 60, 70}}, {{255, 50, 60, 70}}},
      {"half hides half",
       {.type = kColor},
       none,
       {{51, 100, 0, 200}},
       {{255, 200, 100, 0}},
       {{255, 180, 80, 40}}},
      {"nothing behind", {.type = kColor}, none, {{0, 0, 0, 0}}, {{0, 0, 0, 0}}, {{0, 0, 0, 0}}},
      {"transmission",
       {.type = kColor, .channel = kTransmission},
       none,
       {{255, 128, 0, 255}},
       {{255, 128, 255, 64}},
       {{255, 64, 0, 63}}},
      {"light",
       {.flags = kAdditive, .type = kColor},
       none,
       {{90, 100, 0, 200}},
       {{255, 50, 60, 70}},
       {{90, 150, 60, 255}}},
      {"light behind other sets",
       {.flags = kAdditive, .type = kColor},
       none,
       {{0, 0, 0, 0}},
       {{200, 50, 60, 70}},
       {{200, 50, 60, 70}}},
      {"opaque colour",
       {.type = kOpaqueColor},
       none,
       {{255, 100, 0, 200}},
       {{255, 50, 60, 70}},
       {{255, 150, 60, 255}}},
      {"own glass",
       {.flags = kOwnTransparency, .type = kColor},
       own,
       {{255, 10, 20, 30}, kGlass},
       {{255, 99, 100, 101}, {255, 255, 255, 128}},
       {{255, 60, 20, 131}, {255, 128, 0, 128}}},
      {"own opaque glass",
       {.flags = kOwnTransparency, .type = kOpaqueColor},
       own,
       {{255, 10, 20, 30}, kGlass},
       {{255, 99, 100, 101}, kOpaque},
       {{255, 60, 20, 131}, kOpaque}},
      {"shared glass",
       {.type = kOpaqueColor},
       shared,
       {{255, 10, 20, 30}, kGlass},
       {{255, 99, 100, 101}, kOpaque},
       {{255, 60, 20, 131}, kOpaque}},
      {"light through glass",
       {.flags = kAdditive, .type = kColor},
       shared,
       {{90, 100, 0, 200}, kGlass},
       {{255, 50, 60, 70}, kOpaque},
       {{90, 125, 0, 255}, kOpaque}},
      {"mean by opacity",
       {.type = kColor},
       shared,
       {{90, 100, 100, 100}, {255, 204, 0, 255}},
       {{255, 40, 40, 40}, {255, 51, 255, 0}},
       {{90, 52, 100, 40}, {255, 40, 0, 0}}},
      {"bytes stay", {.type = kFourBytes}, none, {{1, 2, 3, 4}}, {{5, 6, 7, 8}}, {{1, 2, 3, 4}}},
      {"blank bytes go",
       {.type = kFourBytes, .defaultValue = {1, 2, 3, 4}},
       none,
       {{1, 2, 3, 4}},
       {{5, 6, 7, 8}},
       {{5, 6, 7, 8}}},
      {"first pass only",
       {.flags = kKeepsFirstPass, .type = kColor},
       none,
       {{0, 9, 9, 9}},
       {{255, 50, 50, 50}},
       {{0, 9, 9, 9}}},
  };
  for (const auto& [name, desc, transparency, front, behind, both] : cases) {
    SCOPED_TRACE(name);
    Renew();
    const LayerId id = Add(desc);
    const uint32_t flags = transparency == own ? kKeepsFirstPass : 0u;
    const LayerId glass =
        transparency == none ? 0 : Add({.flags = flags, .type = kColor, .channel = kTransmission});
    FindLayer(id)->transparencyLayer = glass;
    ASSERT_TRUE(LayOutRecords());
    BeginBand(0, 0, 8, 8);
    const auto show = [&](const Surface& surface) {
      BeginSample();
      if (desc.type == kFourBytes) {
        SetValue(id, surface.color);
      } else {
        SetColor(id, surface.color);
      }
      if (glass) SetColor(glass, surface.passing);
      Capture(2, 2);
    };
    show(front);
    BeginPass(2);
    show(behind);
    EXPECT_EQ(StoredColor(id, 2, 2), both.color);
    if (glass) {
      EXPECT_EQ(StoredColor(glass, 2, 2), both.passing);
    }
  }
}

// Each pass adds a bit of its own.
TEST_F(LayerCapture, WritesInThePassesOfTheLayer) {
  const struct {
    uint32_t flags, first, last;
    uint8_t passes;
  } cases[] = {{0, 0, 0, 0b1111},
               {0, 1, 1, 0b0001},
               {0, 2, 0, 0b1110},
               {0, 2, 3, 0b0110},
               {0, 4, 4, 0b1000},
               {0, 5, 0, 0b0000},
               {kKeepsFirstPass, 0, 0, 0b0001},
               {kKeepsFirstPass, 2, 0, 0b0010}};
  LayerId id = 0;
  for (const auto& [flags, first, last, passes] : cases)
    id = Add({.flags = flags, .type = kOpaqueColor, .firstPass = first, .lastPass = last});
  const LayerId firstId = id - LayerId(std::size(cases)) + 1;
  ASSERT_TRUE(LayOutRecords());
  BeginBand(0, 0, 8, 8);
  for (int32_t pass = 1; pass <= 4; ++pass) {
    BeginPass(pass);
    BeginSample();
    for (id = firstId; FindLayer(id); ++id) SetColor(id, {0, uint8_t(1 << (pass - 1)), 0, 0});
    Capture(0, 0);
  }
  id = firstId;
  for (const auto& [flags, first, last, passes] : cases)
    EXPECT_EQ(StoredColor(id++, 0, 0).red, passes) << flags << ' ' << first << ' ' << last;
}

// ---- Pages ----

// Against a map of what was captured, also with a single frame in memory.
TEST_F(LayerCapture, KeepsEachPlaceHoweverLittleMemoryThereIs) {
  for (const uint64_t heapBudget : {200'000u, 2'000'000u}) {
    for (const uint32_t size : {1u, 12u, 500u, 9000u, 16384u}) {
      SCOPED_TRACE(size);
      Renew(heapBudget);
      const LayerId id = AddRaw(size);
      ASSERT_TRUE(LayOutRecords());
      std::map<std::pair<int32_t, int32_t>, uint8_t> expected;
      for (const int32_t top : {-20, -10}) {  // bands overlap, and each begins anew
        BeginBand(-40, top, 33, top + 21);
        expected.clear();
        for (int i = 0; i < 2000; ++i) {
          const int32_t column = -40 + int32_t(random() % 73), row = top + int32_t(random() % 21);
          const auto value = uint8_t(random());
          BeginSample();
          SetValue(id, value);
          Capture(column, row);
          expected[{column, row}] = value;
        }
        for (int32_t row = top; row < top + 21; ++row) {
          for (int32_t column = -40; column < 33; ++column) {
            ASSERT_EQ(uint8_t(Stored(id, column, row)[0]), (expected[{column, row}])) << column << ' ' << row;
          }
        }
      }
      EXPECT_FALSE(errors.AbortFlag);
    }
  }
}

TEST_F(LayerCapture, StopsWhenThereIsNoMemoryForPages) {
  Renew(200'000);
  const LayerId id = AddRaw(9000);
  ASSERT_TRUE(LayOutRecords());
  BeginBand(0, 0, 10'000, 10'000);
  EXPECT_TRUE(errors.AbortFlag);
  BeginSample();
  SetValue(id, 1);
  Capture(5, 5);
  LayrCaptureSpan(6, 5);
  EXPECT_EQ(StoredLayerRecord(sample), nullptr);
}

}  // namespace
}  // namespace engine
