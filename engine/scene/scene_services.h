#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

// What a scene asks of the floors above while it is loaded: maps, shaders, render layers and shading. One
// function fills all of it in, ConnectScene.
namespace engine {

struct SceneServices {
  // Adds a layer to the group's list, or renews an existing one. Reflection maps have no attributes.
  void (*readMapLayer)(GroupRec*, const MapRec&, const MapOptionRec&, const AttributeRec*,
                       MapListEntry*) = nullptr;
  ToneCurveRec* (*readToneCurve)() = nullptr;
  void (*createShader)(GroupRec*, const ShaderHeaderRec&, uint8_t* parameterBlocks, const Vec3& boxFade,
                       uint32_t blend) = nullptr;

  struct EntryServices {
    // Adds to the group's map flags, feature flags and channels what the entry asks for.
    void (*addGroupFlags)(const MapListEntry*, GroupRec*) = nullptr;
    MapListEntry* (*copy)(const MapListEntry*) = nullptr;  // with the files that it holds
    void (*free)(MapListEntry*) = nullptr;
  };
  EntryServices layer, shader;
  const EntryServices& For(const MapListEntry* entry) const {
    return entry->kind == MapListEntry::kShader ? shader : layer;
  }

  void (*readRenderLayers)(GroupRec*) = nullptr;
  void (*copyRenderLayers)(GroupRec*, const GroupLayerList*) = nullptr;
  void (*freeRenderLayers)(GroupRec*) = nullptr;
  void (*keepNameInRenderLayers)(const GroupRec&) = nullptr;  // when a group is dropped

  // Which way texture coordinates grow, for bumps. From all facets, before some are hidden.
  void (*buildBumpFrames)(GroupRec&) = nullptr;

  // Facets at a low rendering level get one colour each, before they are hidden or shown.
  void (*shadeFlat)(GroupRec&, FacetRec&) = nullptr;
};
inline SceneServices sceneServices;

}  // namespace engine
