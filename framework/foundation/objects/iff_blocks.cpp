#include "framework/foundation/objects/iff_blocks.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "framework/foundation/objects/persistent_registry.h"

constexpr uint8_t kBlockVersion = 1;

static uint32_t BeginExpectedBlock(FWStream& stream, IFFDispatcher& dispatcher, uint32_t expected) {
  uint32_t type, size;
  dispatcher.BeginReadBlock(stream, &type, &size);
  if (type != expected) throw IFFUnexpectedIFF();
  return size;
}

static void CheckVersion(FWStream& stream) {
  if (stream.ReadUChar() != kBlockVersion) throw IFFUnknownVersion();
}

// Before anything is skipped, or room is made for it.
static void CheckFits(FWStream& stream, int64_t size) {
  if (size > stream.GetStreamSize() - stream.GetPosition()) throw IFFUnexpectedSize();
}

// ---- Forms ----

void IFFBeginForm(FWStream& stream, IFFDispatcher& dispatcher, uint32_t formType) {
  dispatcher.BeginWriteBlock(stream, FourCC("FORM"));
  stream.WriteULong(formType);
}

void IFFEndForm(FWStream& stream, IFFDispatcher& dispatcher) {
  dispatcher.EndWriteBlock(stream, FourCC("FORM"));
}

void IFFBeginReadForm(FWStream& stream, IFFDispatcher& dispatcher, uint32_t* size, uint32_t* formType) {
  *size = BeginExpectedBlock(stream, dispatcher, FourCC("FORM"));
  *formType = stream.ReadULong();
}

void IFFEndReadForm(FWStream& stream, IFFDispatcher& dispatcher, uint32_t size) {
  dispatcher.EndReadBlock(stream, FourCC("FORM"), size);
}

// ---- Any block ----

void IFFSkipBlock(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type, uint32_t size) {
  CheckFits(stream, size);
  FWStream::Skip(stream, size);
  dispatcher.EndReadBlock(stream, type, size);
}

void IFFPeekBlockHeader(FWStream& stream, uint32_t* type, uint32_t* size) {
  FWStreamPositionSaver before(stream);
  *type = stream.ReadULong();
  *size = stream.ReadULong();
  before.Restore();
}

// ---- Single numbers ----

static void WriteNumberBlock(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type, uint32_t value) {
  dispatcher.BeginWriteBlock(stream, type);
  stream.WriteULong(value);
  dispatcher.EndWriteBlock(stream, type);
}

static uint32_t ReadNumberBlock(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type) {
  const uint32_t size = BeginExpectedBlock(stream, dispatcher, type);
  if (size != 4) throw IFFUnexpectedSize();
  const uint32_t value = stream.ReadULong();
  dispatcher.EndReadBlock(stream, type, size);
  return value;
}

void IFFWriteVersion(FWStream& stream, IFFDispatcher& dispatcher, uint32_t version) {
  WriteNumberBlock(stream, dispatcher, FourCC("vers"), version);
}
void IFFReadVersion(FWStream& stream, IFFDispatcher& dispatcher, uint32_t* version) {
  *version = ReadNumberBlock(stream, dispatcher, FourCC("vers"));
}
void IFFWriteSignature(FWStream& stream, IFFDispatcher& dispatcher, uint32_t signature) {
  WriteNumberBlock(stream, dispatcher, FourCC("sgtr"), signature);
}
void IFFReadSignature(FWStream& stream, IFFDispatcher& dispatcher, uint32_t* signature) {
  *signature = ReadNumberBlock(stream, dispatcher, FourCC("sgtr"));
}

// ---- Texts ----

void IFFWriteString(FWStream& stream, IFFDispatcher& dispatcher, std::string_view text) {
  dispatcher.BeginWriteBlock(stream, FourCC("strg"));
  stream.WriteUChar(kBlockVersion);
  stream.Write(text.data(), int64_t(text.size()));
  dispatcher.EndWriteBlock(stream, FourCC("strg"));
}

// Answers the size of the block; one byte less is the length of the text, which follows.
static uint32_t BeginString(FWStream& stream, IFFDispatcher& dispatcher) {
  const uint32_t size = BeginExpectedBlock(stream, dispatcher, FourCC("strg"));
  if (size < 1 || size > INT32_MAX) throw IFFUnexpectedSize();
  CheckFits(stream, size);
  CheckVersion(stream);
  return size;
}

void IFFReadString(FWStream& stream, IFFDispatcher& dispatcher, std::string& text) {
  const uint32_t size = BeginString(stream, dispatcher);
  text.resize(size - 1);
  stream.ReadBytes(text.data(), int64_t(text.size()));
  dispatcher.EndReadBlock(stream, FourCC("strg"), size);
}

