#pragma once

namespace engine {

void RaytReset();

}  // namespace engine
