#pragma once

#include "engine/maps/images/native_frame.h"
#include "engine/runtime/frame_state.h"

// Which kind of file a picture becomes.
namespace engine {

// Of a rendered frame, once its colours are known. Effect data takes the place of all other formats.
bool WritesEffects();
void ChooseOutput(FrameSettings& settings, bool writesEffects);

// Settings for a picture that a command makes of finished ones. It has the size, depth and background of this
// one, and else comes out as the last frame would have, had it been none of the temporary ones.
void ChooseOutputOfResult(const NativeFrame& picture);

}  // namespace engine
