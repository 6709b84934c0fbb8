#pragma once

#include "engine/maps/pages/shadow_buffer_record.h"

namespace engine {

// Reads the file into the buffer and new pages of it. False once the run stops, and the buffer is good for
// nothing then.
bool ShdoReadShadowFile(ShadowBufferRec& buffer, FileSpec* file);

}  // namespace engine
