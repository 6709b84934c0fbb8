#pragma once

#include <span>
#include <vector>

#include "engine/output/layers/layer_store.h"

// What a layered document holds, from the bottom to the top. A folder is a group, whose end and start are
// layers without an image.
namespace engine {

struct DocumentLayer {
  enum Kind : uint32_t { kImage = 0, kGroupStart = 1, kGroupEnd = 3 };  // as in the file

  Kind kind = kImage;
  const PString* folderName = nullptr;
  const LayerRec* layer = nullptr;  // the image; of a group's start the group's mask, null for none
  int64_t channelList = 0;          // its place in the file
};

struct DocumentChannel {
  // Where its rows come from, when it is no channel of the layer.
  static constexpr int32_t kNothing = -2, kOpaque = -1;

  int16_t id;  // -1 transparency, -2 mask, or a colour
  int32_t source;
};

struct DocumentLayers {
  std::vector<DocumentLayer> list;
  const LayerRec* merged = nullptr;  // stands for the whole picture; null for an empty document
  Rect picture;
};

DocumentLayers ListDocumentLayers();
bool AllFillThePicture(const DocumentLayers& layers);
std::span<const DocumentChannel> ChannelsOf(const DocumentLayer& layer);

}  // namespace engine
