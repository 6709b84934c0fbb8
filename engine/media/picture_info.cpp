#include "engine/media/picture_info.h"

#include <algorithm>

#include "engine/runtime/map_progress.h"

namespace engine {

void AlphaFromMaxRGB(const PictureInfo& info, uint8_t* pixels) {
  for (int32_t row = 0; row < info.height; ++row) {
    for (int32_t column = 0; column < info.width; ++column, pixels += 4) {
      pixels[0] = std::max({pixels[1], pixels[2], pixels[3]});
    }
    if (!RfrmMapProgress(double(row + 1) / info.height)) return;
  }
}

}  // namespace engine
