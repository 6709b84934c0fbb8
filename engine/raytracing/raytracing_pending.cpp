// Neutral until the ray tracer is built: it has no state to clear.
#include "engine/raytracing/ray_tracer.h"

namespace engine {

void RaytReset() {}

}  // namespace engine
