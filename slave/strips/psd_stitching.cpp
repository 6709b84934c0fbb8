#include "slave/strips/psd_stitching.h"

#include "zavuv/typed_stream.h"

using namespace Zavuv;

using Strips = std::vector<PsdFileInfo>;

// ---- Strips ----

static bool Fits(const PsdFileInfo& strip, const PsdFileInfo& above, StitchTarget& target) {
  if (strip.bounds.left != above.bounds.left || strip.bounds.right != above.bounds.right)
    return target.Fail("all fragments should have same width");
  return TarvUtils_II::HaveSameLayout(strip, above) ||
         target.Fail("all fragments should have same layers/channels");
}

static bool ReadStrips(const StripGroup& paths, Strips& strips, StitchTarget& target) {
  for (const FS_Path& path : paths) {
    PsdFileInfo& strip = strips.emplace_back();
    if (!strip.Read(path, target)) return false;
    if (strips.size() > 1 && !Fits(strip, strips[strips.size() - 2], target)) return false;
  }
  return true;
}

// False when it is higher than a document can be.
static bool JoinBounds(const Strips& strips, PsdRect& joined) {
  constexpr int64_t kMostRows = 30000;
  int64_t height = 0;
  for (const PsdFileInfo& strip : strips) height += strip.bounds.GetHeight();
  joined = strips[0].bounds;
  joined.bottom = int32_t(joined.top + height);
  return height <= kMostRows && joined.GetHeight() == height;
}

// ---- The document ----

uint32_t TarvUtils_II::GetStitchedChannelLength(const Strips& strips, size_t layer, size_t channel) {
  uint64_t length = 2;
  for (const PsdFileInfo& strip : strips) {
    const PsdChannelInfo& part = strip.layers[layer].channels[channel];
    if (part.HasRows()) length += part.length - 2;
  }
  return uint32_t(length);
}

static void PutRect(Strm_Stream& output, uint64_t offset, const PsdRect& rect) {
  output.SetPosition(offset);
  for (const int32_t edge : {rect.top, rect.left, rect.bottom, rect.right}) Strm_WriteSInt32(output, edge);
}

// That of the first strip, with new sizes.
static void WriteHead(Strm_Stream& output, BlockCopier& copier, const Strips& strips, const PsdRect& joined) {
  constexpr uint64_t kHeightOffset = 14;
  const PsdFileInfo& first = strips[0];
  copier.CopyFileRange(*first.path, 0, first.channelDataOffset);
  output.SetPosition(kHeightOffset);
  Strm_WriteUInt32(output, uint32_t(joined.GetHeight()));
  for (size_t i = 0; i < first.layers.size(); ++i) {
    const PsdLayerInfo& layer = first.layers[i];
    if (!layer.rect.IsEmpty()) PutRect(output, layer.recordOffset, joined);
    if (!layer.mask.IsEmpty()) PutRect(output, layer.maskOffset, joined);
    for (size_t j = 0; j < layer.channels.size(); ++j) {
      output.SetPosition(layer.channels[j].lengthOffset);
      Strm_WriteUInt32(output, TarvUtils_II::GetStitchedChannelLength(strips, i, j));
    }
  }
  output.SetPosition(first.channelDataOffset);
}

static void WriteChannel(Strm_Stream& output, BlockCopier& copier, const Strips& strips, size_t layer,
                         size_t channel) {
  const auto partOf = [=](const PsdFileInfo& strip) -> auto& {
    return strip.layers[layer].channels[channel];
  };
  if (!partOf(strips[0]).HasRows()) return Strm_WriteUInt16(output, PsdChannelInfo::kPlain);
  Strm_WriteUInt16(output, PsdChannelInfo::kPackBits);
  for (const PsdFileInfo& strip : strips)
    copier.CopyFileRange(*strip.path, partOf(strip).dataOffset + 2, strip.GetRowSizesLength());
  for (const PsdFileInfo& strip : strips) {
    const uint64_t start = 2 + strip.GetRowSizesLength();
    copier.CopyFileRange(*strip.path, partOf(strip).dataOffset + start, partOf(strip).length - start);
  }
}

// Both lengths end with the last channel, but for a byte that makes the section's even.
static void EndLayers(Strm_Stream& output, uint64_t section) {
  const uint64_t end = output.GetPosition(), padding = (end - section) % 2;
  if (end - section > UINT32_MAX) throw FS_WriteErrorX();
  output.SetPosition(section);
  Strm_WriteUInt32(output, uint32_t(end + padding - section - 4));
  Strm_WriteUInt32(output, uint32_t(end - section - 8));
  output.SetPosition(end);
  if (padding) Strm_WriteUInt8(output, 0);
}

static void WriteMergedImage(Strm_Stream& output, BlockCopier& copier, const Strips& strips) {
  const size_t channelCount = strips[0].imageChannels.size();
  Strm_WriteUInt16(output, PsdChannelInfo::kPackBits);
  for (size_t i = 0; i < channelCount; ++i) {
    for (const PsdFileInfo& strip : strips) {
      const uint64_t length = strip.GetRowSizesLength();
      copier.CopyFileRange(*strip.path, strip.imageDataOffset + 2 + i * length, length);
    }
  }
  for (size_t i = 0; i < channelCount; ++i) {
    for (const PsdFileInfo& strip : strips) {
      const PsdChannelInfo& channel = strip.imageChannels[i];
      copier.CopyFileRange(*strip.path, channel.dataOffset, channel.length);
    }
  }
}

bool TarvUtils_II::StitchPSD(const StripGroup& paths, StitchTarget& target) {
  if (paths.empty()) return true;
  target.message = "Error Stitching PSD: ";
  Strips strips;
  PsdRect joined;
  if (!ReadStrips(paths, strips, target)) return false;
  if (!JoinBounds(strips, joined)) return target.FailFile(paths.back(), " is not a valid PSD file");
  return WriteJoinedFile(paths, target, [&](Strm_Stream& output, BlockCopier& copier) {
    const PsdFileInfo& first = strips[0];
    WriteHead(output, copier, strips, joined);
    for (size_t i = 0; i < first.layers.size(); ++i) {
      for (size_t j = 0; j < first.layers[i].channels.size(); ++j) WriteChannel(output, copier, strips, i, j);
    }
    EndLayers(output, first.layerSectionOffset);
    WriteMergedImage(output, copier, strips);
  });
}
