#include "framework/foundation/streams/memory_stream.h"

#include <algorithm>
#include <utility>

FWMemoryStream::FWMemoryStream(FWAccess access, FWByteOrder byteOrder)
    : FWMemoryStream(access, byteOrder, nullptr, 0) {}

FWMemoryStream::FWMemoryStream(FWAccess access, FWByteOrder byteOrder, const void* source, int64_t size)
    : FWStream(access, byteOrder) {
  if (!Resize(source ? size : 0)) throw FWOpenFailedException();
  if (source) std::copy_n(static_cast<const uint8_t*>(source), length, data.get());
}

int64_t FWMemoryStream::Read(void* buffer, int64_t count) {
  CheckReadAccess();
  if (count < 0 || count > length - position) throw FWReadFailedException();
  std::copy_n(&data[position], count, static_cast<uint8_t*>(buffer));
  position += count;
  return count;
}

void FWMemoryStream::Write(const void* source, int64_t count) {
  CheckWriteAccess();
  int64_t end;
  if (count < 0 || __builtin_add_overflow(position, count, &end) || (end > length && !Resize(end))) {
    throw FWWriteFailedException();
  }
  std::copy_n(static_cast<const uint8_t*>(source), count, &data[position]);
  position = end;
}

void FWMemoryStream::SetPosition(int64_t newPosition) {
  if (newPosition < 0 || newPosition > length) throw FWSetPositionFailedException();
  position = newPosition;
}

bool FWMemoryStream::Resize(int64_t newLength) {
  if (newLength < 0) return false;
  const int64_t blocks = std::max<int64_t>(newLength / growthBlock + (newLength % growthBlock != 0), 1);
  int64_t newCapacity;
  if (__builtin_mul_overflow(blocks, growthBlock, &newCapacity)) return false;
  if (newCapacity != capacity) {
    // The system moves large blocks without copying them, so that many small steps stay cheap.
    const auto block = static_cast<uint8_t*>(std::realloc(data.get(), size_t(newCapacity)));
    if (!block) return false;
    (void)data.release();
    data.reset(block);
    capacity = newCapacity;
  }
  length = newLength;
  position = std::min(position, length);
  return true;
}

void FWMemoryStream::SetGrowthBlock(int64_t size) {
  if (size < 1) return;
  const int64_t before = std::exchange(growthBlock, size);
  if (!Resize(length)) growthBlock = before;
}
