// Neutral until shadow buffers are built: none is cached.
#include "engine/shading/shadow_buffers.h"

namespace engine {

void ShdoDropBuffersOfFile(const FileSpec*) {}
void ShdoDropUnusedBuffers() {}

}  // namespace engine
