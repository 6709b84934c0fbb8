#pragma once

#include <cstdint>

namespace engine {

void RaytReset();
void RaytSetup(uint32_t recursion, uint32_t bspSetting);  // for the prepared frame

}  // namespace engine
