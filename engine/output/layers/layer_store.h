#pragma once

#include "common/pstring.h"
#include "engine/plugins/protocol/layer_protocol.h"
#include "engine/runtime/growable_array.h"
#include "engine/runtime/math_types.h"

// The layers of a frame, as their shaders have defined them. Those of a set make a folder, and a group of the
// document. Errors carry the tag 'LAYR'; layers that can't be had stop the run as if memory were missing.
namespace engine {

struct FileSpec;
struct GroupRec;
struct ShaderRec;

using plugin_protocol::LayerDesc;

// A piece of a layer's image in the layer file.
struct ImageChunkDesc {
  static constexpr uint32_t kWholePixels = 255;  // bare words instead of one channel

  Rect rect;             // in pixels of the picture
  uint32_t channel = 0;  // 0 alpha, 1 red, 2 green, 3 blue, or kWholePixels
  int64_t offset = 0, length = 0;
};

struct LayerRec {
  LayerDesc desc;                  // with the bytes that the layer takes as its size
  uint32_t offset = 0;             // in the record of a sample
  uint32_t transparencyLayer = 0;  // id of the layer that says how much passes, 0 for none
  ShaderRec* shader = nullptr;     // null for the engine's own layers

  // What a shader has set for the sample being shaded, of 16 bytes at least.
  uint8_t* value = nullptr;
  bool hasValue = false;

  // Of a mask: its place among the bits of the layer that holds it.
  uint32_t bit = 0;
  const GroupRec* group = nullptr;  // null for all groups of the set

  GrowArray<ImageChunkDesc> pieces = {};

  uint32_t Size() const { return desc.size; }
  bool Has(uint32_t anyOf) const { return desc.flags & anyOf; }
};

struct LayerFolderRec {
  enum Kind : uint32_t { kOfSet = 0, kGlows = 1u << 2, kBlur = 1u << 3 };

  PString name = {};
  Kind kind = kOfSet;
  GrowArray<LayerRec> layers = {};
  bool isTouched = false;  // by the sample being shaded
};

struct LayerStore {
  bool isActive = false;  // the frame or command makes layers
  GrowArray<LayerFolderRec> folders;
  uint32_t recordSize = 0;         // bytes that a sample has in all layers
  uint8_t* blankRecord = nullptr;  // of a sample without surfaces
  FileSpec* document = nullptr;    // null when none is written now
  char* documentPath = nullptr;
};
inline LayerStore layerStore;

inline bool LayrIsActive() { return layerStore.isActive; }

// ---- Making layers ----

LayerFolderRec* NewLayerFolder(const PString& name, LayerFolderRec::Kind kind = LayerFolderRec::kOfSet);

bool IsSoundLayer(const LayerDesc& desc);  // its flags fit its type

// Null when the description makes no sense. The folder's layers may move; the description gets the layer's
// id.
LayerRec* AddLayer(LayerFolderRec& folder, LayerDesc& desc, ShaderRec* shader = nullptr);

LayerRec* FindLayer(plugin_protocol::LayerId id);  // null for an id of no layer

LayerRec* FolderMask(LayerFolderRec& folder);  // null for a folder without one

bool LayOutRecords();  // once all layers are there: gives each its place in the record of a sample
void FreeLayerStore();

}  // namespace engine