void IFFReadString(FWStream& stream, IFFDispatcher& dispatcher, FWString& text) {
  std::string bytes;
  IFFReadString(stream, dispatcher, bytes);
  text = bytes;
}

void IFFReadString(FWStream& stream, IFFDispatcher& dispatcher, char* buffer, int32_t most) {
  const uint32_t size = BeginString(stream, dispatcher);
  const int32_t length = int32_t(size) - 1, taken = std::min(length, most);
  stream.ReadBytes(buffer, taken);
  buffer[taken] = 0;
  FWStream::Skip(stream, length - taken);
  dispatcher.EndReadBlock(stream, FourCC("strg"), size);
}

void IFFWriteFileRef(FWStream& stream, IFFDispatcher& dispatcher, const FWFilePath& path) {
  dispatcher.BeginWriteBlock(stream, FourCC("fref"));
  stream.WriteUChar(kBlockVersion);
  IFFWriteString(stream, dispatcher, path);
  stream.WriteChar(path.GetSeparator());
  dispatcher.EndWriteBlock(stream, FourCC("fref"));
}

void IFFReadFileRef(FWStream& stream, IFFDispatcher& dispatcher, FWFilePath* path) {
  const uint32_t size = BeginExpectedBlock(stream, dispatcher, FourCC("fref"));
  CheckVersion(stream);
  IFFReadString(stream, dispatcher, *path);
  path->ConvertSeparators(stream.ReadChar());
  dispatcher.EndReadBlock(stream, FourCC("fref"), size);
}

// ---- Ids of persistent objects ----

constexpr uint32_t kNoID = UINT32_MAX;

// Of the ids written since the last range was begun.
static struct {
  uint32_t lowest = kNoID;
  uint32_t highest = kNoID;
  int64_t position = -1;  // of the range in the file
} writtenIDs;

void IFFWriteObjectID(FWStream& stream, IFFDispatcher& dispatcher, uint32_t id) {
  if (writtenIDs.lowest == kNoID || id < writtenIDs.lowest) writtenIDs.lowest = id;
  if (writtenIDs.highest == kNoID || id > writtenIDs.highest) writtenIDs.highest = id;
  WriteNumberBlock(stream, dispatcher, FourCC("oid1"), id);
}

uint32_t IFFReadObjectID(FWStream& stream, IFFDispatcher& dispatcher) {
  return ReadNumberBlock(stream, dispatcher, FourCC("oid1"));
}

void IFFBeginObjectRange(FWStream& stream, IFFDispatcher& dispatcher) {
  dispatcher.BeginWriteBlock(stream, FourCC("oreg"));
  stream.WriteUChar(kBlockVersion);
  writtenIDs = {.position = FWStream::ReserveLong(stream)};
  FWStream::ReserveLong(stream);
  dispatcher.EndWriteBlock(stream, FourCC("oreg"));
}

void IFFPatchObjectRange(FWStream& stream) {
  FWStream::PatchLong(stream, writtenIDs.position, int32_t(writtenIDs.lowest));
  FWStream::PatchLong(stream, writtenIDs.position + 4, int32_t(writtenIDs.highest));
}

int32_t IFFReadObjectRange(FWStream& stream, IFFDispatcher& dispatcher) {
  const uint32_t size = BeginExpectedBlock(stream, dispatcher, FourCC("oreg"));
  CheckVersion(stream);
  const uint32_t lowest = stream.ReadULong();
  const uint32_t highest = stream.ReadULong();
  dispatcher.EndReadBlock(stream, FourCC("oreg"), size);
  return PersistentRegistry::BeginLoad(lowest, highest);
}

void IFFEndObjectLoad() {
  PersistentRegistry::CallLoadHooks();
  PersistentRegistry::EndLoad();
}

// ---- Points and matrices ----

static void WriteNumber(FWStream& stream, float value) { stream.WriteFloat(value); }
static void WriteNumber(FWStream& stream, double value) { stream.WriteDouble(value); }
static void ReadNumber(FWStream& stream, float& value) { value = stream.ReadFloat(); }
static void ReadNumber(FWStream& stream, double& value) { value = stream.ReadDouble(); }

template <class T>
static void WriteNumbers(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type,
                         std::span<const T> values) {
  dispatcher.BeginWriteBlock(stream, type);
  for (const T value : values) WriteNumber(stream, value);
  dispatcher.EndWriteBlock(stream, type);
}

