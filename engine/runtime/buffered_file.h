#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <initializer_list>

#include "common/byte_order.h"
#include "common/pstring.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"

// Typed reading and writing through a buffer of 256 KB attached to a FileSpec; big-endian unless a name says
// LE. Once the run stops, readers deliver zeros and writers drop their data. Errors carry the tag 'BFIO'.
namespace engine {

struct BufferedFile {
  static constexpr uint32_t kCapacity = 262144;

  bool writing = false;
  uint32_t index = 0;    // next byte to read; of a writer the number of bytes waiting
  uint32_t valid = 0;    // bytes held by a reader
  int64_t position = 0;  // file position of a reader's next byte; the buffer starts at position - index
  int64_t length = 0;    // the file's length; of a writer all it has written, waiting bytes included

  // State of the run-length coders, kept with the file because runs cross rows.
  struct {
    int32_t count = 0;
    uint32_t value = 0;
    int32_t literalCount = 0;
    uint32_t literals[128] = {};
  } run;

  uint8_t bytes[kCapacity];

  BufferedFile() {}  // leaves the bytes as they are
};

bool BfioOpenRead(FileSpec* file);
bool BfioAttachReadBuffer(FileSpec* file);
void BfioCloseRead(FileSpec* file);
void BfioCloseReadDelete(FileSpec* file);
bool BfioOpenWrite(FileSpec* file);
bool BfioCreateWrite(FileSpec* file);
bool BfioCreateAside(FileSpec* file);  // by AnioCreateAside()
bool BfioAttachWriteBuffer(FileSpec* file);
void BfioCloseWrite(FileSpec* file);

// ---- Reading ----

bool BfioAtEnd(const FileSpec* file);
int64_t BfioTell(const FileSpec* file);
int64_t BfioGetLength(const FileSpec* file);
void BfioSeek(FileSpec* file, int64_t position);  // held within the file
void BfioSkip(FileSpec* file, int64_t count);
void BfioFillBuffer(FileSpec* file);

void BfioReadBlock(FileSpec* file, void* destination, uint64_t count);
void BfioReadBytes(FileSpec* file, void* destination, uint64_t count);
void BfioReadReversed(FileSpec* file, void* destination, uint64_t count);
void BfioReadAt(FileSpec* file, void* destination, uint64_t count, int64_t position);

uint8_t BfioReadByte(FileSpec* file);
uint8_t BfioPeekByte(FileSpec* file);
uint32_t BfioPeekLong(FileSpec* file);  // 0 when fewer than 4 bytes are left

// One number, bit for bit.
template <Number T>
T BfioReadNumber(FileSpec* file) {
  if (!errors.AbortFlag) [[likely]] {  // a file that did not open has no buffer, but has stopped the run
    BufferedFile& buffer = *file->buffer;
    if (buffer.valid - buffer.index >= sizeof(T)) [[likely]] {
      const T value = LoadBigEndian<T>(buffer.bytes + buffer.index);
      buffer.index += sizeof(T);
      buffer.position += sizeof(T);
      return value;
    }
  }
  T value;
  BfioReadReversed(file, &value, sizeof value);
  return value;
}

// Turns big-endian numbers of 1, 2, 4 or 8 bytes into the machine's own.
void SwapNumbers(void* numbers, uint64_t count, size_t size);

// Many numbers at once, as fast as the bytes come: each piece is still in the processor's cache when its
// bytes are swapped.
template <Number T>
void BfioReadNumbers(FileSpec* file, T* destination, uint64_t count) {
  constexpr uint64_t kPiece = BufferedFile::kCapacity / sizeof(T);
  while (count > 0) {
    const uint64_t piece = std::min(count, kPiece);
    BfioReadBlock(file, destination, piece * sizeof(T));
    SwapNumbers(destination, piece, sizeof(T));
    destination += piece;
    count -= piece;
  }
}

inline uint16_t BfioReadShort(FileSpec* file) { return BfioReadNumber<uint16_t>(file); }
inline uint32_t BfioReadLong(FileSpec* file) { return BfioReadNumber<uint32_t>(file); }
inline uint16_t BfioReadShortLE(FileSpec* file) { return SwappedWord(BfioReadShort(file)); }
inline uint32_t BfioReadLongLE(FileSpec* file) { return SwappedWord(BfioReadLong(file)); }

// Infinities and values that are no numbers read as 0.
inline float FiniteOrZero(float value) {
  return (std::bit_cast<uint32_t>(value) & 0x7F800000u) == 0x7F800000u ? 0.0f : value;
}
inline double FiniteOrZero(double value) {
  return (std::bit_cast<uint64_t>(value) & 0x7FF0000000000000u) == 0x7FF0000000000000u ? 0.0 : value;
}
inline float BfioReadFloat(FileSpec* file) { return FiniteOrZero(BfioReadNumber<float>(file)); }
inline double BfioReadDouble(FileSpec* file) { return FiniteOrZero(BfioReadNumber<double>(file)); }

uint32_t BfioReadInt(FileSpec* file, int32_t size);  // 1 to 4 bytes; a negative size is little-endian
PString& BfioReadPString(FileSpec* file);

// The next character of a line of text; false once the line's end has been taken, or the file's.
bool BfioReadLineCharacter(FileSpec* file, char* character);
PString& BfioReadLine(FileSpec* file);  // a line above 255 characters goes on with the next call

int64_t BfioSkipChunk(FileSpec* file);  // a length and that many bytes; the number of bytes skipped in all
void BfioReadChunkHeader(FileSpec* file, uint32_t* id, uint32_t* size);
bool BfioReadChunkId(FileSpec* file, int64_t* bytesLeft, uint32_t* id);

// ---- Writing ----

void BfioFlush(FileSpec* file);
int64_t BfioWriteLength(const FileSpec* file);
int64_t BfioWriteFileSize(FileSpec* file);  // the larger of the length on disk and the length written
void BfioSeekWrite(FileSpec* file, int64_t position);
void BfioSeekWriteBack(FileSpec* file, int64_t position);

void BfioWriteBytes(FileSpec* file, const void* source, uint64_t count);
void BfioWriteReversed(FileSpec* file, const void* source, uint32_t count);
void BfioWriteZeros(FileSpec* file, uint64_t count);

void BfioWriteByte(FileSpec* file, uint8_t value);
void BfioWriteShort(FileSpec* file, uint16_t value);
void BfioWriteLong(FileSpec* file, uint32_t value);
void BfioWriteShorts(FileSpec* file, std::initializer_list<uint16_t> values);
void BfioWriteLongs(FileSpec* file, std::initializer_list<uint32_t> values);
void BfioWrite24(FileSpec* file, uint32_t value);  // bits 16-23, 8-15 and 0-7
void BfioWriteLongLE(FileSpec* file, uint32_t value);
void BfioWriteLongLE64(FileSpec* file, uint32_t first, uint32_t second);
void BfioWriteFloat(FileSpec* file, float value);  // values that are not finite are written as 0
void BfioWriteFloatLE(FileSpec* file, float value);
void BfioWriteDoubleLE(FileSpec* file, double value);
void BfioWritePString(FileSpec* file, const PString& text);

// Patches of what was written before: the written length stays.
void BfioWriteAt(FileSpec* file, const void* source, uint64_t count, int64_t position);
void BfioWriteShortAt(FileSpec* file, uint16_t value, int64_t position);
void BfioWriteLongAt(FileSpec* file, uint32_t value, int64_t position);
void BfioWriteLongLEAt(FileSpec* file, uint32_t value, int64_t position);
void BfioWriteLong64LEAt(FileSpec* file, uint64_t value, int64_t position);

// Copies a part of what was written to a place in front of it. Writing goes on behind the copy.
void BfioMoveBack(FileSpec* file, int64_t start, int64_t end, int64_t target);

void BfioCopyBytes(FileSpec* source, FileSpec* target, uint64_t count);

}  // namespace engine
