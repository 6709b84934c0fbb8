#pragma once

#include <cstdint>

// Progress over all images that a frame reads before it is rendered. The display opens when it takes long.
namespace engine {

void BeginMapProgress(uint32_t total);
void CountMapDone();
void EndMapProgress();

// For the end of each row of the image that is being read, from 0 to 1: refreshes the display when the host
// asks for it, then gives the host its turn. Whether to go on.
bool RfrmMapProgress(double fraction);

}  // namespace engine
