#include "engine/scene/group_chunks.h"

#include <algorithm>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/chunk_readers.h"
#include "engine/scene/deformations/deformation.h"
#include "engine/scene/group_flags.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/group_map_chunks.h"
#include "engine/scene/group_material.h"
#include "engine/scene/scene_services.h"
#include "engine/scene/sized_records.h"

namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("GRPR");

// ---- Records ----

void GrprReadInfo(GroupRec* group, bool compact) {
  GroupInfoRec info;
  GrprReadSizedRecord(info, compact);
  info.transform2 = info.transform3 = info.transform4 = info.transform;
  GrprApplyInfoFlags(group, info);
  GrprApplyInfoRecord(group, info);
  if (group->settings) group->settings->info = info;
}

void GrprReadAttributes(GroupRec* group) {
  AttributeRec attributes;
  GrprReadSizedRecord(attributes);
  GrprApplyAttributes(group, attributes);
  if (group->settings) group->settings->attributes = attributes;
}

void GrprReadBlur(GroupRec* group, bool compact) {
  GroupBlurRec blur;
  GrprReadSizedRecord(blur, compact);
  GrprApplyBlurFlags(group, blur);
  group->previousTransform = blur.transform;
  if (group->settings) group->settings->blur = blur;
}

void GrprReadOutput(GroupRec* group) {
  GrprReadSizedRecord(group->outline);
  GrprApplyOutput(group);
}

// ---- Sets and lists ----

void ReadLightSet(uint8_t*& lightSet) {
  RecordReader in = OpenSizedRecord();
  const uint64_t size = (uint64_t(frame.counters.lights) + 31) / 32 * 4;
  if (size == 0) return;
  if (!lightSet) lightSet = static_cast<uint8_t*>(EngineAlloc(size));
  if (!lightSet) return ReportOutOfMemory(kModule, 4, size);
  std::memset(lightSet, 0, size);
  in.ReadBytes(lightSet, std::min(size, in.Length()));
}

void ReadMorphs(GroupRec* group) {
  const MorphList morphs = GrprReadMorphList(kModule, 5);
  EngineFree(group->morphs);
  group->morphs = morphs.targets;
  group->morphCount = morphs.count;
}

// ---- Deformations ----

DeformationBlock* ReadDeformation(int32_t errorNumber) {
  return reinterpret_cast<DeformationBlock*>(GrprReadDataBlock(kModule, errorNumber).bytes);
}

void ReadBothDeformations(GroupRec* group) {
  FreeDeformations(group);
  group->deformation = ReadDeformation(8);
  if (!group->deformation) return;
  // Patches may follow for each of the two.
  const uint64_t size = HeapBlockSize(group->deformation);
  group->previousDeformation = static_cast<DeformationBlock*>(EngineAlloc(size));
  if (!group->previousDeformation) return ReportOutOfMemory(kModule, 10, size);
  std::memcpy(static_cast<void*>(group->previousDeformation), group->deformation, size);
}

void ReadPreviousDeformation(GroupRec* group) {
  FreePreviousDeformation(group);
  group->previousDeformation = ReadDeformation(13);
}

void PatchDeformation(DeformationBlock* block, int32_t errorNumber) {
  const DataBlock patches = GrprReadDataBlock(kModule, errorNumber);
  const int32_t result = ApplyPatchRecords(block, HeapBlockSize(block), patches);
  if (result != 0) ReportInternalError(kModule, errorNumber + 1, result);
  EngineFree(patches.bytes);
}

// ---- The list ----

struct GroupChunks {
  GroupRec* group;
  int textureMaps = 0, reflectionMaps = 0;
};

constexpr ChunkReader<GroupChunks> kGroupChunks[] = {
    {FourCC("GINF"), [](GroupChunks& chunks) { GrprReadInfo(chunks.group, false); }},
    {FourCC("GIMN"), [](GroupChunks& chunks) { GrprReadInfo(chunks.group, true); }},
    {FourCC("GATR"), [](GroupChunks& chunks) { GrprReadAttributes(chunks.group); }},
    {FourCC("GBLR"), [](GroupChunks& chunks) { GrprReadBlur(chunks.group, false); }},
    {FourCC("GBMN"), [](GroupChunks& chunks) { GrprReadBlur(chunks.group, true); }},
    {FourCC("GOUT"), [](GroupChunks& chunks) { GrprReadOutput(chunks.group); }},
    {FourCC("GLEX"), [](GroupChunks& chunks) { ReadLightSet(chunks.group->excludedLights); }},
    {FourCC("PORT"), [](GroupChunks& chunks) { ReadLightSet(chunks.group->linkedLights); }},
    {FourCC("GLYR"), [](GroupChunks& chunks) { GrprReadSizedRecord(chunks.group->glowGroup); }},
    {FourCC("RADE"),
     [](GroupChunks& chunks) { chunks.group->photonReflectance = BfioReadFloat(control.file); }},
    {FourCC("MORF"), [](GroupChunks& chunks) { ReadMorphs(chunks.group); }},
    {FourCC("TMAP"),
     [](GroupChunks& chunks) { GrprReadTextureMap(chunks.group, false, ++chunks.textureMaps); }},
    {FourCC("TMMN"),
     [](GroupChunks& chunks) { GrprReadTextureMap(chunks.group, true, ++chunks.textureMaps); }},
    {FourCC("RMAP"),
     [](GroupChunks& chunks) { GrprReadReflectionMap(chunks.group, false, ++chunks.reflectionMaps); }},
    {FourCC("RMMN"),
     [](GroupChunks& chunks) { GrprReadReflectionMap(chunks.group, true, ++chunks.reflectionMaps); }},
    {FourCC("SHAD"), [](GroupChunks& chunks) { GrprReadShader(chunks.group); }},
    {FourCC("DEFM"), [](GroupChunks& chunks) { ReadBothDeformations(chunks.group); }},
    {FourCC("DEFB"), [](GroupChunks& chunks) { ReadPreviousDeformation(chunks.group); }},
    {FourCC("DDEF"), [](GroupChunks& chunks) { PatchDeformation(chunks.group->deformation, 11); }},
    {FourCC("DDFB"), [](GroupChunks& chunks) { PatchDeformation(chunks.group->previousDeformation, 15); }},
    {FourCC("layr"), [](GroupChunks& chunks) { sceneServices.readRenderLayers(chunks.group); }},
};

}  // namespace

void GrprReadGroupChunks(GroupRec* group) {
  GroupChunks chunks{group};
  while (ReadNextChunk(kGroupChunks, chunks)) {
  }
  const uint32_t id = BfioReadLong(control.file);
  if (id != 0) ReportInternalError(kModule, 17, int32_t(id));
}

}  // namespace engine
