#include "engine/media/quicktime/tiff_unpacking.h"

#include <zlib.h>  // which libpng needs

#include "common/packed_row.h"
#include "engine/media/quicktime/file_at_work.h"
#include "engine/media/quicktime/jpeg_reader.h"

namespace engine {
namespace {

bool UnpackDeflate(Bytes packed, std::span<uint8_t> bytes) {
  z_stream stream = {};
  if (packed.size() > UINT32_MAX || bytes.size() > UINT32_MAX || inflateInit(&stream) != Z_OK) return false;
  stream.next_in = const_cast<uint8_t*>(packed.data());
  stream.avail_in = uint32_t(packed.size());
  stream.next_out = bytes.data();
  stream.avail_out = uint32_t(bytes.size());
  const int result = inflate(&stream, Z_SYNC_FLUSH);
  inflateEnd(&stream);
  return (result == Z_OK || result == Z_STREAM_END) && stream.avail_out == 0;
}

// Codes of 9 to 12 bits, the highest first. One that is no byte stands for a string that came before: each
// code but the first makes a new string, of the last code's string and the byte behind it.
bool UnpackLzw(Bytes packed, std::span<uint8_t> bytes) {
  constexpr uint32_t kRestart = 256, kEnd = 257, kFirstString = 258, kMostCodes = 4096;
  struct String {
    size_t place, size;
  };
  String strings[kMostCodes], last = {};
  uint32_t codeCount = 0, codeBits = 9, loaded = 0, loadedBits = 0;
  for (size_t at = 0; at < bytes.size();) {
    for (; loadedBits < codeBits; loadedBits += 8) {
      if (packed.empty()) return false;
      loaded = loaded << 8 | packed[0];
      packed = packed.subspan(1);
    }
    loadedBits -= codeBits;
    const uint32_t code = loaded >> loadedBits & ((1u << codeBits) - 1);
    if (code == kRestart) {
      codeCount = kFirstString, codeBits = 9, last.size = 0;
      continue;
    }
    if (last.size > 0 && codeCount < kMostCodes) {
      strings[codeCount++] = {last.place, last.size + 1};
      if (codeCount == (1u << codeBits) - 1 && codeBits < 12) ++codeBits;
    }
    if (code == kEnd || code >= codeCount) return false;
    last = {at, code < kRestart ? 1 : std::min(strings[code].size, bytes.size() - at)};
    if (code < kRestart) {
      bytes[at++] = uint8_t(code);
    } else {
      for (size_t from = strings[code].place; at < last.place + last.size;) bytes[at++] = bytes[from++];
    }
  }
  return true;
}

uint8_t MirroredByte(uint8_t byte) {
  byte = uint8_t(byte >> 4 | byte << 4);
  byte = uint8_t((byte >> 2 & 0x33) | (byte & 0x33) << 2);
  return uint8_t((byte >> 1 & 0x55) | (byte & 0x55) << 1);
}

}  // namespace

bool TiffPart::Unpack(uint64_t index, int32_t rowCount) {
  Bytes packed = tiff.Part(index);
  if (rowBytes > INT64_MAX / uint64_t(rowCount)) return false;
  const uint64_t size = rowBytes * uint64_t(rowCount);
  if (tiff.startsWithLowBits && tiff.packing != TiffPacking::jpeg) {
    mirrored.resize(packed.size());
    std::ranges::transform(packed, mirrored.begin(), MirroredByte);
    packed = mirrored;
  }
  if (tiff.packing == TiffPacking::none) {
    rows = packed.data();
    return packed.size() >= size;
  }
  if (!FileAtWork::Allows(size)) return false;
  unpacked.resize(size);
  rows = unpacked.data();
  switch (tiff.packing) {
    case TiffPacking::lzw:
      return UnpackLzw(packed, unpacked);
    case TiffPacking::runs:
      return UnpackRow(packed, 1, unpacked) >= size;
    case TiffPacking::jpeg:
      return UnpackJpeg(tiff.jpegTables, packed,
                        {tiff.partWidth, rowCount, tiff.SamplesInPart(), tiff.hasVideoColors},
                        unpacked.data());
    default:
      return UnpackDeflate(packed, unpacked);
  }
}

std::span<const uint16_t> TiffPart::Row(int32_t row) {
  samples.resize(size_t(tiff.partWidth) * tiff.SamplesInPart());
  ReadSamples(rows + row * rowBytes, tiff.colors.bits, tiff.isBigEndian, samples);
  if (tiff.hasDifferences) {
    const auto highest = uint16_t((1u << tiff.colors.bits) - 1);
    const size_t step = tiff.SamplesInPart();
    for (size_t i = step; i < samples.size(); ++i) samples[i] = (samples[i] + samples[i - step]) & highest;
  }
  return samples;
}

}  // namespace engine
