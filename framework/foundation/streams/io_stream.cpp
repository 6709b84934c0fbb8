#include "framework/foundation/streams/io_stream.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <string>

#include "common/extended_number.h"
#include "framework/foundation/streams/file_stream.h"
#include "framework/foundation/streams/memory_stream.h"
#include "framework/foundation/streams/record_layout.h"
#include "framework/foundation/text/text.h"

FWIOStream::FWIOStream(const FWFilePath* path, int32_t mode, int32_t layout)
    : stream(std::make_unique<FWFileStream>(mode == 3 ? FWAccess::readWrite : FWAccess(mode),
                                            FWGetLayoutRow(layout).byteOrder, *path)),
      layout(layout) {}

FWIOStream::FWIOStream(const void* data, int64_t length, int32_t layout)
    : stream(std::make_unique<FWMemoryStream>(FWAccess::readWrite, FWGetLayoutRow(layout).byteOrder, data,
                                              length)),
      layout(layout) {}

FWIOStream::~FWIOStream() {
  if (progress) progress(100, 100);
}

void FWIOStream::ReportProgress() {
  if (!progress) return;
  constexpr int32_t kTicksBetweenReports = 500;
  const int64_t now = FWTickCount();
  if (now < nextReport) return;
  progress(GetPosition(), GetSize());
  nextReport = now + kTicksBetweenReports;
}

const uint8_t* FWIOStream::GetMemoryData() const {
  const auto memory = dynamic_cast<const FWMemoryStream*>(stream.get());
  return memory ? memory->GetData() : nullptr;
}

// ---- Numbers and bytes ----

template <class T>
T FWIOStream::Reported(T value) {
  ReportProgress();
  return value;
}

uint8_t FWIOStream::ReadByte() { return Reported(stream->ReadUChar()); }
int16_t FWIOStream::ReadShort() { return Reported(stream->ReadShort()); }
int32_t FWIOStream::ReadLong() { return Reported(stream->ReadLong()); }
float FWIOStream::ReadFloat() { return Reported(stream->ReadFloat()); }
double FWIOStream::ReadDouble() { return Reported(stream->ReadDouble()); }
int64_t FWIOStream::Read(void* buffer, int64_t count) { return Reported(stream->Read(buffer, count)); }

double FWIOStream::ReadExtended() {
  uint8_t bytes[12];
  stream->ReadBytes(bytes, sizeof bytes);
  return Reported(FWExtended12ToDouble(bytes));
}

void FWIOStream::Skip(int64_t count) {
  FWStream::Skip(*stream, count);
  ReportProgress();
}

void FWIOStream::WriteByte(int32_t value) {
  stream->WriteUChar(uint8_t(value));
  ReportProgress();
}

void FWIOStream::WriteShort(int16_t value) {
  stream->WriteShort(value);
  ReportProgress();
}

void FWIOStream::WriteLong(int32_t value) {
  stream->WriteLong(value);
  ReportProgress();
}

void FWIOStream::WriteFloat(float value) {
  stream->WriteFloat(value);
  ReportProgress();
}

void FWIOStream::WriteDouble(double value) {
  stream->WriteDouble(value);
  ReportProgress();
}

void FWIOStream::WriteExtended(double value) {
  uint8_t bytes[12];
  FWDoubleToExtended12(value, bytes);
  Write(bytes, sizeof bytes);
}

void FWIOStream::Write(const void* data, int64_t count) {
  stream->Write(data, count);
  ReportProgress();
}

// ---- Positions ----

void FWIOStream::PatchPosition(int64_t position) { PatchOffset(position, GetPosition()); }
void FWIOStream::PatchSize(int64_t position) { PatchOffset(position, GetPosition() - position - 4); }

void FWIOStream::PatchOffset(int64_t position, int64_t offset) {
  if (offset != int32_t(offset)) throw FWWriteFailedException();
  PatchLong(position, int32_t(offset));
}

// ---- Texts ----

// Hands over the bytes of a text, the 0 at its end too. Answers their number.
template <class Take>
int64_t FWIOStream::ReadText(Take take) {
  const int64_t left = GetSize() - GetPosition();
  for (int64_t count = 1; count <= left; ++count) {
    const uint8_t byte = ReadByte();
    const bool ends = byte == 0 || count == left;
    take(ends ? '\0' : char(byte));
    if (ends) return count;
  }
  return 0;
}

void FWIOStream::ReadCString(FWString& out) {
  std::string text;
  out = text;
  if (ReadText([&](char character) { text += character; }) == 0) throw FWReadFailedException();
  text.pop_back();
  out = text;
}

