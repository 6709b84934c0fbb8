#include "pellix/host/curves/curve_streams.h"

#include <algorithm>

bool CStream::Count(int32_t size) {
  if (error == kNoError && __builtin_add_overflow(position, size, &position)) error = kTooLong;
  return error == kNoError;
}

CMemStream::CMemStream(void* buffer, int32_t size)
    : cursor(static_cast<uint8_t*>(buffer)), end(cursor + std::max(size, 0)) {}

// The next bytes, or null.
uint8_t* CMemStream::Take(int32_t size, Error errorIfShort) {
  if (error == kNoError && (size < 0 || size > BytesLeft())) error = errorIfShort;
  if (!Count(size)) return nullptr;
  cursor += size;
  return cursor - size;
}

void CMemStream::Read(void* number, int32_t size) {
  if (const uint8_t* const from = Take(size, kNothingLeft)) {
    std::reverse_copy(from, from + size, static_cast<uint8_t*>(number));
  }
}

void CMemStream::Write(const void* number, int32_t size) {
  const auto* const from = static_cast<const uint8_t*>(number);
  if (uint8_t* const to = Take(size, kNoRoom)) std::reverse_copy(from, from + size, to);
}

void CMemStream::ReadRaw(void* bytes, int32_t size) {
  if (const uint8_t* const from = Take(size, kNothingLeft)) {
    std::copy_n(from, size, static_cast<uint8_t*>(bytes));
  }
}

void CMemStream::WriteRaw(const void* bytes, int32_t size) {
  if (uint8_t* const to = Take(size, kNoRoom)) std::copy_n(static_cast<const uint8_t*>(bytes), size, to);
}

bool CMemStream::Match4(uint32_t value) {
  uint32_t next = 0;
  if (error != kNoError || BytesLeft() < int32_t(sizeof next)) return false;
  Read(&next, sizeof next);
  if (next == value) return true;
  cursor -= sizeof next;
  return false;
}
