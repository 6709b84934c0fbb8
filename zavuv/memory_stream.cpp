#include "zavuv/memory_stream.h"

#include <algorithm>
#include <new>

namespace Zavuv {

void Strm_MemoryStream::Read(void* buffer, uint64_t length) {
  if (length > size - position) throw FS_EndOfDataX();
  std::copy_n(data + position, length, static_cast<uint8_t*>(buffer));
  position += length;
}

void Strm_MemoryStream::UseOwnBuffer(uint64_t newSize) {
  if (data != own.data()) own.assign(data, data + size);
  own.resize(newSize);
  data = writable = own.data();
  size = newSize;
}

void Strm_MemoryStream::Write(const void* bytes, uint64_t length) {
  if (!writable || length > size - position) UseOwnBuffer(std::max(size, position + length));
  std::copy_n(static_cast<const uint8_t*>(bytes), length, writable + position);
  position += length;
}

void Strm_MemoryStream::SetPosition(uint64_t offset) {
  if (offset > size) throw FS_EndOfDataX();
  position = offset;
}

void Strm_MemoryStream::Reserve(uint64_t capacity) {
  if (capacity <= std::max<uint64_t>(size, own.capacity())) return;
  UseOwnBuffer(size);
  own.reserve(capacity);
  data = writable = own.data();
}

void Strm_MemoryStream::SetData(const void* bytes, uint64_t length) {
  const auto* const from = static_cast<const uint8_t*>(bytes);
  own = std::vector<uint8_t>(from, from + length);
  data = writable = own.data();
  size = length;
  position = 0;
}

std::unique_ptr<uint8_t[]> Strm_MemoryStream::CopyData() const {
  std::unique_ptr<uint8_t[]> copy(new (std::nothrow) uint8_t[size]);
  if (copy) std::copy_n(data, size, copy.get());
  return copy;
}

}  // namespace Zavuv
