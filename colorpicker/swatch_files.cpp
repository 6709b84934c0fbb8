#include "colorpicker/swatch_files.h"

#include "common/four_char_code.h"
#include "framework/foundation/objects/iff_blocks.h"
#include "framework/foundation/streams/file_stream.h"
#include "framework/foundation/streams/safe_save.h"

constexpr uint8_t kBlockVersion = 1;
constexpr uint32_t kFileVersion = 0x010000C1;
constexpr uint32_t kSwatch = FourCC("SWCH"), kCollection = FourCC("SWCC");

// ---- Blocks ----

// Answers the size of the block, whose version has been read.
static uint32_t BeginBlock(FWStream& stream, IFFDispatcher& dispatcher, uint32_t expected) {
  uint32_t type, size;
  dispatcher.BeginReadBlock(stream, &type, &size);
  if (type != expected) throw IFFUnexpectedIFF();
  if (stream.ReadUChar() == 0) throw IFFUnknownVersion();
  return size;
}

static void WriteColor(FWStream& stream, const FWRGBTriple& color) {
  const uint8_t bytes[] = {color.red, color.green, color.blue};
  stream.Write(bytes, sizeof bytes);
}

static FWRGBTriple ReadColor(FWStream& stream) {
  uint8_t bytes[3];
  stream.ReadBytes(bytes, sizeof bytes);
  return {bytes[0], bytes[1], bytes[2]};
}

void WriteSwatchBlock(FWStream& stream, IFFDispatcher& dispatcher, const CSwatch& swatch) {
  dispatcher.BeginWriteBlock(stream, FourCC("swch"));
  stream.WriteUChar(kBlockVersion);
  IFFWriteString(stream, dispatcher, swatch.name);
  stream.WriteULong(uint32_t(swatch.colors.size()));
  for (const FWRGBTriple& color : swatch.colors) WriteColor(stream, color);
  dispatcher.EndWriteBlock(stream, FourCC("swch"));
}

void ReadSwatchBlock(FWStream& stream, IFFDispatcher& dispatcher, CSwatch& swatch) {
  const int64_t start = stream.GetPosition() + 8;  // behind type and size
  const uint32_t size = BeginBlock(stream, dispatcher, FourCC("swch"));
  CSwatch read;
  IFFReadString(stream, dispatcher, read.name);
  const uint32_t count = stream.ReadULong();
  const int64_t rest = start + size - stream.GetPosition();
  if (count > CSwatch::kMostColors || rest != 3 * int64_t(count)) throw IFFUnexpectedSize();
  for (uint32_t i = 0; i < count; ++i) read.colors.push_back(ReadColor(stream));
  dispatcher.EndReadBlock(stream, FourCC("swch"), size);
  swatch = std::move(read);
}

void WriteSwatchCollectionBlock(FWStream& stream, IFFDispatcher& dispatcher, const CSwatchList& list) {
  dispatcher.BeginWriteBlock(stream, FourCC("swcc"));
  stream.WriteUChar(kBlockVersion);
  stream.WriteULong(uint32_t(list.Count()));
  for (int32_t i = 0; i < list.Count(); ++i) WriteSwatchBlock(stream, dispatcher, *list.Get(i));
  dispatcher.EndWriteBlock(stream, FourCC("swcc"));
}

void ReadSwatchCollectionBlock(FWStream& stream, IFFDispatcher& dispatcher, CSwatchList& list) {
  const uint32_t size = BeginBlock(stream, dispatcher, FourCC("swcc"));
  CSwatchList read;
  for (uint32_t count = stream.ReadULong(); count > 0; --count)
    ReadSwatchBlock(stream, dispatcher, *read.Append(std::make_unique<CSwatch>()));
  dispatcher.EndReadBlock(stream, FourCC("swcc"), size);
  list.Append(std::move(read));
}

// ---- Files ----

template <class Content>
static void WriteFile(const FWFilePath& path, uint32_t signature, const Content& content,
                      void (*writeBlock)(FWStream&, IFFDispatcher&, const Content&)) {
  FWSafeSave save(FWByteOrder::big, path, 0);
  FWStream& stream = *save.GetStream();
  IFFDispatcher dispatcher;
  IFFWriteSignature(stream, dispatcher, signature);
  IFFWriteVersion(stream, dispatcher, kFileVersion);
  writeBlock(stream, dispatcher, content);
  save.Commit();
}

template <class Content>
static void ReadFile(const FWFilePath& path, uint32_t signature, const char* wrongSignature, Content& content,
                     void (*readBlock)(FWStream&, IFFDispatcher&, Content&)) {
  FWFileStream stream(FWAccess::read, FWByteOrder::big, path);
  IFFDispatcher dispatcher;
  uint32_t found, version;
  IFFReadSignature(stream, dispatcher, &found);
  if (found != signature) throw FWException(wrongSignature);
  IFFReadVersion(stream, dispatcher, &version);
  if (version < kFileVersion) throw FWException("the version of the swatches file was unknown");
  readBlock(stream, dispatcher, content);
}

void WriteSwatchFile(const FWFilePath& path, const CSwatch& swatch) {
  WriteFile(path, kSwatch, swatch, WriteSwatchBlock);
}
void ReadSwatchFile(const FWFilePath& path, CSwatch& swatch) {
  ReadFile(path, kSwatch, "the signature of the swatch file was wrong", swatch, ReadSwatchBlock);
}
void WriteSwatchCollection(const FWFilePath& path, const CSwatchList& list) {
  WriteFile(path, kCollection, list, WriteSwatchCollectionBlock);
}
void ReadSwatchCollection(const FWFilePath& path, CSwatchList& list) {
  ReadFile(path, kCollection, "the signature of the swatches file was wrong", list,
           ReadSwatchCollectionBlock);
}

void ReadColorTable(const FWFilePath& path, CSwatch& swatch) {
  FWFileStream stream(FWAccess::read, FWByteOrder::big, path);
  std::vector<FWRGBTriple> colors(256);
  for (FWRGBTriple& color : colors) color = ReadColor(stream);
  swatch.colors = std::move(colors);
}
