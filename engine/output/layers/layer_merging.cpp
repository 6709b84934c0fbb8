#include "engine/output/layers/layer_merging.h"

#include <algorithm>
#include <cstring>

#include "engine/runtime/color_word.h"
#include "engine/shading/pixel_fragment.h"

namespace engine {
namespace {

// ---- All layers ----

void Replace(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  std::memcpy(stored + merge.offset, fresh + merge.offset, merge.size);
}

void AddBits(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  for (uint32_t i = merge.offset; i < merge.offset + merge.size; ++i) stored[i] |= fresh[i];
}

void ReplaceBlank(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  const bool isBlank =
      std::memcmp(stored + merge.offset, layerStore.blankRecord + merge.offset, merge.size) == 0;
  if (isBlank) Replace(merge, stored, fresh);
}

// ---- Colours ----

// Red, green and blue end a colour, whether or not an alpha leads it.
constexpr uint32_t kChannels = 3, kColorBytes = 4;
uint32_t FirstChannel(const LayerMerge& merge) { return merge.offset + merge.size - kChannels; }
uint32_t FirstPassing(const LayerMerge& merge) { return merge.transparencyOffset + 1; }

// `mix` gives a channel from what both have there, and its number.
template <class Mix>
void MixChannels(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh, Mix mix) {
  const uint32_t first = FirstChannel(merge);
  for (uint32_t i = 0; i < kChannels; ++i)
    stored[first + i] = uint8_t(std::min(mix(stored[first + i], fresh[first + i], i), 255));
}

// Where all that lies in front is in other sets, the alpha comes from behind.
void TakeMissingAlpha(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  if (merge.size == kColorBytes && stored[merge.offset] == 0) stored[merge.offset] = fresh[merge.offset];
}

void Add(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  MixChannels(merge, stored, fresh, [](int front, int behind, uint32_t) { return front + behind; });
  TakeMissingAlpha(merge, stored, fresh);
}

// Of the light that comes from behind, the front lets its own part through.
void Filter(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  MixChannels(merge, stored, fresh,
              [](int front, int behind, uint32_t) { return (behind * front + 1) / 256; });
  stored[merge.offset] = 255;
}

// The front covers what its alpha says, and this all the rest.
void PutBehind(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  if (fresh[merge.offset] == 0) return;
  const int alpha = stored[merge.offset];
  MixChannels(merge, stored, fresh, [=](int front, int behind, uint32_t) {
    return (behind * (255 - alpha) + front * alpha) / 255;
  });
  stored[merge.offset] = 255;
}

// ---- Colours with a transparency layer ----

void AddThroughFront(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  const uint8_t* const passing = stored + FirstPassing(merge);
  MixChannels(merge, stored, fresh,
              [=](int front, int behind, uint32_t i) { return front + passing[i] * behind / 256; });
  TakeMissingAlpha(merge, stored, fresh);
}

// Each counts as much as it holds back.
void Average(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  const uint8_t* const passing = stored + FirstPassing(merge);
  const uint8_t* const passingBehind = fresh + FirstPassing(merge);
  MixChannels(merge, stored, fresh, [=](int front, int behind, uint32_t i) {
    const int frontShare = 255 - passing[i], share = 255 - passingBehind[i];
    return share == 0 ? front : (front * frontShare + behind * share) / (frontShare + share);
  });
  TakeMissingAlpha(merge, stored, fresh);
}

uint32_t ReadColor(const uint8_t* record, uint32_t offset, uint32_t size) {
  uint32_t word = WordOfColor(kOpaqueBlack);
  std::memcpy(reinterpret_cast<uint8_t*>(&word) + kColorBytes - size, record + offset, size);
  return word;
}

void WriteColor(uint8_t* record, uint32_t offset, uint32_t size, uint32_t word) {
  std::memcpy(record + offset, reinterpret_cast<const uint8_t*>(&word) + kColorBytes - size, size);
}

// As the picture itself does.
template <bool ownsTransparency>
void MergeFragment(const LayerMerge& merge, uint8_t* stored, const uint8_t* fresh) {
  uint32_t color = ReadColor(stored, merge.offset, merge.size);
  uint32_t passing = ReadColor(stored, merge.transparencyOffset, kColorBytes);
  MergePixelFragment(color, passing, ReadColor(fresh, merge.offset, merge.size),
                     ReadColor(fresh, merge.transparencyOffset, kColorBytes));
  WriteColor(stored, merge.offset, merge.size, color);
  if (ownsTransparency) WriteColor(stored, merge.transparencyOffset, kColorBytes, passing);
}

// ---- Which it is ----

auto PutterInPass(const LayerRec& layer, bool hasTransparency, uint32_t pass) -> decltype(LayerMerge::put) {
  const LayerDesc& desc = layer.desc;
  if (desc.type == LayerDesc::kMasks) return AddBits;
  if (!IsInPass(layer, pass)) return nullptr;
  if (pass == std::max(desc.firstPass, 1u)) return Replace;
  if (layer.Has(LayerDesc::kKeepsFirstPass)) return nullptr;

  const bool isOpaqueColor = IsOpaqueColor(layer);
  const bool isAdditive = layer.Has(LayerDesc::kAdditive);
  if (!isOpaqueColor && !IsColor(layer)) return ReplaceBlank;
  if (!hasTransparency) {
    if (isOpaqueColor) return Add;
    if (desc.channel == LayerDesc::kTransmission) return Filter;
    return isAdditive ? Add : PutBehind;
  }
  if (layer.Has(LayerDesc::kOwnTransparency)) return MergeFragment<true>;
  if (isOpaqueColor) return MergeFragment<false>;
  return isAdditive ? AddThroughFront : Average;
}

}  // namespace

LayerMerge LayerMergeInPass(const LayerRec& layer, uint32_t pass) {
  const LayerRec* transparency = FindLayer(layer.transparencyLayer);
  return {PutterInPass(layer, transparency, pass), layer.offset, layer.Size(),
          transparency ? transparency->offset : 0};
}

bool LayerMerge::TakesLight(const uint8_t* stored) const {
  const auto isBlack = [=](uint32_t first) {
    return !(stored[first] | stored[first + 1] | stored[first + 2]);
  };
  if (put == AddBits) return false;
  if (put == PutBehind) return stored[offset] != 255;
  if (put == Filter) return !isBlack(FirstChannel(*this));
  const bool isFiltered = put == AddThroughFront || put == MergeFragment<true> || put == MergeFragment<false>;
  const bool isEmpty = size == kColorBytes && stored[offset] == 0;
  return !isFiltered || isEmpty || !isBlack(FirstPassing(*this));
}

bool LayerMerge::Join(const LayerMerge& next) {
  if (put != Replace || next.put != Replace || offset + size != next.offset) return false;
  size += next.size;
  return true;
}

}  // namespace engine
