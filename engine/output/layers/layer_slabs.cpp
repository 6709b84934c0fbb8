#include "engine/output/layers/layer_slabs.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "common/four_char_code.h"
#include "engine/output/layers/layer_pages.h"
#include "engine/output/layers/layer_sets.h"
#include "engine/output/layers/layer_view.h"
#include "engine/runtime/error_state.h"
#include "engine/shading/shaders/shader_state.h"

namespace engine {

using plugin_protocol::LayerId;
using plugin_protocol::LayerRect;
using plugin_protocol::SlabLayersRecord;

// ---- Layers of a rectangle ----

namespace {

// Bytes of a record that lie side by side in the caller's values too.
struct RecordPiece {
  uint32_t offset, size;
};

struct SlabLayers {
  GrowArray<RecordPiece> pieces;
  int64_t size = 0;  // of all pieces

  ~SlabLayers() { pieces.Free(); }

  // False for a layer that does not exist, or without memory.
  bool Add(LayerId id) {
    const LayerRec* layer = FindLayer(id);
    if (!layer) return false;
    size += layer->Size();
    RecordPiece* last = pieces.count > 0 ? pieces.end() - 1 : nullptr;
    if (!last || last->offset + last->size != layer->offset)
      return pieces.Append({layer->offset, layer->Size()});
    last->size += layer->Size();
    return true;
  }
};

bool IsInBand(const LayerRect& part) {
  const Rect& band = layerPages.band;
  return part.left >= band.left && part.top >= band.top && part.right <= band.right &&
         part.bottom <= band.bottom && part.left <= part.right && part.top <= part.bottom &&
         part.width >= int64_t(part.right) - part.left;
}

// `copy` moves one piece between a record and its place among the values.
template <class PageBytes, class Copy>
int32_t CopyLayers(const LayerRect* part, int32_t count, const LayerId* ids, void* values,
                   PageBytes pageBytes, Copy copy) {
  if (errors.AbortFlag || !HasLayerPages()) return -1;
  if (!part || !IsInBand(*part) || count < 0 || (count > 0 && !(ids && values))) return -1;
  SlabLayers layers;
  if (!std::all_of(ids, ids + count, [&](LayerId id) { return layers.Add(id); })) return -1;

  const auto copyPage = [&](const Rect& samples, int32_t page) {
    auto* const bytes = pageBytes(page);
    for (int32_t row = samples.top; row < samples.bottom; ++row) {
      auto* record = bytes + PlaceInLayerPage(samples.left, row);
      const int64_t first = int64_t(row - part->top) * part->width + (samples.left - part->left);
      auto* value = static_cast<uint8_t*>(values) + first * layers.size;
      for (int32_t i = 0; i < samples.width; ++i, record += layerStore.recordSize) {
        for (const RecordPiece& piece : layers.pieces) {
          copy(record + piece.offset, value, piece.size);
          value += piece.size;
        }
      }
    }
  };
  Rect samples;
  SetRect(samples, part->left, part->top, part->right, part->bottom);
  return ForEachLayerPage(samples, copyPage) && CheckHostCallback() ? 0 : -2;
}

}  // namespace

int32_t LayrSlabReadCallback(const LayerRect* part, int32_t count, const LayerId* layers, void* values) {
  return CopyLayers(
      part, count, layers, values, LayerPageBytes,
      [](const uint8_t* record, uint8_t* value, uint32_t size) { std::memcpy(value, record, size); });
}

int32_t LayrSlabWriteCallback(const LayerRect* part, int32_t count, const LayerId* layers, void* values) {
  return CopyLayers(
      part, count, layers, values, LayerPageForWrite,
      [](uint8_t* record, const uint8_t* value, uint32_t size) { std::memcpy(record, value, size); });
}

// ---- Calls ----

// Sets of one name are told apart by a number, which a long name makes room for.
static void NameSet(SlabLayersRecord& record, const LayerSetRec& set) {
  int64_t place = 1;
  for (const LayerSetRec* other = layerSets.items; other != &set; ++other) place += other->name == set.name;
  const std::string number = place > 1 ? "(" + std::to_string(place) + ")" : "";
  const size_t room = sizeof record.nameBuffer - 1 - number.size();
  const std::string name = std::string(set.name.View().substr(0, room)) + number;
  std::memcpy(record.nameBuffer, name.c_str(), name.size() + 1);
}

static bool CallSlabShader(ShaderRec& shader, SlabLayersRecord record) {
  record.setName = record.nameBuffer;
  record.instance = shader.call.instance;
  record.libraryPath = AnioGetPath(shader.library);
  const ShaderCallScope scope(shader, nullptr);
  if (CallOutside(shader.module->slabLayers, &record) != 0) ReportOutOfMemory(FourCC("LAYR"), 22, 0);
  return !errors.AbortFlag;
}

void CallSlabShaders(const BandRec& band, int32_t pass, bool before, bool isLast) {
  if (errors.AbortFlag) return;
  SlabLayersRecord record;
  record.view = LayerViewOf(band);
  record.before = before;
  record.pass = uint32_t(pass) | (isLast ? SlabLayersRecord::kLastPass : 0);
  record.documentPath = layerStore.documentPath;
  record.read = LayrSlabReadCallback;
  record.write = LayrSlabWriteCallback;
  for (const LayerSetRec& set : layerSets) {
    NameSet(record, set);
    const auto call = [&](ShaderRec& shader) { return CallSlabShader(shader, record); };
    if (!ForEachLayerShader(set, kShaderReadsSlabs, &ShaderModule::slabLayers, call)) return;
  }
}

}  // namespace engine
