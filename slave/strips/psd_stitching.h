#pragma once

#include "slave/strips/psd_file_info.h"

namespace TarvUtils_II {

// Strips of one image, from its top.
bool StitchPSD(const StripGroup& strips, StitchTarget& target);

// Of a layer's channel in the joined document.
uint32_t GetStitchedChannelLength(const std::vector<PsdFileInfo>& strips, size_t layer, size_t channel);

}  // namespace TarvUtils_II
