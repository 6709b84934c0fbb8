#pragma once

#include <array>

#include "common/pict_pixels.h"

// The colours of icons, which have no table of their own. Of the second one 16 entries count.
const std::array<PictColor, 256>& MacColors256();
const std::array<PictColor, 256>& MacColors16();
