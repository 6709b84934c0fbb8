#pragma once

#include <cstdint>

struct InterfaceRec;

// Curves among the parameters of shaders. While a frame needs them, the engine has them read by these; the
// shaders evaluate them like any other.
uint32_t ReadShaderCurve(uint32_t kind, const uint8_t* data, uint32_t size) noexcept;  // 0 for a damaged one
void FreeShaderCurve(uint32_t kind, uint32_t handle) noexcept;

void LendShaderCurves(InterfaceRec& record);  // both, to the engine
