#include "framework/foundation/pictures/stored_frame.h"

#include <vector>

#include "framework/foundation/pictures/stored_pixels.h"

//    0  time (32 bits)          14  rectangle again         24  size of the body (32)
//    4  rectangle (4 × 16)      22  not 0                   28  number of colours (16)
//   12  depth, kind (8 each)    23  bits of alpha           30  which is the background (16)
// Colours of 3 bytes follow, and the body: its rows in runs.
static constexpr size_t kHeaderSize = 32, kColorSize = 3;

void FindStoredFrame(FWStream& stream, int32_t frame) {
  stream.ReadUShort();
  if (stream.ReadLong() <= 0) return;
  for (; frame > 0; --frame) {
    uint8_t header[kHeaderSize];
    stream.ReadBytes(header, sizeof header);
    const int64_t bodySize = LoadBigEndian<uint32_t>(header + 24);
    const int64_t colorCount = LoadBigEndian<uint16_t>(header + 28);
    FWStream::Skip(stream, colorCount * int64_t(kColorSize) + bodySize);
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
  uint8_t bytes[kHeaderSize];
  stream.ReadBytes(bytes, sizeof bytes);
  ByteReader header({bytes + 4, bytes + kHeaderSize});
  const FWRect bounds = BoundsOf(ReadRect16(header));
  const int32_t storedDepth = header.Read<uint8_t>();
  const auto kind = header.Read<uint8_t>();
  header.Take(8);
  const bool isKnown = header.Read<uint8_t>() != 0 && kind != kDepthImage;
  const auto alphaBits = header.Read<uint8_t>();
  const auto bodySize = header.Read<uint32_t>();
  const size_t colorCount = header.Read<uint16_t>(), backgroundIndex = header.Read<uint16_t>();
  const int32_t depth = storedDepth == 24 && alphaBits == 8 ? 32 : storedDepth;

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
  const std::vector<uint8_t> body = ReadBlock(stream, bodySize);
  if (depth == 8) ReadRuns<1>(body, bounds, image, [&](const uint8_t* index) { return palette[*index]; });
  if (depth == 24) ReadRuns<3>(body, bounds, image, PixelOfRGB);
  if (depth == 32) {
    ReadRuns<4>(body, bounds, image, [=](const uint8_t* color) { return Flatten(color, background); });
  }
  return depth;
}
