#include <cstring>

#include "common/byte_order.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/shading/shaders/shader_state.h"

// A shader's parameters are numbers in a layout of its own. What does not fit there lies in a table behind
// them, and a 32-bit slot among the parameters refers to it.
namespace engine {
namespace {

// An entry of the table, after the size of the whole table and the number of entries.
struct ObjectHead {
  uint32_t slot;    // byte offset among the parameters
  uint32_t length;  // of what follows
  uint8_t kind[4];  // most significant byte first
  uint8_t unused[4];
};
constexpr uint32_t kTableHead = 2 * sizeof(uint32_t), kLengthStart = 2 * sizeof(uint32_t);

bool ScalRegisterParamObject(uint32_t handle, uint32_t kind) {
  auto* object = EngineNew<ShaderObject>();
  if (!object) {
    ReportOutOfMemory(kShaderTag, 3, sizeof(ShaderObject));
    return false;
  }
  *object = {kind, handle, shaderHost.objects};
  shaderHost.objects = object;
  return true;
}

bool IsObject(uint32_t kind) {
  return kind == ShaderObjectServices::kGraph || kind == ShaderObjectServices::kGradient;
}

// What its slot holds.
uint32_t ScalReadParamObject(uint32_t kind, uint32_t size, const uint8_t* parameters, const uint8_t* data) {
  if (size == 0) return 0;
  if (!IsObject(kind)) return uint32_t(data - parameters);
  if (!shaderObjectServices.read) {
    ReportMessage(kShaderTag, 7,
                  TempPString("This program cannot read the gradients and graphs of shaders."));
    return 0;
  }
  const uint32_t handle = shaderObjectServices.read(kind, data, size);
  if (handle == 0 || ScalRegisterParamObject(handle, kind)) return handle;
  shaderObjectServices.free(kind, handle);
  return 0;
}

}  // namespace

bool ScalReadShaderParams(uint8_t* parameters, uint32_t parameterSize, uint32_t tableSize) {
  const uint8_t* entry = parameters + parameterSize;
  uint32_t left = tableSize, count;
  if (left < kTableHead) return false;
  std::memcpy(&count, entry + sizeof(uint32_t), sizeof count);
  entry += kTableHead, left -= kTableHead;

  for (; count > 0; --count) {
    ObjectHead head;
    if (left < sizeof head) return false;
    std::memcpy(&head, entry, sizeof head);
    if (head.length < sizeof head - kLengthStart || head.length > left - kLengthStart) return false;
    if (parameterSize < sizeof(uint32_t) || head.slot > parameterSize - sizeof(uint32_t)) return false;

    const auto dataSize = uint32_t(head.length - (sizeof head - kLengthStart));
    const uint32_t value =
        ScalReadParamObject(LoadBigEndian<uint32_t>(head.kind), dataSize, parameters, entry + sizeof head);
    std::memcpy(parameters + head.slot, &value, sizeof value);
    entry += kLengthStart + head.length, left -= kLengthStart + head.length;
  }
  return true;
}

void ScalFreeParamObjects() {
  while (ShaderObject* object = shaderHost.objects) {
    shaderHost.objects = object->next;
    shaderObjectServices.free(object->kind, object->handle);
    EngineFree(object);
  }
}

}  // namespace engine
