#include "engine/output/layers/layered_document.h"

#include <algorithm>
#include <array>

#include "common/four_char_code.h"
#include "engine/output/layers/document_layers.h"
#include "engine/output/layers/layer_file.h"
#include "engine/output/layers/layer_processing.h"
#include "engine/output/layers/packed_rows.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/progress.h"

// A file of type '8BPS', version 1: a header, records of all layers, their channels, and the merged image.
namespace engine {

constexpr uint32_t kTag = FourCC("LAYR"), kSignature = FourCC("8BIM");

static void ReportTooLarge(const FileSpec* document) {
  ReportMessage(kTag, 23, TempPString("This picture is too large for a layered document: "), document);
}

// Begins with a length word, which counts all that is written behind it while this lives.
class MeasuredPart {
 public:
  explicit MeasuredPart(FileSpec* file) : file(file), start(BfioWriteLength(file)) { BfioWriteLong(file, 0); }
  ~MeasuredPart() {
    const int64_t length = BfioWriteLength(file) - start - 4;
    if (length > UINT32_MAX) ReportTooLarge(file);
    BfioWriteLongAt(file, uint32_t(length), start);
  }
  MeasuredPart(const MeasuredPart&) = delete;

 private:
  FileSpec* const file;
  const int64_t start;
};

static void WriteRect(FileSpec* file, const Rect& rect) {
  BfioWriteLongs(file,
                 {uint32_t(rect.top), uint32_t(rect.left), uint32_t(rect.bottom), uint32_t(rect.right)});
}

// ---- Records ----

static void WriteMaskData(FileSpec* file, const Rect& mask) {
  constexpr uint8_t kMovesWithLayer = 1;
  const MeasuredPart data(file);
  WriteRect(file, mask);
  BfioWriteByte(file, 0);
  BfioWriteByte(file, kMovesWithLayer);
  BfioWriteShort(file, 0);
}

static void WriteBlendingRanges(FileSpec* file, size_t channelCount) {
  constexpr uint32_t kAllValues = 0xFFFF;  // from black to white
  const MeasuredPart ranges(file);
  for (size_t i = 0; i < 2 * channelCount; ++i) BfioWriteLong(file, kAllValues);
}

static void WriteName(FileSpec* file, std::string_view name) {
  BfioWritePString(file, TempPString(name));
  BfioWriteZeros(file, 3 - name.size() % 4);
}

static void WriteExtraWord(FileSpec* file, uint32_t key, uint32_t value) {
  BfioWriteLongs(file, {kSignature, key, sizeof value, value});
}

static void WriteImageExtras(FileSpec* file, const LayerRec& layer, size_t channelCount) {
  WriteBlendingRanges(file, channelCount);
  WriteName(file, layer.desc.name.View());
  if (layer.Has(LayerDesc::kAdditive)) WriteExtraWord(file, FourCC("tsly"), 0);  // its alpha is no shape
}

static void WriteGroupExtras(FileSpec* file, const DocumentLayer& group) {
  constexpr size_t kMostChannels = 5;
  WriteBlendingRanges(file, kMostChannels);
  WriteName(file, group.kind == DocumentLayer::kGroupEnd ? "</Layer group>" : group.folderName->View());
  WriteExtraWord(file, FourCC("lsct"), group.kind);
}

// Lengths of channels are told when they are written.
static void WriteRecord(FileSpec* file, DocumentLayer& layer, const Rect& picture) {
  const bool isImage = layer.kind == DocumentLayer::kImage;
  const auto channels = ChannelsOf(layer);
  WriteRect(file, isImage ? picture : Rect());
  BfioWriteShort(file, uint16_t(channels.size()));
  layer.channelList = BfioWriteLength(file);
  for (const DocumentChannel& channel : channels) {
    BfioWriteShort(file, uint16_t(channel.id));
    BfioWriteLong(file, 0);
  }
  BfioWriteLongs(file, {kSignature, isImage ? layer.layer->desc.blend : FourCC("norm")});
  for (const uint8_t byte : {255, 0, isImage ? 0x08 : 0x18, 0}) BfioWriteByte(file, byte);  // opacity, flags
  const MeasuredPart extras(file);
  if (channels.size() == 5) {
    WriteMaskData(file, picture);
  } else {
    BfioWriteLong(file, 0);
  }
  if (isImage) {
    WriteImageExtras(file, *layer.layer, channels.size());
  } else {
    WriteGroupExtras(file, layer);
  }
}

// ---- Channels ----

enum class Part { lengths, rows };

static void CopyPieces(FileSpec* file, const LayerRec& layer, uint32_t channel, Part part) {
  FileSpec* const images = OpenLayerFile();
  for (const ImageChunkDesc& piece : layer.pieces) {
    if (piece.channel != channel || !CheckHostCallback()) continue;
    const int64_t lengths = piece.rect.height * int64_t(sizeof(uint16_t));
    BfioSeek(images, part == Part::lengths ? piece.offset : piece.offset + lengths);
    BfioCopyBytes(images, file, uint64_t(part == Part::lengths ? lengths : piece.length - lengths));
  }
}

// The light of a glow has no shape.
static void PackWholePixels(PackedRows& rows, const LayerRec& layer, uint32_t channel) {
  const bool isOpaque = channel == 0 && layer.desc.kind == kGlowPiece;
  FileSpec* const images = OpenLayerFile();
  for (const ImageChunkDesc& piece : layer.pieces) {
    BfioSeek(images, piece.offset);
    for (int32_t y = 0; y < piece.rect.height && CheckHostCallback(); ++y) {
      rows.Add([=](int32_t) {
        const uint32_t pixel = BfioReadLong(images);
        return isOpaque ? uint8_t(255) : uint8_t(pixel >> (24 - 8 * channel));
      });
    }
  }
}

// The lengths of all rows, then the rows.
static void WriteImage(FileSpec* file, const LayerRec& layer, std::span<const uint32_t> channels,
                       const Rect& picture) {
  if (layer.pieces[0].channel == ImageChunkDesc::kWholePixels) {
    PackedRows rows(file, picture.width, int64_t(picture.height) * int64_t(channels.size()));
    for (const uint32_t channel : channels) PackWholePixels(rows, layer, channel);
  } else {
    for (const Part part : {Part::lengths, Part::rows}) {
      for (const uint32_t channel : channels) CopyPieces(file, layer, channel, part);
    }
  }
}

static void WriteOpaqueImage(FileSpec* file, const Rect& picture) {
  PackedRows rows(file, picture.width, picture.height);
  for (int32_t y = 0; y < picture.height && CheckHostCallback(); ++y) {
    rows.Add([](int32_t) { return uint8_t(255); });
  }
}

constexpr uint16_t kPlain = 0, kPackBits = 1;

static void WriteChannel(FileSpec* file, const LayerRec* layer, int32_t source, const Rect& picture) {
  BfioWriteShort(file, source == DocumentChannel::kNothing ? kPlain : kPackBits);
  if (source == DocumentChannel::kOpaque) return WriteOpaqueImage(file, picture);
  if (source >= 0) WriteImage(file, *layer, std::array{uint32_t(source)}, picture);
}

static void WriteChannels(FileSpec* file, const DocumentLayer& layer, const Rect& picture) {
  int64_t lengthPlace = layer.channelList + 2;
  for (const DocumentChannel& channel : ChannelsOf(layer)) {
    const int64_t start = BfioWriteLength(file);
    WriteChannel(file, layer.layer, channel.source, picture);
    BfioWriteLongAt(file, uint32_t(BfioWriteLength(file) - start), lengthPlace);
    lengthPlace += 6;
  }
}

// ---- The document ----

static void WriteHeader(FileSpec* file, const Rect& picture) {
  constexpr uint16_t kVersion = 1, kChannels = 3, kBits = 8, kRgb = 3;
  BfioWriteLong(file, FourCC("8BPS"));
  BfioWriteShorts(file, {kVersion, 0, 0, 0, kChannels});
  BfioWriteLongs(file, {uint32_t(picture.height), uint32_t(picture.width)});
  BfioWriteShorts(file, {kBits, kRgb});
  BfioWriteLongs(file, {0, 0});  // no palette, no resources
}

static void WriteLayers(FileSpec* file, DocumentLayers& layers, ProgressMeter& progress) {
  const MeasuredPart withMasks(file);
  {
    const MeasuredPart part(file);
    BfioWriteShort(file, uint16_t(layers.list.size()));
    for (DocumentLayer& layer : layers.list) WriteRecord(file, layer, layers.picture);
    for (const DocumentLayer& layer : layers.list) {
      WriteChannels(file, layer, layers.picture);
      if (!ProgressMeterAdd(progress, 1)) break;
    }
  }
  BfioWriteZeros(file, BfioWriteLength(file) % 2);
}

static void WritePSD(FileSpec* file, DocumentLayers& layers) {
  constexpr int32_t kMostPixels = 30000;  // on a side
  constexpr size_t kMostLayers = INT16_MAX;
  const Rect& picture = layers.picture;
  if (std::max(picture.width, picture.height) > kMostPixels || layers.list.size() > kMostLayers)
    return ReportTooLarge(file);
  if (!AllFillThePicture(layers))
    return ReportMessage(kTag, 24, TempPString("The layers of this document differ in size: "), file);
  if (!BfioCreateWrite(file)) return;
  ProgressMeter progress;
  ProgressMeterBegin(progress, "Writing PSD", "", layers.list.size() + 1, 100);
  WriteHeader(file, picture);
  WriteLayers(file, layers, progress);
  BfioWriteShort(file, kPackBits);
  WriteImage(file, *layers.merged, std::array{1u, 2u, 3u}, picture);
  EndProgress();
  BfioCloseWrite(file);
}

void LayrFinishFrame() {
  if (!LayrIsActive() || errors.AbortFlag) return;
  ProcessLayers();
  if (layerStore.document && TurnLayerFileToReading()) {
    DocumentLayers layers = ListDocumentLayers();
    if (layers.merged) WritePSD(layerStore.document, layers);
  }
  CloseLayerFile();
}

}  // namespace engine
