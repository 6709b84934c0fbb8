#include <cstring>
#include <new>

#include "engine/maps/map_records.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/scene_services.h"
#include "engine/shading/shaders/shader_state.h"

// Shaders as entries in the list of a group.
namespace engine {
namespace {

using plugin_protocol::ShaderCallRecord;

// ---- ScalCreateShader ----

ShaderRec* AllocateShader(uint64_t dataSize) {
  const uint64_t size = sizeof(ShaderRec) + dataSize;
  void* block = size <= UINT32_MAX ? EngineAlloc(size) : nullptr;
  if (!block) {
    ReportOutOfMemory(kShaderTag, 3, size);
    return nullptr;
  }
  auto* shader = new (block) ShaderRec();
  shader->kind = MapListEntry::kShader;
  shader->size = uint32_t(size);
  return shader;
}

void SetUpCall(ShaderCallRecord& call, const ShaderHeaderRec& header, const Vec3& boxFade, uint32_t blend) {
  constexpr uint32_t kFadesInBox = 1u << 24;
  const float* m = header.transform;
  std::memcpy(call.transform.m, m, sizeof header.transform);
  call.projects = m[3] != 0 || m[7] != 0 || m[11] != 0 || m[15] != 1;
  call.boxFade = {boxFade.x, boxFade.y, boxFade.z};
  call.fadesInBox = boxFade.x > 0 || boxFade.y > 0 || boxFade.z > 0 ? kFadesInBox : 0;
  call.amount = call.storedAmount = header.amount;
  call.bumpScale = header.bumpScale;
  call.target = header.target;
  call.blend = blend;
  call.parameterSize = header.parameterSize;
}

bool AddParameters(ShaderRec& shader, const ShaderHeaderRec& header, const uint8_t* objects) {
  uint8_t* parameters = shader.Parameters();
  if (header.parameterSize > 0) std::memcpy(parameters, header.parameters, header.parameterSize);
  if (!objects) return true;
  const auto tableSize = uint32_t(HeapBlockSize(objects));
  std::memcpy(parameters + header.parameterSize, objects, tableSize);
  return ScalReadShaderParams(parameters, header.parameterSize, tableSize);
}

// Whether the frame has a use for the shader.
bool LoadShader(GroupRec& group, ShaderRec& shader) {
  ScalLoadShader(shader);
  if (!shader.module) return false;
  const ShaderCallScope scope(shader, NoSample(group));
  if (shader.module->hostInfo) {
    plugin_protocol::ShaderHostRecord record = {plugin_protocol::kEngineCreator,
                                                plugin_protocol::kEngineVersion};
    CallOutside(shader.module->hostInfo, &record);
  }
  return ChooseShaderFeatures(group, shader);
}

void AppendEntry(GroupRec& group, MapListEntry* entry) {
  (group.lastMap ? group.lastMap->next : group.maps) = entry;
  group.lastMap = entry;
}

void FreeEntry(MapListEntry* entry) {
  ScalFinishShader(*static_cast<ShaderRec*>(entry));
  EngineFree(entry);
}

void AddShader(GroupRec& group, const ShaderHeaderRec& header, const uint8_t* objects, const Vec3& boxFade,
               uint32_t blend) {
  ShaderRec* shader = AllocateShader(header.parameterSize + HeapBlockSize(objects));
  if (!shader) return;
  SetUpCall(shader->call, header, boxFade, blend);
  const bool isNamed =
      AnioResolveReference(control.file, header.libraryReference, &shader->library, FileOrigin::library);
  if (isNamed && !(AddParameters(*shader, header, objects) && AnioFileExists(shader->library))) {
    ReportInternalError(kShaderTag, 4, 0, shader->library);
  }
  if (!errors.AbortFlag && LoadShader(group, *shader)) return AppendEntry(group, shader);
  FreeEntry(shader);
}

// ---- As entries of the list ----

void AddGroupFlags(const MapListEntry* entry, GroupRec* group) {
  const ShaderCallRecord& call = static_cast<const ShaderRec*>(entry)->call;
  group->channels |= call.outputFlags;
  uint32_t& flags = group->mapFlags;
  if ((call.target & kShaderChannel) == kTargetReflection) {
    flags |= kMapsReflect;
    return;
  }
  const uint32_t needs = call.needFlags;
  flags |= kMapsTexture | (call.target & kShaderInObjectSpace ? kMapsObjectSpace : kMapsTextureSpace);
  if (needs & kShaderBumps) flags |= kMapsBump;
  if (needs & kShaderDisplaces) flags |= kMapsDisplace;
  if (needs & kShaderReflection) flags |= kMapsReflect;
  if (needs & kShaderRefracts) group->featureFlags |= kFeatureShaderRefracts;
  if (needs & kShaderTraces && frame.settings.rayTracedShaders) group->featureFlags |= kFeatureShaderTraces;
}

MapListEntry* CopyEntry(const MapListEntry* entry) {
  auto* copy = static_cast<ShaderRec*>(EngineCopy(entry));
  if (!copy) return nullptr;
  copy->library = AnioDuplicateSpec(copy->library);
  copy->call.instance = nullptr;
  copy->call.initialized = 0;
  return copy;
}

}  // namespace

void ScalCreateShader(GroupRec* group, const ShaderHeaderRec& header, uint8_t* parameterBlocks,
                      const Vec3& boxFade, uint32_t blend) {
  if (frame.settings.shadersAllowed && header.libraryReference != 0) {
    AddShader(*group, header, parameterBlocks, boxFade, blend);
  }
  EngineFree(header.parameters);
  EngineFree(parameterBlocks);
}

constexpr SceneServices::EntryServices shaderEntries = {AddGroupFlags, CopyEntry, FreeEntry};

}  // namespace engine
