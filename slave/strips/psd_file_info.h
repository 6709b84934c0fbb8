#pragma once

#include "slave/strips/stitch_target.h"

// Where the parts of a layered document lie, which has the type '8BPS' and version 1.

struct PsdRect {
  int32_t left = 0, top = 0, right = 0, bottom = 0;

  bool IsEmpty() const { return left == right || top == bottom; }
  int64_t GetWidth() const { return int64_t(right) - left; }
  int64_t GetHeight() const { return int64_t(bottom) - top; }
  bool operator==(const PsdRect&) const = default;
};

// Its data are the sizes of all rows, 16 bits each, and then the rows.
struct PsdChannelInfo {
  static constexpr int16_t kMask = -2;                  // the id of a layer's mask
  static constexpr uint16_t kPlain = 0, kPackBits = 1;  // ways of compression

  int16_t id = 0;             // of the merged image: its index
  uint64_t lengthOffset = 0;  // of the length in the layer's record
  uint64_t dataOffset = 0;    // of the compression in front of the data; of the merged image: of its rows
  uint64_t length = 0;        // from there

  bool HasRows() const { return length > 2; }  // for channels of layers
};

struct PsdLayerInfo {
  std::vector<PsdChannelInfo> channels;
  PsdRect rect, mask;
  uint64_t recordOffset = 0;
  uint64_t maskOffset = 0;  // of the mask's rectangle, when there is one
  std::string name;
};

struct PsdFileInfo {
  std::vector<PsdLayerInfo> layers;
  PsdRect bounds;  // of all layers and masks that are not empty
  const Zavuv::FS_Path* path = nullptr;
  uint32_t pixelFormat = 0;  // bits of a channel, and the kind of colours
  uint64_t channelDataOffset = 0;
  uint64_t layerSectionOffset = 0;
  uint64_t imageDataOffset = 0;
  std::vector<PsdChannelInfo> imageChannels;

  uint64_t GetRowSizesLength() const { return sizeof(uint16_t) * uint64_t(bounds.GetHeight()); }

  // False too for a document that can't be joined: all that is not empty must fill the picture, and have its
  // rows packed.
  bool Read(const Zavuv::FS_Path& strip, StitchTarget& target);
};

namespace TarvUtils_II {

bool HaveSameLayout(const PsdFileInfo& a, const PsdFileInfo& b);

}  // namespace TarvUtils_II
