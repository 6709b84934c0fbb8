#include "engine/output/layers/layer_definitions.h"

#include "engine/runtime/frame_state.h"
#include "engine/scene/record_stores.h"
#include "tests/engine/output/layers/layer_fixture.h"

using namespace engine;

class LayerDefinitions : public LayerTest {
 protected:
  using Texts = std::vector<std::string>;

  static LayerDesc Named(const char* name, LayerDesc desc) {
    desc.name = LayerNamed(name);
    return desc;
  }
  static LayerDesc Masks(const char* name, uint32_t count) {
    return Named(name, {.flags = LayerDesc::kImage, .type = LayerDesc::kMasks, .size = count});
  }
  static LayerDesc Color(const char* name, int32_t channel, uint32_t flags = LayerDesc::kImage) {
    return Named(name, {.flags = flags, .type = LayerDesc::kColor, .channel = channel});
  }
};

TEST_F(LayerDefinitions, MakeAFolderForEachSet) {
  AddSet("Light", {{Color("Diffuse", LayerDesc::kLight)}, {Color("Shine", LayerDesc::kHighlights)}});
  scene.layers->sets.push_back({"Nothing"});
  AddSet("Depth", {{Named("Raw", {.flags = LayerDesc::kPostProcessed, .type = 7, .size = 100})}});
  AddGroup("a", {0, 2});
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_TRUE(AllRead());
  EXPECT_EQ(Folders(), (Texts{"Light: Diffuse, Shine", "Depth: Raw"}));
  ASSERT_TRUE(FindLayer(0x00020001));
  EXPECT_EQ(FindLayer(0x00020001)->Size(), 100u);
  EXPECT_EQ(layerStore.recordSize, 108u);
  EXPECT_EQ(FindLayer(0x00010002)->shader, layerSets[0].shaders->maps);

  RfrmCleanupFrame();
  EXPECT_FALSE(layerStore.isActive || layerStore.folders.count || layerSets.count);
}

TEST_F(LayerDefinitions, GiveEachGroupItsMask) {
  struct Case {
    uint32_t count;
    std::string pattern;
    Texts folder;
    uint32_t bytes;
  };
  const std::string longName(60, 'x');
  const Case cases[] = {
      {3, "<#>", {"All: <#>, <ant>, <bee>, <cat>"}, 1},
      {9, "plain", {"All: plain, plain, plain, plain, plain, plain"}, 1},
      {0, "# and #", {"All: # and #, All and #"}, 1},
      {1, longName + "#", {"All: " + longName + "#, " + longName + "ant"}, 1},
      {1, "#" + longName, {"All: #" + longName + ", ant" + longName}, 1},
  };
  for (const char* name : {"ant", "bee", "cat", "dog", "eel"}) AddGroup(name, {0, 7});
  for (const Case& test : cases) {
    SCOPED_TRACE(test.pattern);
    scene.layers->sets.clear();
    AddSet("All", {{Masks(test.pattern.c_str(), test.count)}});
    Load();
    EXPECT_EQ(Error(), "");
    EXPECT_EQ(Folders(), test.folder);
    EXPECT_EQ(layerStore.recordSize, test.bytes);
    const auto& layers = layerStore.folders[0].layers;
    EXPECT_EQ(layers[1].desc.bits, layers[0].desc.id);
    EXPECT_EQ(layers[1].group, test.count ? groups.first : nullptr);
  }
}

// Groups that show nothing leave the frame before it is rendered, when the masks are already there.
TEST_F(LayerDefinitions, ForgetGroupsThatLeaveTheFrame) {
  scene.settings.quality |= scene_writer::kTransparency;
  AddSet("All", {{Masks("#", 9)}});
  AddGroup("seen", {0, 0});
  AddGroup("unseen", {0, 0}, 0);
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(Folders(), Texts{"All: #, seen, seen, unseen, unseen"});
  const auto& layers = layerStore.folders[0].layers;
  EXPECT_EQ(layers[2].group, groups.first);
  for (const int place : {3, 4}) EXPECT_TRUE(layers[place].group && layers[place].group != groups.first);
  EXPECT_EQ(layerSets[0].members.count, 2);
}

TEST_F(LayerDefinitions, NumberFoldersWithoutAName) {
  AddSet("One", {{Color("a", LayerDesc::kLight)}});
  AddSet("", {{Color("b", LayerDesc::kLight)}});
  Load();
  EXPECT_EQ(Folders(), (Texts{"One: a", "Set #2: b"}));
}

