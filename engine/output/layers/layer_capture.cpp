#include "engine/output/layers/layer_capture.h"

#include <algorithm>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/output/layers/layer_channels.h"
#include "engine/output/layers/layer_merging.h"
#include "engine/output/layers/layer_pages.h"
#include "engine/output/layers/layer_slabs.h"
#include "engine/runtime/color_math.h"
#include "engine/shading/layer_samples.h"

namespace engine {
namespace {

constexpr uint32_t kTag = FourCC("LAYR");

// What a layer, or a mask among its bits, does for each sample of its set.
struct LayerValue {
  const LayerRec* layer;
  uint32_t offset;  // of a mask: the byte with its bit
};

// The channels of one sample, each evaluated when a layer first needs it.
struct ChannelValues {
  AlphaColor values[LayerSamples::kSlots];
  uint32_t known = 0, present = 0;  // a bit for each

  const AlphaColor* Find(int32_t channel, const ShadingSampleRec& sample) {
    if (channel <= 0 || channel >= LayerSamples::kSlots) return nullptr;
    const uint32_t bit = 1u << channel;
    if (!(known & bit) && EvaluateLayerChannel(channel, sample, values[channel])) present |= bit;
    known |= bit;
    return present & bit ? &values[channel] : nullptr;
  }
};

struct LayerCapture {
  // What one pass has to do for the samples of a set.
  struct Folder {
    const LayerFolderRec* folder;
    int64_t firstValue, endValue, firstMerge, endMerge;
  };
  GrowArray<Folder> folders;
  GrowArray<LayerValue> values;
  GrowArray<LayerMerge> merges;

