#include "framework/foundation/streams/stream.h"

#include <algorithm>
#include <bit>

// ---- Byte order ----

FWByteOrder FWGetHostByteOrder() {
  return std::endian::native == std::endian::little ? FWByteOrder::little : FWByteOrder::big;
}

bool FWStream::NeedsSwap(FWByteOrder order) {
  return order != FWByteOrder::native && order != FWGetHostByteOrder();
}

void ReverseBytes(void* bytes, int32_t count) {
  const auto first = static_cast<uint8_t*>(bytes);
  std::reverse(first, first + std::max(count, 0));
}

void FWSwapBytes2(void* bytes) { ReverseBytes(bytes, 2); }
void FWSwapBytes4(void* bytes) { ReverseBytes(bytes, 4); }
void FWSwapBytes8(void* bytes) { ReverseBytes(bytes, 8); }

// ---- Reading and writing ----

void FWStream::CheckReadAccess() const {
  if (access == FWAccess::write) throw FWReadAccessException();
}

void FWStream::CheckWriteAccess() const {
  if (access == FWAccess::read) throw FWWriteAccessException();
}

void FWStream::ReadBytes(void* buffer, int64_t count) {
  if (Read(buffer, count) != count) throw FWReadFailedException();
}

// ---- Positions ----

void FWStream::Skip(FWStream& stream, int64_t count) {
  if (count == 0) return;
  int64_t target;
  if (count < 0 || __builtin_add_overflow(stream.GetPosition(), count, &target)) {
    throw FWSetPositionFailedException();
  }
  stream.SetPosition(target);
}

int64_t FWStream::ReserveLong(FWStream& stream) {
  const int64_t position = stream.GetPosition();
  stream.WriteLong(0);
  return position;
}

int64_t FWStream::ReserveShort(FWStream& stream) {
  const int64_t position = stream.GetPosition();
  stream.WriteShort(0);
  return position;
}

int64_t FWStream::ReserveChar(FWStream& stream) {
  const int64_t position = stream.GetPosition();
  stream.WriteChar(0);
  return position;
}

void FWStream::PatchLong(FWStream& stream, int64_t position, int32_t value) {
  FWStreamPositionSaver before(stream);
  stream.SetPosition(position);
  stream.WriteLong(value);
  before.Restore();
}

void FWStream::PatchShort(FWStream& stream, int64_t position, int16_t value) {
  FWStreamPositionSaver before(stream);
  stream.SetPosition(position);
  stream.WriteShort(value);
  before.Restore();
}

void FWStream::PatchChar(FWStream& stream, int64_t position, char value) {
  FWStreamPositionSaver before(stream);
  stream.SetPosition(position);
  stream.WriteChar(value);
  before.Restore();
}

void FWStream::AlignStream(FWStream& stream, int32_t boundary) {
  const int64_t position = stream.GetPosition();
  if (boundary <= 1 || position % boundary == 0) return;
  const int64_t aligned = position + boundary - position % boundary;
  const int64_t size = stream.GetStreamSize();
  stream.SetPosition(std::min(aligned, size));
  constexpr uint8_t kZeros[16] = {};
  for (int64_t missing = aligned - size; missing > 0; missing -= int64_t(sizeof kZeros)) {
    stream.Write(kZeros, std::min(missing, int64_t(sizeof kZeros)));
  }
}

// ---- Whole pieces ----

void FWStream::CopyBytes(FWStream& source, int64_t count, FWStream& destination) {
  if (count < 0) throw FWReadFailedException();
  uint8_t piece[4096];
  for (int64_t left = count; left > 0; left -= int64_t(sizeof piece)) {
    const int64_t size = std::min(left, int64_t(sizeof piece));
    source.ReadBytes(piece, size);
    destination.Write(piece, size);
  }
}

int64_t FWStream::CopyStream(FWStream& source, FWStream& destination) {
  FWStreamPositionSaver before(source);
  source.SetPosition(0);
  destination.SetPosition(0);
  const int64_t size = source.GetStreamSize();
  CopyBytes(source, size, destination);
  before.Restore();
  return size;
}
