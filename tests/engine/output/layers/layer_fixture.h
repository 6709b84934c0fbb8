#pragma once

#include <string>
#include <vector>

#include "engine/output/layers/layer_sets.h"
#include "engine/output/layers/layer_store.h"
#include "tests/engine/frame/scene_fixture.h"
#include "tests/plugins/test_layers.h"

// Scenes of triangles that show in layers.
class LayerTest : public SceneTest {
 protected:
  LayerTest() { scene.layers = scene_writer::RenderLayers{.document = "layers.psd"}; }

  void AddSet(const std::string& name, const std::vector<TestLayer>& layers) {
    scene.layers->sets.push_back({name, {ShaderOf(layers)}});
  }
  static scene_writer::Shader ShaderOf(const std::vector<TestLayer>& layers) {
    return {.library = TEST_PLUGINS "/test_layers.shd", .parameters = StoredLayers(layers)};
  }

  scene_writer::Group& AddGroup(const std::string& name, const std::vector<uint32_t>& sets,
                                uint8_t opacity = 255) {
    scene.groups.push_back({.geometry = "scene.geo",
                            .box = {{-1, -1, 1}, {1, 1, 20}},
                            .formOffset = AddTriangle(5),
                            .surface = scene_writer::Surface{.opacity = opacity},
                            .name = name,
                            .layerSets = sets});
    return scene.groups.back();
  }

  // Each folder as "name: layer, layer".
  static std::vector<std::string> Folders() {
    std::vector<std::string> texts;
    for (const engine::LayerFolderRec& folder : engine::layerStore.folders) {
      std::string text(folder.name.View());
      for (const engine::LayerRec& layer : folder.layers) {
        text += &layer == folder.layers.begin() ? ": " : ", ";
        text += layer.desc.name.View();
      }
      texts.push_back(text);
    }
    return texts;
  }
};