template <class T>
static void ReadNumbers(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type, std::span<T> values) {
  const uint32_t size = BeginExpectedBlock(stream, dispatcher, type);
  if (size != values.size_bytes()) throw IFFUnexpectedSize();
  for (T& value : values) ReadNumber(stream, value);
  dispatcher.EndReadBlock(stream, type, size);
}

template <class T>
static void ReadPoints(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type, T* xyz, int32_t* count) {
  const uint32_t size = BeginExpectedBlock(stream, dispatcher, type);
  const int32_t stored = int32_t(size / (3 * sizeof(T)));
  const int32_t taken = std::min(stored, std::max(*count, 0));
  for (T& value : std::span(xyz, 3 * size_t(taken))) ReadNumber(stream, value);
  dispatcher.EndReadBlock(stream, type, size);
  *count = stored;
}

template <class T>
static std::unique_ptr<T[]> ReadNewPoints(FWStream& stream, IFFDispatcher& dispatcher, uint32_t type,
                                          int32_t* count) {
  const uint32_t size = BeginExpectedBlock(stream, dispatcher, type);
  if (size % (3 * sizeof(T)) != 0) throw IFFUnexpectedSize();
  CheckFits(stream, size);
  const size_t numbers = size / sizeof(T);
  auto xyz = std::make_unique<T[]>(numbers);
  for (T& value : std::span(xyz.get(), numbers)) ReadNumber(stream, value);
  dispatcher.EndReadBlock(stream, type, size);
  *count = int32_t(numbers / 3);
  return xyz;
}

void IFFWritePoint(FWStream& stream, IFFDispatcher& dispatcher, std::span<const float, 3> xyz) {
  WriteNumbers<float>(stream, dispatcher, FourCC("pnts"), xyz);
}
void IFFReadPoint(FWStream& stream, IFFDispatcher& dispatcher, std::span<float, 3> xyz) {
  ReadNumbers<float>(stream, dispatcher, FourCC("pnts"), xyz);
}
void IFFWritePointD(FWStream& stream, IFFDispatcher& dispatcher, std::span<const double, 3> xyz) {
  WriteNumbers<double>(stream, dispatcher, FourCC("pntd"), xyz);
}
void IFFReadPointD(FWStream& stream, IFFDispatcher& dispatcher, std::span<double, 3> xyz) {
  ReadNumbers<double>(stream, dispatcher, FourCC("pntd"), xyz);
}

void IFFWritePoints(FWStream& stream, IFFDispatcher& dispatcher, const float* xyz, int32_t count) {
  WriteNumbers<float>(stream, dispatcher, FourCC("ptas"), {xyz, 3 * size_t(count)});
}
void IFFReadPoints(FWStream& stream, IFFDispatcher& dispatcher, float* xyz, int32_t* count) {
  ReadPoints(stream, dispatcher, FourCC("ptas"), xyz, count);
}
void IFFWritePointsD(FWStream& stream, IFFDispatcher& dispatcher, const double* xyz, int32_t count) {
  WriteNumbers<double>(stream, dispatcher, FourCC("ptad"), {xyz, 3 * size_t(count)});
}
void IFFReadPointsD(FWStream& stream, IFFDispatcher& dispatcher, double* xyz, int32_t* count) {
  ReadPoints(stream, dispatcher, FourCC("ptad"), xyz, count);
}
std::unique_ptr<float[]> IFFReadNewPoints(FWStream& stream, IFFDispatcher& dispatcher, int32_t* count) {
  return ReadNewPoints<float>(stream, dispatcher, FourCC("ptas"), count);
}
std::unique_ptr<double[]> IFFReadNewPointsD(FWStream& stream, IFFDispatcher& dispatcher, int32_t* count) {
  return ReadNewPoints<double>(stream, dispatcher, FourCC("ptad"), count);
}

void IFFWriteMatrix(FWStream& stream, IFFDispatcher& dispatcher, std::span<const float, 16> matrix) {
  WriteNumbers<float>(stream, dispatcher, FourCC("mats"), matrix);
}
void IFFReadMatrix(FWStream& stream, IFFDispatcher& dispatcher, std::span<float, 16> matrix) {
  ReadNumbers<float>(stream, dispatcher, FourCC("mats"), matrix);
}
void IFFWriteMatrixD(FWStream& stream, IFFDispatcher& dispatcher, std::span<const double, 16> matrix) {
  WriteNumbers<double>(stream, dispatcher, FourCC("matd"), matrix);
}
void IFFReadMatrixD(FWStream& stream, IFFDispatcher& dispatcher, std::span<double, 16> matrix) {
  ReadNumbers<double>(stream, dispatcher, FourCC("matd"), matrix);
}
