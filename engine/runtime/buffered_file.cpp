#include "engine/runtime/buffered_file.h"

#include <algorithm>
#include <cstring>

#include "common/four_char_code.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("BFIO");

bool AttachBuffer(FileSpec* file, bool writing, int32_t errorNumber) {
  file->buffer = EngineNewPart<BufferedFile>(file);
  if (!file->buffer) {
    ReportOutOfMemory(kModule, errorNumber, sizeof(BufferedFile), file);
    return false;
  }
  file->buffer->writing = writing;
  return true;
}

void FreeBuffer(FileSpec* file) {
  EngineFree(file->buffer);
  file->buffer = nullptr;
}

bool CloseUnlessBuffered(FileSpec* file, bool buffered) {
  if (!buffered) AnioClose(file);
  return buffered;
}

}  // namespace

// ---- Opening and closing ----

bool BfioOpenRead(FileSpec* file) {
  return AnioOpenRead(file) && CloseUnlessBuffered(file, BfioAttachReadBuffer(file));
}

bool BfioAttachReadBuffer(FileSpec* file) {
  if (file->buffer) return true;
  if (errors.AbortFlag || !AttachBuffer(file, false, 1)) return false;
  file->buffer->length = AnioGetFileLength(file);
  return true;
}

void BfioCloseRead(FileSpec* file) {
  FreeBuffer(file);
  AnioClose(file);
}

void BfioCloseReadDelete(FileSpec* file) {
  BfioCloseRead(file);
  AnioDelete(file);
}

bool BfioOpenWrite(FileSpec* file) {
  return AnioOpenWrite(file) && CloseUnlessBuffered(file, BfioAttachWriteBuffer(file));
}

bool BfioCreateWrite(FileSpec* file) {
  return AnioCreateWrite(file) && CloseUnlessBuffered(file, BfioAttachWriteBuffer(file));
}

bool BfioCreateAside(FileSpec* file) {
  return AnioCreateAside(file) && CloseUnlessBuffered(file, BfioAttachWriteBuffer(file));
}

bool BfioAttachWriteBuffer(FileSpec* file) { return file->buffer || AttachBuffer(file, true, 2); }

void BfioCloseWrite(FileSpec* file) {
  if (file->buffer && !errors.AbortFlag) {
    BfioFlush(file);
    AnioFlush(file);
  }
  FreeBuffer(file);
  AnioClose(file);
}

// ---- The read position ----

bool BfioAtEnd(const FileSpec* file) {
  return errors.AbortFlag || file->buffer->position >= file->buffer->length;
}

int64_t BfioTell(const FileSpec* file) { return errors.AbortFlag ? 0 : file->buffer->position; }
int64_t BfioGetLength(const FileSpec* file) { return errors.AbortFlag ? 0 : file->buffer->length; }

void BfioSeek(FileSpec* file, int64_t position) {
  if (errors.AbortFlag) return;
  BufferedFile& buffer = *file->buffer;
  position = std::clamp<int64_t>(position, 0, buffer.length);
  const int64_t start = buffer.position - buffer.index;
  if (position >= start && position < start + buffer.valid) {
    buffer.index = uint32_t(position - start);
  } else {
    buffer.index = buffer.valid = 0;
  }
  buffer.position = position;
}

void BfioSkip(FileSpec* file, int64_t count) {
  if (errors.AbortFlag) return;
  const BufferedFile& buffer = *file->buffer;
  BfioSeek(file, buffer.position + std::clamp(count, -buffer.position, buffer.length - buffer.position));
}

// ---- Reading ----

void BfioFillBuffer(FileSpec* file) {
  if (errors.AbortFlag) return;
  BufferedFile& buffer = *file->buffer;
  const int64_t start = buffer.position & ~int64_t{31};
  buffer.valid = uint32_t(std::min<int64_t>(buffer.length - start, BufferedFile::kCapacity));
  buffer.index = uint32_t(buffer.position - start);
  AnioSeek(file, start);
  AnioRead(file, buffer.bytes, buffer.valid);
}

namespace {

void ReportEnd(FileSpec* file, int32_t errorNumber) {
  ReportInternalError(kModule, errorNumber, int32_t(file->buffer->position), file);
}

// Fills a used-up buffer; answers whether it holds a next byte.
bool HasByte(FileSpec* file) {
  if (errors.AbortFlag) return false;
  const BufferedFile& buffer = *file->buffer;
  if (buffer.index == buffer.valid && buffer.position < buffer.length) BfioFillBuffer(file);
  return buffer.index < buffer.valid;
}

// Takes bytes that the buffer holds.
void Take(BufferedFile& buffer, void* destination, uint32_t count) {
  std::memcpy(destination, buffer.bytes + buffer.index, count);
  buffer.index += count;
  buffer.position += count;
}

void ReadBytes(FileSpec* file, void* destination, uint64_t count, int32_t errorNumber) {
  constexpr uint64_t kSurelyFits = BufferedFile::kCapacity - 32;
  if (count == 0) return;
  if (count > kSurelyFits) return BfioReadBlock(file, destination, count);
  if (!errors.AbortFlag) {
    BufferedFile& buffer = *file->buffer;
    if (buffer.valid - buffer.index < count) BfioFillBuffer(file);
    if (buffer.valid - buffer.index >= count) return Take(buffer, destination, uint32_t(count));
    ReportEnd(file, errorNumber);
  }
  std::memset(destination, 0, count);
}

}  // namespace

