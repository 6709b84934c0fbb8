#pragma once

#include "slave/strips/stitch_target.h"

// An image can be rendered in strips, on several machines. This makes one file of them again.
namespace TarvUtils_II {

// Takes strips of any images, in any order. Formats that can't be joined are copied strip by strip. When an
// image fails, those before it are there.
bool StitchStrips(const std::vector<Zavuv::FS_Path>& strips, StitchTarget& target);

bool AddToStripGroup(StripGroup& group, const Zavuv::FS_Path& strip);  // false when it belongs to another

}  // namespace TarvUtils_II