int64_t FWIOStream::ReadCStringBuffer(char* buffer, int32_t most) {
  const int32_t room = buffer ? std::max(most, 0) : 0;
  if (room > 0) buffer[0] = 0;
  int32_t stored = 0;
  return ReadText([&](char character) {
    if (stored == room) return;
    buffer[stored] = stored + 1 == room ? '\0' : character;
    ++stored;
  });
}

void FWIOStream::SkipCString() {
  ReadText([](char) {});
}

void FWIOStream::WriteCString(const char* text, int32_t most) {
  if (text) Write(text, int64_t(strnlen(text, size_t(std::max(most, 0)))));
  WriteByte(0);
}

void FWIOStream::WriteString(const FWDynamicString& text) { WriteCString(text.GetText(), text.GetLength()); }

// ---- Records ----

namespace {

struct FieldKind {
  char letter;
  FWFieldType type;
  int32_t numbers = 1;

  int32_t Size() const { return FWGetLayoutRow(FWGetHostLayout()).sizes[type] * numbers; }
};

constexpr FieldKind kFieldKinds[] = {
    {'b', kFWChar},   {'c', kFWChar},   {'s', kFWShort},     {'l', kFWLong},       {'f', kFWFloat},
    {'d', kFWDouble}, {'X', kFWDouble}, {'C', kFWDouble, 3}, {'M', kFWDouble, 16},
};

int64_t PaddingBefore(int64_t position, FWFieldType type, int32_t layout) {
  const int64_t alignment = FWGetLayoutRow(layout).alignments[type];
  return (alignment - position % alignment) % alignment;
}

// Calls for each field with its offset in the record. Answers the size of the record.
template <class Visit>
int64_t VisitFields(const char* format, Visit visit) {
  const char* const end = format + std::strlen(format);
  int64_t offset = 0;
  while (format < end) {
    uint32_t count = 1;
    format = std::from_chars(format, end, count).ptr;
    const auto kind = std::ranges::find(kFieldKinds, *format++, &FieldKind::letter);
    if (kind == std::end(kFieldKinds)) continue;
    for (; count > 0; --count) {
      offset += PaddingBefore(offset, kind->type, FWGetHostLayout());
      visit(*kind, offset);
      offset += kind->Size();
    }
  }
  return offset;
}

}  // namespace

int64_t FWIOStream::ReadFormat(void* record, const char* format, int64_t recordSize) {
  if (!record || !format) return 0;
  const int64_t start = GetPosition();
  VisitFields(format, [&](const FieldKind& kind, int64_t offset) {
    uint8_t padding[8], unused[16 * sizeof(double)];
    stream->ReadBytes(padding, PaddingBefore(GetPosition(), kind.type, layout));
    const bool fits = offset + kind.Size() <= recordSize;
    uint8_t* field = fits ? static_cast<uint8_t*>(record) + offset : unused;
    const auto store = [&](auto value) {
      std::memcpy(field, &value, sizeof value);
      field += sizeof value;
    };
    for (int32_t i = 0; i < kind.numbers; ++i) {
      switch (kind.letter) {
        case 'b':
        case 'c':
          store(ReadByte());
          break;
        case 's':
          store(ReadShort());
          break;
        case 'l':
          store(ReadLong());
          break;
        case 'f':
          store(ReadFloat());
          break;
        case 'd':
          store(ReadDouble());
          break;
        default:
          store(ReadExtended());
      }
    }
  });
  return GetPosition() - start;
}

int64_t FWIOStream::WriteFormat(const void* record, const char* format) {
  if (!record || !format) return 0;
  return VisitFields(format, [&](const FieldKind& kind, int64_t offset) {
    constexpr uint8_t kPadding[8] = {};
    stream->Write(kPadding, PaddingBefore(GetPosition(), kind.type, layout));
    const uint8_t* field = static_cast<const uint8_t*>(record) + offset;
    const auto load = [&]<class T>(T value) {
      std::memcpy(&value, field, sizeof value);
      field += sizeof value;
      return value;
    };
    for (int32_t i = 0; i < kind.numbers; ++i) {
      switch (kind.letter) {
        case 'b':
        case 'c':
          WriteByte(load(uint8_t()));
          break;
        case 's':
          WriteShort(load(int16_t()));
          break;
        case 'l':
          WriteLong(load(int32_t()));
          break;
        case 'f':
          WriteFloat(load(float()));
          break;
        case 'd':
          WriteDouble(load(double()));
          break;
        default:
          WriteExtended(load(double()));
      }
    }
  });
}
