#include "engine/output/layers/layer_file.h"

#include <algorithm>
#include <string>

#include "common/four_char_code.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"

// Chunks of u32 id, u32 length of the rest, data; big-endian.
//   'SELF'  u32 folder count; of each folder a PString name, u32 layer count, and the layers
//   'IMAG'  u32 left, top, right, bottom, layer or kind, channel; then packed rows, or words of whole pixels
namespace engine {

constexpr uint32_t kFolders = FourCC("SELF"), kImage = FourCC("IMAG");
constexpr int64_t kImageHead = 24;

static FileSpec* LayerFile() {
  const TemporaryFile* file = run.animation.layerFile.get();
  return file ? static_cast<FileSpec*>(*file) : nullptr;
}

FileSpec* OpenLayerFile() {
  FileSpec* file = LayerFile();
  return file && file->buffer ? file : nullptr;
}

// ---- Folders ----

// The fields of a stored layer in their order.
template <class Number, class Bytes>
static void VisitFields(LayerRec& layer, Number number, Bytes bytes) {
  LayerDesc& desc = layer.desc;
  number(desc.id);
  number(desc.flags);
  number(desc.type);
  number(desc.size);
  number(desc.channel);
  bytes(desc.defaultValue);
  number(desc.bits);
  number(desc.blend);
  bytes(desc.name);
  number(desc.kind);
  number(layer.offset);
  number(layer.transparencyLayer);
}

static void WriteFolders(FileSpec* file) {
  const int64_t start = BfioWriteLength(file);
  BfioWriteLongs(file, {kFolders, 0, uint32_t(layerStore.folders.count)});
  for (LayerFolderRec& folder : layerStore.folders) {
    BfioWritePString(file, folder.name);
    BfioWriteLong(file, uint32_t(folder.layers.count));
    for (LayerRec& layer : folder.layers) {
      VisitFields(
          layer, [=](auto number) { BfioWriteLong(file, uint32_t(number)); },
          [=](const auto& bytes) { BfioWriteBytes(file, &bytes, sizeof bytes); });
    }
  }
  BfioWriteLongAt(file, uint32_t(BfioWriteLength(file) - start - 8), start + 4);
}

static bool ReadLayer(FileSpec* file, LayerFolderRec& folder) {
  LayerRec stored;
  VisitFields(
      stored, [=](auto& number) { number = BfioReadLong(file); },
      [=](auto& bytes) { BfioReadBytes(file, &bytes, sizeof bytes); });
  const uint32_t id = stored.desc.id;
  LayerRec* layer = errors.AbortFlag ? nullptr : AddLayer(folder, stored.desc);
  if (!layer || layer->desc.id != id) return false;
  layer->offset = stored.offset;
  layer->transparencyLayer = stored.transparencyLayer;
  return true;
}

static bool ReadFolder(FileSpec* file) {
  LayerFolderRec* folder = NewLayerFolder(BfioReadPString(file));
  const uint32_t layerCount = BfioReadLong(file);
  for (uint32_t i = 0; folder && i < layerCount; ++i) {
    if (!ReadLayer(file, *folder)) return false;
  }
  return folder && !errors.AbortFlag;
}

static bool ReadFolders(FileSpec* file) {
  uint32_t id, size;
  BfioReadChunkHeader(file, &id, &size);
  if (id != kFolders) return false;
  const uint32_t folderCount = BfioReadLong(file);
  for (uint32_t i = 0; i < folderCount; ++i) {
    if (!ReadFolder(file)) return false;
  }
  return !errors.AbortFlag;
}

// ---- Images ----

ImageChunkDesc BeginLayerPiece(uint32_t id, const Rect& pixels, uint32_t channel, int64_t length) {
  FileSpec* file = LayerFile();
  BfioWriteLongs(file, {kImage, uint32_t(kImageHead + length), uint32_t(pixels.left), uint32_t(pixels.top),
                        uint32_t(pixels.right), uint32_t(pixels.bottom), id, channel});
  return {.rect = pixels, .channel = channel, .offset = BfioWriteLength(file), .length = length};
}

void EndLayerPiece(ImageChunkDesc& piece) {
  FileSpec* file = LayerFile();
  piece.length = BfioWriteLength(file) - piece.offset;
  BfioWriteLongAt(file, uint32_t(kImageHead + piece.length), piece.offset - kImageHead - 4);
}

static LayerFolderRec* FindOrMakeFolder(LayerFolderRec::Kind kind, const char* name) {
  for (LayerFolderRec& folder : layerStore.folders) {
    if (folder.kind == kind) return &folder;
  }
  return NewLayerFolder(TempPString(name), kind);
}

static LayerRec* AddEngineLayer(LayerFolderRec& folder, uint32_t kind, const std::string& name) {
  LayerDesc desc;
  desc.type = kind == kGlowPiece ? LayerDesc::kOpaqueColor : LayerDesc::kColor;
  desc.kind = kind;
  desc.name = plugin_protocol::LayerNamed(name);
  return AddLayer(folder, desc);
}

bool AddWholePiece(uint32_t kind, const ImageChunkDesc& piece) {
  const bool isGlow = kind == kGlowPiece;
  LayerFolderRec* folder = isGlow ? FindOrMakeFolder(LayerFolderRec::kGlows, "Glows")
                                  : FindOrMakeFolder(LayerFolderRec::kBlur, "Blur");
  if (!folder) return false;
  LayerRec* last = folder->layers.count > 0 ? folder->layers.end() - 1 : nullptr;
  if (last && last->pieces.count > 0 && (last->pieces.end() - 1)->rect.bottom == piece.rect.top)
    return last->pieces.Append(piece);
  const std::string name =
      isGlow ? "Layer " + std::to_string(folder->layers.count + 1) : std::string("Motion Blur");
  LayerRec* layer = AddEngineLayer(*folder, kind, name);
  return layer && layer->pieces.Append(piece);
}

static bool IsSound(const ImageChunkDesc& piece) {
  const Rect& rect = piece.rect;
  if (rect.width <= 0 || rect.height <= 0) return false;
  if (piece.channel == ImageChunkDesc::kWholePixels)
    return piece.length == int64_t(rect.width) * rect.height * int64_t(sizeof(uint32_t));
  return piece.channel < 4 && piece.length >= rect.height * int64_t(sizeof(uint16_t));
}

static int32_t ReadEdge(FileSpec* file) { return int32_t(std::min<uint32_t>(BfioReadLong(file), INT16_MAX)); }

static bool ReadImage(FileSpec* file, uint32_t size) {
  const int32_t left = ReadEdge(file), top = ReadEdge(file), right = ReadEdge(file), bottom = ReadEdge(file);
  const uint32_t id = BfioReadLong(file);
  ImageChunkDesc piece;
  piece.channel = BfioReadLong(file);
  piece.offset = BfioTell(file);
  piece.length = size - kImageHead;
  SetRect(piece.rect, left, top, right, bottom);
  if (errors.AbortFlag || !IsSound(piece)) return false;
  if (piece.channel == ImageChunkDesc::kWholePixels)
    return (id == kGlowPiece || id == kBlurPiece) && AddWholePiece(id, piece);
  LayerRec* layer = FindLayer(id);
  return layer && layer->pieces.Append(piece);
}

static bool ReadImages(FileSpec* file) {
  while (!BfioAtEnd(file)) {
    uint32_t id, size;
    BfioReadChunkHeader(file, &id, &size);
    const int64_t end = BfioTell(file) + size;
    if (end > BfioGetLength(file) || (id == kImage && !ReadImage(file, size))) return false;
    BfioSeek(file, end);
  }
  return !errors.AbortFlag;
}

// ---- Its life ----

bool CreateLayerFile() {
  FileSpec* file = LayerFile();
  if (!file || !BfioCreateWrite(file)) return false;
  WriteFolders(file);
  return !errors.AbortFlag;
}

bool AppendToLayerFile() {
  FileSpec* file = LayerFile();
  if (errors.AbortFlag || !AnioOutputExists(file) || !BfioOpenWrite(file)) return false;
  BfioSeekWrite(file, AnioGetFileLength(file));
  return !errors.AbortFlag;
}

// Without waiting for the disk: nobody needs the file after the run.
static void Close(FileSpec* file) {
  if (file->buffer->writing) BfioFlush(file);
  BfioCloseRead(file);
}

bool TurnLayerFileToReading() {
  FileSpec* file = LayerFile();
  Close(file);
  if (errors.AbortFlag || !BfioOpenRead(file)) return false;
  if (layerStore.folders.count > 0 || (ReadFolders(file) && ReadImages(file))) return true;
  ReportOutOfMemory(FourCC("LAYR"), 22, 0);
  return false;
}

void CloseLayerFile() {
  FileSpec* file = OpenLayerFile();
  if (!file) return;
  Close(file);
  if (layerStore.document) AnioDelete(file);
}

}  // namespace engine
