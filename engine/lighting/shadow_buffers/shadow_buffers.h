#pragma once

#include "engine/lighting/shadow_buffers/shadow_settings.h"

// The depth maps that lights cast their shadows from. They outlive the frame, and with the page cache the
// run.
namespace engine {

// Points the settings to the buffer of their file. True when that is new, and still to be read.
bool ShdoFindShadowBuffer(ShadowSettingsRec& settings);

// Reads the buffer where that is to be done, which is then the answer, and sets up the way to it.
bool ShdoAttachShadowBuffer(ShadowSettingsRec& settings);
void ShdoCloseShadowFile(ShadowSettingsRec& settings);

}  // namespace engine