void BfioReadBlock(FileSpec* file, void* destination, uint64_t count) {
  auto* to = static_cast<uint8_t*>(destination);
  while (count > 0 && !errors.AbortFlag) {
    BufferedFile& buffer = *file->buffer;
    uint64_t piece = buffer.valid - buffer.index;
    if (piece > 0) {
      piece = std::min(piece, count);
      Take(buffer, to, uint32_t(piece));
    } else if (buffer.position >= buffer.length) {
      ReportEnd(file, 3);
    } else if (count < BufferedFile::kCapacity) {
      BfioFillBuffer(file);
    } else {
      piece = std::min<uint64_t>(count, buffer.length - buffer.position);
      AnioSeek(file, buffer.position);
      AnioRead(file, to, piece);
      buffer.position += piece;
      buffer.index = buffer.valid = 0;
    }
    to += piece;
    count -= piece;
  }
  if (count > 0) std::memset(to, 0, count);
}

void BfioReadBytes(FileSpec* file, void* destination, uint64_t count) {
  ReadBytes(file, destination, count, 5);
}

void BfioReadReversed(FileSpec* file, void* destination, uint64_t count) {
  ReadBytes(file, destination, count, 6);
  auto* first = static_cast<uint8_t*>(destination);
  std::reverse(first, first + count);
}

namespace {

// Loops of a fixed length become vector instructions, others do not at this level of optimization.
template <class Word>
[[gnu::always_inline]] inline void SwapWords(uint8_t* bytes, uint64_t count) {
  constexpr uint64_t kRun = 64;
  const auto swap = [](uint8_t* word) { StoreLittleEndian(word, LoadBigEndian<Word>(word)); };
  for (; count >= kRun; count -= kRun, bytes += kRun * sizeof(Word)) {
    for (uint64_t i = 0; i < kRun; ++i) swap(bytes + i * sizeof(Word));
  }
  for (uint64_t i = 0; i < count; ++i) swap(bytes + i * sizeof(Word));
}

}  // namespace

// The plain instruction set has no shuffle of bytes, so the processor chooses between two builds.
[[gnu::target_clones("avx2", "default")]] void SwapNumbers(void* numbers, uint64_t count, size_t size) {
  auto* bytes = static_cast<uint8_t*>(numbers);
  if (size == 2) SwapWords<uint16_t>(bytes, count);
  if (size == 4) SwapWords<uint32_t>(bytes, count);
  if (size == 8) SwapWords<uint64_t>(bytes, count);
}

void BfioReadAt(FileSpec* file, void* destination, uint64_t count, int64_t position) {
  AnioSeek(file, position);
  AnioRead(file, destination, count);
}

uint8_t BfioReadByte(FileSpec* file) {
  if (HasByte(file)) [[likely]] {
    ++file->buffer->position;
    return file->buffer->bytes[file->buffer->index++];
  }
  if (!errors.AbortFlag) ReportEnd(file, 7);
  return 0;
}

uint8_t BfioPeekByte(FileSpec* file) { return HasByte(file) ? file->buffer->bytes[file->buffer->index] : 0; }

uint32_t BfioPeekLong(FileSpec* file) {
  if (errors.AbortFlag || file->buffer->length - file->buffer->position < 4) return 0;
  const uint32_t value = BfioReadLong(file);
  BfioSkip(file, -4);
  return value;
}

uint32_t BfioReadInt(FileSpec* file, int32_t size) {
  if (size < -4 || size > 4) return 0;
  uint8_t bytes[4] = {};
  if (size < 0) {
    BfioReadBytes(file, bytes, uint32_t(-size));
    return LoadLittleEndian<uint32_t>(bytes);
  }
  BfioReadBytes(file, bytes + 4 - size, uint32_t(size));
  return LoadBigEndian<uint32_t>(bytes);
}

PString& BfioReadPString(FileSpec* file) {
  PString& text = NextScratchString().pascal;
  text.length = BfioReadByte(file);
  BfioReadBytes(file, text.text, text.length);
  return text;
}

// Either order of carriage return and line feed ends one line.
bool BfioReadLineCharacter(FileSpec* file, char* character) {
  if (BfioAtEnd(file)) return false;
  *character = char(BfioReadByte(file));
  if (*character != '\r' && *character != '\n') return true;
  const char partner = *character == '\r' ? '\n' : '\r';
  if (BfioPeekByte(file) == partner) BfioSkip(file, 1);
  return false;
}

PString& BfioReadLine(FileSpec* file) {
  PString& line = NextScratchString().pascal;
  line.length = 0;
  for (char next; line.length < 255 && BfioReadLineCharacter(file, &next);) AppendCharToPString(line, next);
  return line;
}

int64_t BfioSkipChunk(FileSpec* file) {
  const int64_t length = BfioReadLong(file);
  BfioSkip(file, length);
  return length + 4;
}

void BfioReadChunkHeader(FileSpec* file, uint32_t* id, uint32_t* size) {
  *id = BfioReadLong(file);
  *size = BfioReadLong(file);
}

bool BfioReadChunkId(FileSpec* file, int64_t* bytesLeft, uint32_t* id) {
  if (*bytesLeft <= 0 || errors.AbortFlag) return false;
  *id = BfioReadLong(file);
  *bytesLeft -= 4;
  return true;
}

}  // namespace engine
