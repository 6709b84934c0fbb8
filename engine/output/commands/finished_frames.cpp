#include "engine/output/commands/finished_frames.h"

#include "engine/output/movies/frame_compression.h"
#include "engine/output/output_image.h"
#include "engine/output/pictures/output_choice.h"
#include "engine/runtime/status_panel.h"

namespace engine {

constexpr uint32_t kModule = FourCC("MBLR");

static void MatchSide(FileSpec* file, int32_t side, int32_t& common, int32_t errorNumber) {
  if (common == 0) common = side;
  const HeaderCheck checks[] = {{side > 0, errorNumber, side}, {side == common, errorNumber + 1, side}};
  ReportUnsound(file, kModule, checks);
}

// Of each depth the errors follow each other.
static void CheckPixels(FileSpec* file, const ImageInfoRec& info) {
  int32_t error = 0;
  switch (info.depth) {
    case 8:
      error = 10;
      break;
    case 16:
      error = 14;
      break;
    case 24:
      error = 19;
      break;
    default:
      return ReportInternalError(kModule, 24, info.depth, file);
  }
  const bool isGrey = info.depth == 8, mayHaveAlpha = info.depth == 24;
  const HeaderCheck checks[] = {
      {info.colorKind == isGrey, error, info.colorKind},
      {info.runLengthCoded == 1, error + 1, info.runLengthCoded},
      {info.alphaBits == 0 || (mayHaveAlpha && info.alphaBits == 8), error + 2, info.alphaBits},
      {info.paletteCount == (isGrey ? 256 : 1), error + 3, info.paletteCount},
      {isGrey || info.backgroundIndex == 0, error + 4, info.backgroundIndex},
  };
  ReportUnsound(file, kModule, checks);
}

NativeFrame ReadFinishedFrame(FileSpec* file, FrameFormat& format) {
  const NativeFrame frame = ReadNativeFrame(file);
  if (errors.AbortFlag) return frame;
  MatchSide(file, frame.width, format.width, 4);
  MatchSide(file, frame.height, format.height, 6);
  if (format.bitsPerPixel == 0) format.bitsPerPixel = frame.BitsPerPixel();
  const HeaderCheck checks[] = {
      {frame.info.bodyLength != 0, 8, 0},
      {frame.BitsPerPixel() == format.bitsPerPixel, 9, frame.BitsPerPixel()},
  };
  ReportUnsound(file, kModule, checks);
  CheckPixels(file, frame.info);
  return frame;
}

uint32_t ReadBlurHeader(FileSpec* file, FrameFormat& format, NativeFrame& frame) {
  const uint32_t frameCount = ReadFrameCount(file, kModule, 2);
  if (!errors.AbortFlag) frame = ReadFinishedFrame(file, format);
  return frameCount;
}

void WriteResult(FileSpec* output, const NativeFrame& picture,
                 const std::function<void(FileSpec*)>& writeRows) {
  ChooseOutputOfResult(picture);
  const FrameFile image(output);
  PostStatusEvent(kStatusPreviewFrame);
  OpenOutputImage(image);
  writeRows(image);
  CloseOutputImage(image);
  image.Compress();
}

}  // namespace engine
