#include "zavuv/stream_tools.h"

#include <algorithm>

namespace Zavuv {

namespace {

constexpr uint64_t kChunk = 4096;

uint64_t EndOf(uint64_t position, uint64_t count) {
  if (count > UINT64_MAX - position) throw FS_EndOfDataX();
  return position + count;
}

}  // namespace

void Strm_CopyBytes(Strm_Stream& source, Strm_Stream& destination, uint64_t count) {
  destination.Reserve(EndOf(destination.GetPosition(), count));
  uint8_t chunk[kChunk];
  while (count > 0) {
    const uint64_t length = std::min(count, kChunk);
    source.Read(chunk, length);
    destination.Write(chunk, length);
    count -= length;
  }
}

void Strm_CopyStream(Strm_Stream& source, Strm_Stream& destination) {
  destination.SetPosition(0);
  Strm_CopyBytes(source, destination, source.GetSize());
}

namespace {

// Some streams refuse positions beyond their end.
void Lengthen(Strm_Stream& stream, uint64_t size) {
  constexpr uint8_t kZeros[kChunk] = {};
  uint64_t end = stream.GetSize();
  stream.SetPosition(end);
  while (end < size) {
    const uint64_t length = std::min(size - end, kChunk);
    stream.Write(kZeros, length);
    end += length;
  }
}

}  // namespace

void Strm_MoveBytes(Strm_Stream& stream, uint64_t from, uint64_t to, uint64_t count) {
  if (from == to) return;
  if (EndOf(from, count) > stream.GetSize()) throw FS_EndOfDataX();
  const uint64_t end = EndOf(to, count);
  stream.Reserve(end);
  const bool backwards = to > from && to - from < count;
  if (backwards) Lengthen(stream, end);
  uint8_t chunk[kChunk];
  for (uint64_t moved = 0, length; moved < count; moved += length) {
    length = std::min(count - moved, kChunk);
    const uint64_t offset = backwards ? count - moved - length : moved;
    stream.SetPosition(from + offset);
    stream.Read(chunk, length);
    stream.SetPosition(to + offset);
    stream.Write(chunk, length);
  }
}

void Strm_Skip(Strm_Stream& stream, uint64_t count) {
  if (count > 0) stream.SetPosition(EndOf(stream.GetPosition(), count));
}

bool Strm_AtEnd(Strm_Stream& stream) { return stream.GetSize() == stream.GetPosition(); }

}  // namespace Zavuv
