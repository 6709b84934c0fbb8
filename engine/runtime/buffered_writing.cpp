#include <algorithm>
#include <cstring>

#include "engine/runtime/buffered_file.h"

// The system's position of a file being written is that of the buffer's first byte: length - index.
namespace engine {

void BfioFlush(FileSpec* file) {
  if (errors.AbortFlag) return;
  AnioWrite(file, file->buffer->bytes, file->buffer->index);
  file->buffer->index = 0;
}

// ---- The write position ----

int64_t BfioWriteLength(const FileSpec* file) { return file->buffer ? file->buffer->length : 0; }

int64_t BfioWriteFileSize(FileSpec* file) { return std::max(AnioGetFileLength(file), BfioWriteLength(file)); }

void BfioSeekWrite(FileSpec* file, int64_t position) {
  if (errors.AbortFlag) return;
  BfioFlush(file);
  AnioSeek(file, position);
  file->buffer->length = position;
}

void BfioSeekWriteBack(FileSpec* file, int64_t position) {
  if (errors.AbortFlag) return;
  BfioFlush(file);
  if (position >= file->buffer->length) return;
  AnioSeekWrite(file, position);
  file->buffer->length = position;
}

// ---- Bytes ----

namespace {

// Room for some more bytes, counted as written; null once the run stops.
uint8_t* Append(FileSpec* file, uint32_t count) {
  if (errors.AbortFlag) return nullptr;
  BufferedFile& buffer = *file->buffer;
  if (buffer.index + count > BufferedFile::kCapacity) {
    BfioFlush(file);
    if (errors.AbortFlag) return nullptr;
  }
  uint8_t* place = buffer.bytes + buffer.index;
  buffer.index += count;
  buffer.length += count;
  return place;
}

// The part of a longer run of bytes that the next append takes.
uint32_t NextPiece(uint64_t count) { return uint32_t(std::min<uint64_t>(count, BufferedFile::kCapacity)); }

template <Number T>
void AppendBigEndian(FileSpec* file, T value) {
  if (uint8_t* place = Append(file, sizeof value)) StoreBigEndian(place, value);
}

template <Number T>
void AppendLittleEndian(FileSpec* file, T value) {
  if (uint8_t* place = Append(file, sizeof value)) StoreLittleEndian(place, value);
}

}  // namespace

void BfioWriteBytes(FileSpec* file, const void* source, uint64_t count) {
  if (count == 0) return;
  if (count < BufferedFile::kCapacity) {
    if (uint8_t* place = Append(file, uint32_t(count))) std::memcpy(place, source, count);
  } else if (!errors.AbortFlag) {
    BfioFlush(file);
    AnioWrite(file, source, count);
    file->buffer->length += count;
  }
}

void BfioWriteReversed(FileSpec* file, const void* source, uint32_t count) {
  const auto* first = static_cast<const uint8_t*>(source);
  while (count > 0) {
    const uint32_t piece = NextPiece(count);
    uint8_t* place = Append(file, piece);
    if (!place) return;
    std::reverse_copy(first + count - piece, first + count, place);
    count -= piece;
  }
}

void BfioWriteZeros(FileSpec* file, uint64_t count) {
  while (count > 0) {
    const uint32_t piece = NextPiece(count);
    uint8_t* place = Append(file, piece);
    if (!place) return;
    std::memset(place, 0, piece);
    count -= piece;
  }
}

// ---- Numbers and text ----

void BfioWriteByte(FileSpec* file, uint8_t value) { AppendBigEndian(file, value); }
void BfioWriteShort(FileSpec* file, uint16_t value) { AppendBigEndian(file, value); }
void BfioWriteLong(FileSpec* file, uint32_t value) { AppendBigEndian(file, value); }
void BfioWriteLongLE(FileSpec* file, uint32_t value) { AppendLittleEndian(file, value); }
void BfioWriteFloat(FileSpec* file, float value) { AppendBigEndian(file, FiniteOrZero(value)); }
void BfioWriteFloatLE(FileSpec* file, float value) { AppendLittleEndian(file, FiniteOrZero(value)); }
void BfioWriteDoubleLE(FileSpec* file, double value) { AppendLittleEndian(file, FiniteOrZero(value)); }

void BfioWriteShorts(FileSpec* file, std::initializer_list<uint16_t> values) {
  for (const uint16_t value : values) BfioWriteShort(file, value);
}
void BfioWriteLongs(FileSpec* file, std::initializer_list<uint32_t> values) {
  for (const uint32_t value : values) BfioWriteLong(file, value);
}

void BfioWrite24(FileSpec* file, uint32_t value) {
  BfioWriteByte(file, uint8_t(value >> 16));
  BfioWriteShort(file, uint16_t(value));
}

void BfioWriteLongLE64(FileSpec* file, uint32_t first, uint32_t second) {
  BfioWriteLongLE(file, first);
  BfioWriteLongLE(file, second);
}

void BfioWritePString(FileSpec* file, const PString& text) { BfioWriteBytes(file, &text, text.length + 1u); }

// ---- Patches ----

void BfioWriteAt(FileSpec* file, const void* source, uint64_t count, int64_t position) {
  if (errors.AbortFlag || count == 0) return;
  BufferedFile& buffer = *file->buffer;
  const int64_t bufferStart = buffer.length - buffer.index;
  if (position >= bufferStart && position <= buffer.length && count <= uint64_t(buffer.length - position)) {
    std::memcpy(buffer.bytes + (position - bufferStart), source, count);
    return;
  }
  if (position > bufferStart || count > uint64_t(bufferStart - position)) BfioFlush(file);
  AnioSeekWrite(file, position);
  AnioWrite(file, source, count);
  AnioSeekWrite(file, buffer.length - buffer.index);
}

void BfioWriteShortAt(FileSpec* file, uint16_t value, int64_t position) {
  value = SwappedWord(value);
  BfioWriteAt(file, &value, sizeof value, position);
}

void BfioWriteLongAt(FileSpec* file, uint32_t value, int64_t position) {
  BfioWriteLongLEAt(file, SwappedWord(value), position);
}

void BfioWriteLongLEAt(FileSpec* file, uint32_t value, int64_t position) {
  BfioWriteAt(file, &value, sizeof value, position);
}

void BfioWriteLong64LEAt(FileSpec* file, uint64_t value, int64_t position) {
  BfioWriteAt(file, &value, sizeof value, position);
}

// ---- Copies ----

void BfioMoveBack(FileSpec* file, int64_t start, int64_t end, int64_t target) {
  BfioSeekWrite(file, target);
  uint8_t* const bytes = file->buffer->bytes;  // nothing waits there now
  while (start < end && !errors.AbortFlag) {
    const int64_t piece = std::min<int64_t>(end - start, BufferedFile::kCapacity);
    AnioReadAt(file, bytes, uint64_t(piece), start);
    AnioWrite(file, bytes, uint64_t(piece));
    file->buffer->length += piece;
    start += piece;
  }
}

void BfioCopyBytes(FileSpec* source, FileSpec* target, uint64_t count) {
  while (count > 0 && !errors.AbortFlag) {
    BufferedFile& buffer = *source->buffer;
    if (buffer.index == buffer.valid && buffer.position < buffer.length) BfioFillBuffer(source);
    const auto piece = uint32_t(std::min<uint64_t>(count, buffer.valid - buffer.index));
    if (piece == 0) return ReportInternalError(FourCC("BFIO"), 3, int32_t(buffer.position), source);
    BfioWriteBytes(target, buffer.bytes + buffer.index, piece);
    buffer.index += piece;
    buffer.position += piece;
    count -= piece;
  }
}

}  // namespace engine
