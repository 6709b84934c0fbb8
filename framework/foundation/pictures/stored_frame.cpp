#include "framework/foundation/pictures/stored_frame.h"

#include <vector>

#include "common/native_frame_header.h"
#include "framework/foundation/pictures/stored_pixels.h"

static constexpr size_t kColorSize = 3;

static ImageInfoRec ReadHeader(FWStream& stream) {
  uint8_t stored[sizeof(ImageInfoRec)];
  stream.ReadBytes(stored, sizeof stored);
  return DecodeImageInfo(stored);
}

void FindStoredFrame(FWStream& stream, int32_t frame) {
  stream.ReadUShort();
  if (stream.ReadLong() <= 0) return;
  for (; frame > 0; --frame) {
    const ImageInfoRec header = ReadHeader(stream);
    FWStream::Skip(stream, int64_t(header.paletteCount * kColorSize + header.bodyLength));
  }
}

static std::vector<uint8_t> ReadBlock(FWStream& stream, uint64_t size) {
  const int64_t left = stream.GetStreamSize() - stream.GetPosition();
  std::vector<uint8_t> block(size_t(std::min(size, uint64_t(std::max<int64_t>(left, 0)))));
  stream.ReadBytes(block.data(), int64_t(block.size()));
  return block;
}

static uint32_t PixelOfRGB(const uint8_t* color) { return PixelOf({0, color[0], color[1], color[2]}, 255); }

static uint32_t Flatten(const uint8_t* color, FWColor background) {
  const uint32_t alpha = color[0];
  const auto mix = [=](uint32_t front, uint32_t back) {
    return uint8_t((front * alpha + back * (255 - alpha)) / 255);
  };
  return PixelOf(
      {0, mix(color[1], background.red), mix(color[2], background.green), mix(color[3], background.blue)}, 0);
}

int32_t ReadStoredFrame(FWStream& stream, ImageBuffer& image) {
  constexpr uint8_t kDepthImage = 2;
  const ImageInfoRec header = ReadHeader(stream);
  const FWRect bounds = BoundsOf(header.imageRect);
  const bool isKnown = header.runLengthCoded != 0 && header.colorKind != kDepthImage;
  const size_t colorCount = header.paletteCount, backgroundIndex = header.backgroundIndex;
  const int32_t depth = header.depth == 24 && header.alphaBits == 8 ? 32 : header.depth;

  const std::vector<uint8_t> colors = ReadBlock(stream, colorCount * kColorSize);
  CheckStored(colors.size() == colorCount * kColorSize);
  std::vector<uint32_t> palette(std::max<size_t>(colorCount, 256), PixelOf({}, 255));
  for (size_t i = 0; i < colorCount; ++i) palette[i] = PixelOfRGB(&colors[i * kColorSize]);
  const auto background =
      std::bit_cast<FWColor>(backgroundIndex < palette.size() ? palette[backgroundIndex] : 0);

  if (!isKnown || (depth != 8 && depth != 24 && depth != 32)) {
    SetStoredBounds(image, bounds);
    return depth;
  }
  const std::vector<uint8_t> body = ReadBlock(stream, header.bodyLength);
  if (depth == 8) ReadRuns<1>(body, bounds, image, [&](const uint8_t* index) { return palette[*index]; });
  if (depth == 24) ReadRuns<3>(body, bounds, image, PixelOfRGB);
  if (depth == 32) {
    ReadRuns<4>(body, bounds, image, [=](const uint8_t* color) { return Flatten(color, background); });
  }
  return depth;
}
