#include "engine/media/picture_import.h"
#include "engine/media/quicktime.h"
#include "engine/runtime/error_state.h"

// Stands for the folder "quicktime" in a build that lacks its libraries.
namespace engine {

bool QtutStartQuickTime() {
  ReportInternalError(0, 8, 0);
  return false;
}

// Pictures are offered to this one before others look at them.
bool QtutImageInfo(FileSpec*, PictureInfo&) { return false; }
bool QtutReadImage(FileSpec*, const PictureInfo&, uint8_t*) { return QtutStartQuickTime(); }

bool QtutPictInfo(FileSpec*, PictureInfo&) { return QtutStartQuickTime(); }
bool QtutReadPict(FileSpec*, const PictureInfo&, uint8_t*) { return QtutStartQuickTime(); }

bool QtutMovieInfo(FileSpec*, PictureInfo&) { return QtutStartQuickTime(); }
bool QtutReadMovieFrame(FileSpec*, const PictureInfo&, double, uint8_t*) { return QtutStartQuickTime(); }

std::vector<uint8_t> CompressJpeg(const uint32_t*, int32_t, int32_t, uint32_t) {
  QtutStartQuickTime();
  return {};
}

}  // namespace engine