  // What the last sample has in its sets, and its place's record before and after taking that.
  uint8_t* record = nullptr;
  bool hasSample = false;
  ChannelValues channels;
};
LayerCapture capture;

}  // namespace

// ---- A pass ----

static bool AddValue(const LayerRec& layer, uint32_t pass) {
  if (layer.Size() > 0) {
    const bool isWritten = layer.desc.type == LayerDesc::kMasks || IsInPass(layer, pass);
    return !isWritten || capture.values.Append({&layer, layer.offset});
  }
  const LayerRec* bits = layer.desc.type == LayerDesc::kMasks ? FindLayer(layer.desc.bits) : nullptr;
  if (!bits || layer.bit / 8 >= bits->Size()) return true;
  return capture.values.Append({&layer, bits->offset + layer.bit / 8});
}

static bool AddMerge(const LayerRec& layer, int64_t firstOfFolder, uint32_t pass) {
  auto& merges = capture.merges;
  const LayerMerge merge = LayerMergeInPass(layer, pass);
  if (layer.Size() == 0 || !merge.put) return true;
  return (merges.count > firstOfFolder && (merges.end() - 1)->Join(merge)) || merges.Append(merge);
}

static bool PlanFolder(const LayerFolderRec& folder, uint32_t pass) {
  const int64_t firstValue = capture.values.count, firstMerge = capture.merges.count;
  for (const LayerRec& layer : folder.layers) {
    if (!AddValue(layer, pass) || !AddMerge(layer, firstMerge, pass)) return false;
  }
  return capture.folders.Append(
      {&folder, firstValue, capture.values.count, firstMerge, capture.merges.count});
}

static bool PlanPass(uint32_t pass) {
  capture.folders.count = capture.values.count = capture.merges.count = 0;
  if (!capture.record)
    capture.record = static_cast<uint8_t*>(EngineAlloc(3 * uint64_t{layerStore.recordSize}));
  bool isPlanned = capture.record;
  for (const LayerFolderRec& folder : layerStore.folders) isPlanned = isPlanned && PlanFolder(folder, pass);
  if (!isPlanned) ReportOutOfMemory(kTag, 1, layerStore.recordSize);
  return isPlanned;
}

void LayrCaptureBand(BandRec& band, int32_t pass, bool before, bool isLast) {
  if (before && layerStore.recordSize > 0) {
    capture.hasSample = false;
    if (pass == 0 && !BeginLayerPages(band.sampleRect)) return;
    if (!PlanPass(uint32_t(pass) + 1)) return FreeLayerPages();
  }
  CallSlabShaders(band, pass, before, isLast);
}

// ---- A sample ----

bool FolderTakesLight(int64_t folder, int32_t column, int32_t row) {
  if (!HasLayerPages()) return false;
  const uint8_t* stored = LayerRecordAt(column, row);
  const LayerCapture::Folder& plan = capture.folders[folder];
  const LayerMerge* merges = capture.merges.begin();
  return std::any_of(merges + plan.firstMerge, merges + plan.endMerge,
                     [=](const LayerMerge& merge) { return merge.TakesLight(stored); });
}

void BeginLayerSample() { capture.hasSample = false; }

static uint8_t ToByte(float value) { return uint8_t(LimitFraction(value) * 255); }

static void PutValue(const LayerRec& layer, const AlphaColor& value, uint8_t* bytes) {
  const bool isColor = IsColor(layer);
  if (!isColor && !IsOpaqueColor(layer)) {
    std::memcpy(bytes, &value, layer.Size());
    return;
  }
  if (isColor) *bytes++ = ToByte(value.alpha);
  *bytes++ = ToByte(value.color.red);
  *bytes++ = ToByte(value.color.green);
  *bytes = ToByte(value.color.blue);
}

static void FindValue(const LayerRec& layer, const ShadingSampleRec& sample) {
  uint8_t* bytes = capture.record + layer.offset;
  if (layer.Size() > sizeof(AlphaColor)) {
    const uint8_t* value = layer.hasValue ? layer.value : layerStore.blankRecord + layer.offset;
    std::memcpy(bytes, value, layer.Size());
  } else if (layer.hasValue) {
    AlphaColor value;
    std::memcpy(&value, layer.value, sizeof value);
    PutValue(layer, value, bytes);
  } else if (const AlphaColor* value = capture.channels.Find(layer.desc.channel, sample)) {
    PutValue(layer, *value, bytes);
  } else {
    std::memcpy(bytes, layerStore.blankRecord + layer.offset, layer.Size());
  }
}

static void BuildRecord(const ShadingSampleRec& sample) {
  capture.channels.known = capture.channels.present = 0;
  for (const LayerCapture::Folder& folder : capture.folders) {
    if (!folder.folder->isTouched) continue;
    for (int64_t i = folder.firstValue; i < folder.endValue; ++i) {
      const auto& [layer, offset] = capture.values[i];
      if (layer->desc.type != LayerDesc::kMasks) {
        FindValue(*layer, sample);
      } else if (layer->Size() > 0) {
        std::memset(capture.record + offset, 0, layer->Size());  // its masks follow
      } else if (!layer->group || layer->group == sample.group) {
        capture.record[offset] |= uint8_t(1 << layer->bit % 8);
      }
    }
  }
}

static void Merge(uint8_t* stored) {
  for (const LayerCapture::Folder& folder : capture.folders) {
    if (!folder.folder->isTouched) continue;
    for (int64_t i = folder.firstMerge; i < folder.endMerge; ++i) capture.merges[i](stored, capture.record);
  }
}

// Most places that show one sample had the same before.
static void StoreRecord(int32_t column, int32_t row, bool isRepeated) {
  uint8_t* const stored = LayerRecordForWrite(column, row);
  uint8_t* const before = capture.record + layerStore.recordSize;
  uint8_t* const after = before + layerStore.recordSize;
  if (isRepeated && std::memcmp(stored, before, layerStore.recordSize) == 0) {
    std::memcpy(stored, after, layerStore.recordSize);
    return;
  }
  std::memcpy(before, stored, layerStore.recordSize);
  Merge(stored);
  std::memcpy(after, stored, layerStore.recordSize);
}

void CaptureLayerSample(const ShadingSampleRec& sample) {
  if (!HasLayerPages()) return;
  BuildRecord(sample);
  capture.hasSample = true;
  StoreRecord(sample.sampleColumn, sample.sampleRow, false);
}

void LayrCaptureSpan(int32_t column, int32_t row) {
  if (capture.hasSample && HasLayerPages()) StoreRecord(column, row, true);
}

const uint8_t* StoredLayerRecord(const ShadingSampleRec& sample) {
  return HasLayerPages() ? LayerRecordAt(sample.sampleColumn, sample.sampleRow) : nullptr;
}

// ---- The end ----

void FreeLayerRecords() {
  capture.folders.Free();
  capture.values.Free();
  capture.merges.Free();
  EngineFree(capture.record);
  capture = LayerCapture();
  FreeLayerPages();
}

}  // namespace engine