TEST_F(LayerDefinitions, ShareWhatSurfacesLetThrough) {
  constexpr uint32_t kAdds = LayerDesc::kImage | LayerDesc::kAdditive;
  LayerDesc late = Color("late", LayerDesc::kLight, kAdds);
  late.firstPass = 2;
  AddSet("One", {{Color("plain", LayerDesc::kPicture)},
                 {Color("light", LayerDesc::kLight, kAdds)},
                 {Color("own", LayerDesc::kNoChannel, LayerDesc::kOwnTransparency)},
                 {late},
                 {Color("shine", LayerDesc::kHighlights, kAdds)}});
  AddSet("Two", {{Color("set", LayerDesc::kNoChannel)}});
  AddGroup("a", {0});

  Load();  // nothing lies behind opaque groups
  EXPECT_EQ(Folders(), (Texts{"One: plain, light, own, Transparency, late, shine", "Two: set"}));
  EXPECT_FALSE(groups.first->flags & kGroupTransparencyPass);

  scene.settings.quality |= scene_writer::kTransparency;
  Load();
  EXPECT_EQ(Error(), "");
  EXPECT_EQ(Folders(), (Texts{"One: plain, light, own, Transparency, late, shine, Transparency, Transparency",
                              "Two: set, Transparency"}));
  std::vector<uint32_t> shared;
  for (const LayerRec& layer : layerStore.folders[0].layers) shared.push_back(layer.transparencyLayer);
  EXPECT_EQ(shared, (std::vector<uint32_t>{0, 0x10007, 0x10004, 0, 0x10008, 0x10007, 0, 0}));
  EXPECT_EQ(FindLayer(0x10008)->desc.firstPass, 2u);
  EXPECT_TRUE(FindLayer(0x10004)->Has(LayerDesc::kKeepsFirstPass));
  EXPECT_FALSE(FindLayer(0x10007)->Has(LayerDesc::kKeepsFirstPass));

  EXPECT_EQ(groups.first->flags & (kGroupTransparencyPass | kGroupTransparent), kGroupTransparencyPass);
  EXPECT_TRUE(frame.layeredSamples);
  ForEachRecord<FacetRec>(groups.first->facets, [](const FacetRec& facet) {
    EXPECT_TRUE(facet.flags & kFacetTransparent);
    return true;
  });
}

TEST_F(LayerDefinitions, StayOutOfFramesWithoutSamples) {
  constexpr uint32_t kLines = 0, kNoShaders = 1u << 31;
  AddSet("All", {{Color("a", LayerDesc::kPicture)}});
  AddGroup("a", {0});
  const uint32_t normal = scene.settings.flags;
  for (const uint32_t flags : {kLines, uint32_t{scene_writer::kDepthPicture}, normal | kNoShaders}) {
    scene.settings.flags = flags;
    Load();
    EXPECT_EQ(Error(), "") << flags;
    EXPECT_TRUE(AllRead());
    EXPECT_EQ(layerStore.folders.count, 0) << flags;
    EXPECT_FALSE(LayrIsActive());
  }
}

// Nothing is added for a description that makes no sense, and its shader gives up.
TEST_F(LayerDefinitions, AreRefusedWhenTheyMakeNoSense) {
  const LayerDesc refused[] = {
      {.flags = LayerDesc::kImage, .type = LayerDesc::kPlainByte},
      {.flags = LayerDesc::kImageWithMasks, .type = LayerDesc::kVector},
      {.flags = LayerDesc::kEmpty, .type = LayerDesc::kColor},
  };
  AddGroup("a", {0});
  for (const LayerDesc& desc : refused) {
    scene.layers->sets.clear();
    AddSet("All", {{desc}, {Color("a", LayerDesc::kPicture)}});
    Load();
    EXPECT_EQ(Error(), "");
    EXPECT_EQ(layerStore.folders.count, 0);
    EXPECT_FALSE(LayrIsActive());
  }
}

// Where a shader looks for what others of its set have defined.
TEST_F(LayerDefinitions, ShowShadersWhatTheirSetHas) {
  AddSet("All", {{Color("a", 1)}, {Color("b", 2)}});
  scene.layers->sets[0].shaders.push_back(ShaderOf({{Color("c", 3)}}));
  AddGroup("a", {0});
  Load();
  static std::string seen;
  static int32_t last;
  seen = {};
  auto& second = static_cast<ShaderRec&>(*layerSets[0].shaders->maps->next);
  static ShaderModule looking;  // finishes the shader after the test
  looking = *second.module;
  looking.initLayers = [](plugin_protocol::InitLayersRecord* record) {
    LayerDesc desc = {.firstPass = 9};
    for (last = record->getLayer(&desc); last == 0; last = record->getLayer(&desc)) {
      seen += std::string(desc.name.View()) + std::to_string(desc.firstPass);
    }
    return 0;
  };
  second.module = &looking;
  EXPECT_TRUE(DefineLayers(layerSets[0]));
  EXPECT_EQ(seen, "a9b9c9a9b9");  // the first shader has defined its layers once more
  EXPECT_EQ(last, -1);
}
