#include "engine/output/layers/layer_sets.h"

#include "common/four_char_code.h"
#include "engine/output/layers/layer_capture.h"
#include "engine/output/layers/layer_file.h"
#include "engine/output/layers/layer_pages.h"
#include "engine/output/layers/layer_store.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/group_map_chunks.h"
#include "engine/shading/layer_samples.h"

// The block: 'layr', flags, the reference of the document, and perhaps a count of sets. Each has a name, a
// count of shaders, and these as groups have them.
namespace engine {

constexpr uint32_t kTag = FourCC("LAYR");

// ---- ReadLayersChunk ----

static int32_t ReadCount() {
  const auto count = int32_t(BfioReadLong(control.file));
  if (count < 0) ReportOutOfMemory(kTag, 22, 0);
  return count;
}

static void ReadShaders(GroupRec& shaders) {
  const int32_t count = ReadCount();
  for (int32_t i = 0; i < count && CheckHostCallback(); ++i) {
    if (BfioReadLong(control.file) != FourCC("SHAD")) return ReportOutOfMemory(kTag, 22, 0);
    GrprReadShader(&shaders);
  }
}

static void ReadSets() {
  const int32_t count = ReadCount();
  for (int32_t i = 0; i < count && CheckHostCallback(); ++i) {
    const LayerSetRec set = {.name = BfioReadPString(control.file), .shaders = GrprNewUnlistedGroup()};
    if (!set.shaders) return;
    if (!layerSets.Append(set)) return ReportOutOfMemory(kTag, 22, sizeof set);
    ReadShaders(*set.shaders);
  }
}

static char* PathText(const FileSpec* file) {
  constexpr int kPath = 0;
  int32_t length = 0;
  AnioGetPathText(file, kPath, nullptr, &length);
  auto* text = static_cast<char*>(EngineAlloc(uint64_t(length)));
  if (text) {
    AnioGetPathText(file, kPath, text, &length);
  } else {
    ReportOutOfMemory(kTag, 22, uint64_t(length));
  }
  return text;
}

void ReadLayersChunk() {
  enum Flag : uint32_t { kWritesDocument = 1 << 0, kHasSets = 1 << 1 };
  if (BfioPeekLong(control.file) != FourCC("layr")) return;
  BfioSkip(control.file, 4);
  const uint32_t flags = BfioReadLong(control.file);
  const uint32_t reference = BfioReadLong(control.file);
  if (errors.AbortFlag) return;

  AnioResolveReference(control.file, reference, &layerStore.document);
  if (!layerStore.document) return;
  layerStore.documentPath = PathText(layerStore.document);
  if (!(flags & kWritesDocument)) {
    AnioFreeFileSpec(layerStore.document);
    layerStore.document = nullptr;
  }
  if (errors.AbortFlag) return;
  if (flags & kHasSets) {
    ReadSets();
  } else {
    layerStore.isActive = AppendToLayerFile();
  }
}

// ---- LayrEndRun ----

static void FreeSet(LayerSetRec& set) {
  while (set.shaders && set.shaders->maps) {
    MapListEntry* shader = set.shaders->maps;
    set.shaders->maps = shader->next;
    sceneServices.shader.free(shader);
  }
  EngineFree(set.shaders);
  set.members.Free();
}

void LayrEndRun() {
  layerSamples = LayerSamples();
  CloseLayerFile();
  FreeLayerRecords();
  FreeLayerPages();
  FreeLayerStore();
  for (LayerSetRec& set : layerSets) FreeSet(set);
  layerSets.Free();
}

}  // namespace engine
