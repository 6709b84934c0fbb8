#include "engine/output/layers/document_layers.h"

#include <algorithm>
#include <ranges>

#include "engine/runtime/rectangles.h"

namespace engine {

// ---- All layers ----

static bool IsShown(const LayerRec& layer) {
  return !layer.Has(LayerDesc::kFolderMask) && layer.pieces.count > 0;
}

static void AddFolder(DocumentLayers& layers, LayerFolderRec& folder) {
  const std::span all(folder.layers.begin(), folder.layers.end());
  if (std::ranges::none_of(all, IsShown)) return;
  layers.list.push_back({DocumentLayer::kGroupEnd, &folder.name});
  for (const LayerRec& layer : all | std::views::reverse | std::views::filter(IsShown)) {
    layers.list.push_back({DocumentLayer::kImage, &folder.name, &layer});
    // The first one of a shader, or else the lowest of the engine's own.
    if (!layers.merged || folder.kind == LayerFolderRec::kOfSet) layers.merged = &layer;
  }
  const LayerRec* mask = FolderMask(folder);
  if (mask && mask->pieces.count == 0) mask = nullptr;
  layers.list.push_back({DocumentLayer::kGroupStart, &folder.name, mask});
}

DocumentLayers ListDocumentLayers() {
  DocumentLayers layers;
  const std::span folders(layerStore.folders.begin(), layerStore.folders.end());
  for (const auto kind : {LayerFolderRec::kOfSet, LayerFolderRec::kGlows, LayerFolderRec::kBlur}) {
    for (LayerFolderRec& folder : folders | std::views::reverse) {
      if (folder.kind == kind) AddFolder(layers, folder);
    }
  }
  if (layers.merged) {
    for (const ImageChunkDesc& piece : layers.merged->pieces)
      layers.picture = UnionRect(layers.picture, piece.rect);
  }
  return layers;
}

// ---- Sizes ----

// Pieces of each channel follow each other from the top to the bottom.
static bool Fills(const LayerRec& layer, const Rect& picture) {
  int32_t ends[] = {picture.top, picture.top, picture.top, picture.top};
  for (const ImageChunkDesc& piece : layer.pieces) {
    const bool isWhole = piece.channel == ImageChunkDesc::kWholePixels;
    for (int32_t& end : isWhole ? std::span(ends) : std::span(ends).subspan(piece.channel, 1)) {
      if (piece.rect.left != picture.left || piece.rect.right != picture.right || piece.rect.top != end)
        return false;
      end = piece.rect.bottom;
    }
  }
  const auto channels = std::span(ends).first(layer.Has(LayerDesc::kFolderMask) ? 1 : 4);
  return std::ranges::all_of(channels, [&](int32_t end) { return end == picture.bottom; });
}

bool AllFillThePicture(const DocumentLayers& layers) {
  return std::ranges::all_of(layers.list, [&](const DocumentLayer& layer) {
    return !layer.layer || Fills(*layer.layer, layers.picture);
  });
}

// ---- Channels ----

std::span<const DocumentChannel> ChannelsOf(const DocumentLayer& layer) {
  constexpr int32_t kNothing = DocumentChannel::kNothing, kOpaque = DocumentChannel::kOpaque;
  static constexpr DocumentChannel kPlain[] = {{-1, 0}, {0, 1}, {1, 2}, {2, 3}};
  static constexpr DocumentChannel kMasked[] = {{-1, kOpaque}, {0, 1}, {1, 2}, {2, 3}, {-2, 0}};
  static constexpr DocumentChannel kOfGroup[] = {
      {-1, kNothing}, {0, kNothing}, {1, kNothing}, {2, kNothing}, {-2, 0}};
  if (layer.kind != DocumentLayer::kImage) return std::span(kOfGroup).first(layer.layer ? 5 : 4);
  if (layer.layer->Has(LayerDesc::kOwnTransparency)) return kMasked;
  return kPlain;
}

}  // namespace engine
