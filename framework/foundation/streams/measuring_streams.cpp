#include "framework/foundation/streams/measuring_streams.h"

#include <algorithm>
#include <numeric>

// ---- Sums ----

void FWChecksumStream::Add(const void* bytes, int64_t count) {
  const auto first = static_cast<const uint8_t*>(bytes);
  sum = std::accumulate(first, first + count, sum);
}

int64_t FWChecksumStream::Read(void* buffer, int64_t count) {
  const int64_t length = inner.Read(buffer, count);
  Add(buffer, length);
  return length;
}

void FWChecksumStream::Write(const void* data, int64_t count) {
  inner.Write(data, count);
  Add(data, count);
}

// ---- Sizes ----

void FWCountingStream::Write(const void* /*data*/, int64_t count) {
  int64_t end;
  if (count < 0 || __builtin_add_overflow(position, count, &end)) throw FWWriteFailedException();
  position = end;
  size = std::max(size, position);
}

void FWCountingStream::SetPosition(int64_t newPosition) {
  if (newPosition < 0) throw FWSetPositionFailedException();
  position = newPosition;
}
