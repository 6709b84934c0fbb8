#pragma once

#include "engine/media/codecs/codec_module.h"

namespace engine {

// Loads them the first time. Null, and reported, when they are missing or FFmpeg is, which they need.
const CodecModule* LoadCodecs();

}  // namespace engine
