#include "slave/strips/psd_file_info.h"

#include <algorithm>
#include <cstdlib>

#include "common/four_char_code.h"
#include "zavuv/file_stream.h"
#include "zavuv/stream_tools.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

static constexpr uint32_t kSignature = FourCC("8BPS"), kBlendSignature = FourCC("8BIM");
static constexpr uint16_t kVersion = 1;

// ---- Layers ----

static void SkipPart(Strm_Stream& file) { Strm_Skip(file, Strm_ReadUInt32(file)); }

static PsdRect ReadRect(Strm_Stream& file) {
  PsdRect rect;
  for (int32_t* edge : {&rect.top, &rect.left, &rect.bottom, &rect.right}) *edge = Strm_ReadSInt32(file);
  return rect;
}

static void ReadMask(Strm_Stream& file, PsdLayerInfo& layer) {
  const uint32_t length = Strm_ReadUInt32(file);
  if (length == 0) return;
  layer.maskOffset = file.GetPosition();
  layer.mask = ReadRect(file);
  file.SetPosition(layer.maskOffset + length);
}

static bool ReadRecord(Strm_Stream& file, PsdLayerInfo& layer) {
  layer.recordOffset = file.GetPosition();
  layer.rect = ReadRect(file);
  for (auto count = Strm_ReadUInt16(file); count > 0; --count) {
    PsdChannelInfo& channel = layer.channels.emplace_back();
    channel.id = Strm_ReadSInt16(file);
    channel.lengthOffset = file.GetPosition();
    channel.length = Strm_ReadUInt32(file);
  }
  if (Strm_ReadUInt32(file) != kBlendSignature) return false;
  Strm_Skip(file, 8);  // blend mode, opacity, flags
  const uint32_t extraLength = Strm_ReadUInt32(file);
  const uint64_t end = file.GetPosition() + extraLength;
  ReadMask(file, layer);
  SkipPart(file);  // blending ranges
  layer.name.resize(Strm_ReadUInt8(file));
  file.Read(layer.name.data(), layer.name.size());
  if (file.GetPosition() > end) return false;
  file.SetPosition(end);
  return true;
}

static bool ReadLayers(Strm_Stream& file, PsdFileInfo& info) {
  info.layerSectionOffset = file.GetPosition();
  const uint32_t sectionLength = Strm_ReadUInt32(file);
  info.imageDataOffset = file.GetPosition() + sectionLength;
  if (sectionLength == 0 || Strm_ReadUInt32(file) == 0) return false;
  // A negative count says that the merged image has a transparency.
  for (int count = std::abs(Strm_ReadSInt16(file)); count > 0; --count) {
    if (!ReadRecord(file, info.layers.emplace_back())) return false;
  }
  info.channelDataOffset = file.GetPosition();
  return true;
}

// ---- Channels ----

static uint64_t SumOfRowSizes(Strm_Stream& file, int64_t rows) {
  uint8_t sizes[4096];
  uint64_t sum = 0;
  for (uint64_t left = sizeof(uint16_t) * uint64_t(rows), length; left > 0; left -= length) {
    length = std::min<uint64_t>(left, sizeof sizes);
    file.Read(sizes, length);
    for (uint64_t i = 0; i < length; i += sizeof(uint16_t)) sum += LoadBigEndian<uint16_t>(sizes + i);
  }
  return sum;
}

// A row for each of the picture's.
static bool HasAllRows(Strm_Stream& file, const PsdFileInfo& info, const PsdChannelInfo& channel) {
  file.SetPosition(channel.dataOffset);
  return Strm_ReadUInt16(file) == PsdChannelInfo::kPackBits &&
         2 + info.GetRowSizesLength() + SumOfRowSizes(file, info.bounds.GetHeight()) == channel.length;
}

static bool LocateChannels(Strm_Stream& file, PsdFileInfo& info) {
  uint64_t offset = info.channelDataOffset;
  for (PsdLayerInfo& layer : info.layers) {
    for (PsdChannelInfo& channel : layer.channels) {
      channel.dataOffset = offset;
      offset += channel.length;
      const PsdRect& area = channel.id == PsdChannelInfo::kMask ? layer.mask : layer.rect;
      if (channel.id < PsdChannelInfo::kMask || channel.HasRows() == area.IsEmpty()) return false;
      if (channel.HasRows() && !HasAllRows(file, info, channel)) return false;
    }
  }
  return offset <= info.imageDataOffset;
}

static bool LocateImageChannels(Strm_Stream& file, PsdFileInfo& info, int16_t count) {
  file.SetPosition(info.imageDataOffset);
  if (Strm_ReadUInt16(file) != PsdChannelInfo::kPackBits) return false;
  uint64_t offset = file.GetPosition() + uint64_t(count) * info.GetRowSizesLength();
  for (int16_t i = 0; i < count; ++i) {
    const uint64_t length = SumOfRowSizes(file, info.bounds.GetHeight());
    info.imageChannels.push_back({.id = i, .dataOffset = offset, .length = length});
    offset += length;
  }
  if (offset > file.GetSize()) throw FS_EndOfDataX();
  return count > 0;
}

// ---- The file ----

// All layers and masks are as large as the picture, or empty.
static bool FindBounds(PsdFileInfo& info, uint32_t width, uint32_t height) {
  for (const PsdLayerInfo& layer : info.layers) {
    if (info.bounds.IsEmpty()) info.bounds = layer.rect;
  }
  const auto fits = [&](const PsdRect& area) { return area.IsEmpty() || area == info.bounds; };
  return !info.bounds.IsEmpty() && info.bounds.GetWidth() == width && info.bounds.GetHeight() == height &&
         std::ranges::all_of(info.layers, fits, &PsdLayerInfo::rect) &&
         std::ranges::all_of(info.layers, fits, &PsdLayerInfo::mask);
}

static bool ReadFile(Strm_Stream& file, PsdFileInfo& info) {
  if (Strm_ReadUInt32(file) != kSignature || Strm_ReadUInt16(file) != kVersion) return false;
  Strm_Skip(file, 6);
  const int16_t channelCount = Strm_ReadSInt16(file);
  const uint32_t height = Strm_ReadUInt32(file), width = Strm_ReadUInt32(file);
  info.pixelFormat = Strm_ReadUInt32(file);
  SkipPart(file);  // palette
  SkipPart(file);  // resources
  return ReadLayers(file, info) && FindBounds(info, width, height) && LocateChannels(file, info) &&
         LocateImageChannels(file, info, channelCount);
}

bool PsdFileInfo::Read(const FS_Path& strip, StitchTarget& target) try {
  path = &strip;
  Strm_FileStream file(strip, Strm_Mode::read, false);
  return ReadFile(file, *this) || target.FailFile(strip, " is not a valid PSD file");
} catch (const Env_ExceptionX&) {
  return target.FailRead("can't read ", strip);
}

bool TarvUtils_II::HaveSameLayout(const PsdFileInfo& a, const PsdFileInfo& b) {
  const auto sameChannel = [](const PsdChannelInfo& x, const PsdChannelInfo& y) {
    return x.id == y.id && x.HasRows() == y.HasRows();
  };
  const auto sameLayer = [&](const PsdLayerInfo& x, const PsdLayerInfo& y) {
    return x.name == y.name && std::ranges::equal(x.channels, y.channels, sameChannel);
  };
  return a.pixelFormat == b.pixelFormat && a.imageChannels.size() == b.imageChannels.size() &&
         std::ranges::equal(a.layers, b.layers, sameLayer);
}
