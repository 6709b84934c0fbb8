#include <algorithm>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/shaders/shader_state.h"

// Libraries are loaded once for the frame; each shader in them is initialised and finished on its own.
namespace engine {

using plugin_protocol::ShaderCallRecord;
using plugin_protocol::ShaderTransform;

ShadingSampleRec* NoSample(GroupRec& group) {
  shaderHost.noSample.group = &group;
  shaderHost.noSample.material = &group.material;
  shaderHost.noSample.lightAnswers = lights.answers;
  return &shaderHost.noSample;
}

// ---- Libraries ----

static LoadedShader* FindLibrary(const FileSpec* file) {
  LoadedShader* library = shaderHost.libraries;
  while (library && !AnioSamePath(library->file, file)) library = library->next;
  return library;
}

static LoadedShader* LoadLibrary(const FileSpec* file) {
  auto* library = EngineNew<LoadedShader>();
  if (!library) {
    ReportOutOfMemory(kShaderTag, 1, sizeof(LoadedShader));
    return nullptr;
  }
  if (const int32_t code = LoadShaderLibrary(AnioGetPath(file), library->module)) {
    ReportSystemError(kShaderTag, 2, code, file);
    FreeShaderLibrary(library->module);
    EngineFree(library);
    return nullptr;
  }
  library->file = AnioDuplicateSpec(file);
  library->next = shaderHost.libraries;
  return shaderHost.libraries = library;
}

void ScalLoadShader(ShaderRec& shader) {
  LoadedShader* library = FindLibrary(shader.library);
  if (!library) library = LoadLibrary(shader.library);
  if (library) shader.module = &library->module;
}

void ScalUnloadShader() {
  ScalFreeParamObjects();
  for (LoadedShader *library = shaderHost.libraries, *next; library; library = next) {
    next = library->next;
    if (const int32_t code = FreeShaderLibrary(library->module)) ReportSystemError(kShaderTag, 5, code);
    AnioFreeFileSpec(library->file);
    EngineFree(library);
  }
  shaderHost = ShaderHost();
}

// ---- ScalInitializeShader ----

static void* AllocateForShader(uint32_t size) { return EngineAlloc(size); }
static void ReleaseForShader(void* block) { EngineFree(block); }

template <class Matrix>
static void StoreMatrix(const Matrix& matrix, float* elements) {
  std::copy_n(matrix[0], sizeof matrix / sizeof(float), elements);
}

static void StoreRotation(const Matrix4d& transform, float (&axes)[9]) {
  auto rotation = MatrixPart<Matrix3f>(transform);
  Orthonormalize3f(rotation);
  StoreMatrix(rotation, axes);
}

static void PrepareTransforms(ShaderCallRecord& call, const GroupRec& group) {
  Matrix4d fromShader;
  std::copy_n(call.transform.m, 16, fromShader[0]);
  fromShader = MatrixInvert4d(fromShader);
  const Matrix4d combined = MatrixProduct(fromShader, group.transform);
  StoreRotation(fromShader, call.inverseRotation);
  StoreRotation(group.transform, call.groupRotation);
  StoreRotation(combined, call.transform.frame);
  StoreRotation(combined, call.tangentFrame);
  StoreMatrix(MatrixPart<Matrix4f>(combined), call.transform.combined);
  call.coordinates = call.leftCoordinates = call.upCoordinates = call.extents = {};
}

static int32_t CallInitialize(GroupRec& group, ShaderRec& shader) {
  ShaderCallRecord& call = shader.call;
  plugin_protocol::ShaderInitializeRecord record = {};
  record.allocate = AllocateForShader;
  record.release = ReleaseForShader;
  record.parameterSize = call.parameterSize;
  record.parameters = shader.Parameters();
  record.groupData = group.pluginData;
  record.groupDataWord = uint32_t(group.pluginDataWord);
  record.groupDataSize = uint32_t(HeapBlockSize(group.pluginData));
  record.lightCursor = LightCursorCallback;
  record.transformBlock = &call.transform;
  const ShaderCallScope scope(shader, NoSample(group));
  const int32_t code = CallOutside(shader.module->initialize, &record);
  call.instance = record.instance;
  return code;
}

static void ClearResults(ShaderCallRecord& call) {
  call.displacement = call.bump = call.transmission = call.reflection = call.specular = call.rayColor = {};
  call.channelAmount = 0;
  call.channelColor = {};
  call.coverage = 1;
}

void ScalInitializeShader(GroupRec& group, ShaderRec& shader) {
  ShaderCallRecord& call = shader.call;
  PrepareTransforms(call, group);
  if (const int32_t code = CallInitialize(group, shader)) {
    return ReportOutOfMemory(kShaderTag, 6, uint32_t(code), shader.library);
  }
  call.point = nullptr;
  call.surface = nullptr;
  call.transformBlock = &call.transform;
  SetShaderCallbacks(call);
  ClearResults(call);
  shader.needs = call.needFlags;
  shader.outputs = call.outputFlags;
  call.initialized = 1;
}

// ---- ScalFinishShader ----

void ScalFinishShader(ShaderRec& shader) {
  ShaderCallRecord& call = shader.call;
  if (call.initialized) {
    plugin_protocol::ShaderFinishRecord record = {call.instance, AllocateForShader, ReleaseForShader};
    const ShaderCallScope scope(shader, nullptr);
    CallOutside(shader.module->finish, &record);
    call.initialized = 0;
  }
  AnioFreeFileSpec(shader.library);
  shader.library = nullptr;
}

}  // namespace engine
