#include "pellix/host/curves/shader_curves.h"

#include "common/interface_record.h"
#include "pellix/host/calls.h"
#include "pellix/host/curves/curve_table.h"
#include "pellix/host/curves/stored_curves.h"

template <class Curve>
static uint32_t Read(const uint8_t* data, uint32_t size) {
  if (!data || size > INT32_MAX) return 0;
  std::optional<Curve> curve = ReadStoredCurve<Curve>(data, int32_t(size));
  return curve ? curveTable.Add(std::move(*curve)) : 0;
}

uint32_t ReadShaderCurve(uint32_t kind, const uint8_t* data, uint32_t size) noexcept {
  return Guarded<uint32_t>(0, [=]() -> uint32_t {
    if (kind == InterfaceRec::kGradient) return Read<Gradient>(data, size);
    if (kind == InterfaceRec::kGraph) return Read<Graph>(data, size);
    return 0;
  });
}

void FreeShaderCurve(uint32_t /*kind*/, uint32_t handle) noexcept { curveTable.Remove(handle); }

void LendShaderCurves(InterfaceRec& record) {
  record.readCurve = ReadShaderCurve;
  record.freeCurve = FreeShaderCurve;
}
