#include "plugins/sdk/streams.h"

#include <algorithm>
#include <cstring>

namespace plugins {

void ReverseByteOrder(void* bytes, size_t count) {
  auto* const first = static_cast<uint8_t*>(bytes);
  std::reverse(first, first + count);
}

// Where the next bytes are, or null.
uint8_t* CMemStream::Take(size_t size, Error failure) {
  if (!error && size > rest.size()) error = failure;
  if (error) return nullptr;
  uint8_t* const taken = rest.data();
  rest = rest.subspan(size);
  count += size;
  return taken;
}

void CMemStream::Read(void* value, size_t size) {
  const uint8_t* const stored = Take(size, kReadPastEnd);
  if (stored) std::reverse_copy(stored, stored + size, static_cast<uint8_t*>(value));
}

void CMemStream::Write(const void* value, size_t size) {
  const auto* const bytes = static_cast<const uint8_t*>(value);
  uint8_t* const stored = Take(size, kWrittenPastEnd);
  if (stored) std::reverse_copy(bytes, bytes + size, stored);
}

void CMemStream::ReadRaw(void* bytes, size_t size) {
  const uint8_t* const stored = Take(size, kReadPastEnd);
  if (stored) std::copy_n(stored, size, static_cast<uint8_t*>(bytes));
}

void CMemStream::WriteRaw(const void* bytes, size_t size) {
  uint8_t* const stored = Take(size, kWrittenPastEnd);
  if (stored) std::copy_n(static_cast<const uint8_t*>(bytes), size, stored);
}

bool CMemStream::ExpectTag(uint32_t tag) {
  if (error || rest.size() < sizeof tag) return false;
  const std::span<uint8_t> before = rest;
  uint32_t found = 0;
  Read(&found, sizeof found);
  if (found != tag) rest = before;
  return found == tag;
}

}  // namespace plugins
