#pragma once

#include <span>
#include <string_view>

#include "common/byte_order.h"

using Bytes = std::span<const uint8_t>;
inline Bytes BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Takes big-endian numbers off the front of some bytes. Beyond the end all are 0.
class ByteReader {
 public:
  explicit ByteReader(Bytes all) : bytes(all) {}

  bool HasFailed() const { return failed; }  // something was taken that was not there
  size_t Position() const { return position; }

  Bytes Take(uint64_t count) {
    if (count > bytes.size() - position) {
      failed = true;
      position = bytes.size();
      return {};
    }
    position += count;
    return bytes.subspan(position - count, count);
  }
  Bytes TakeRest() { return Take(bytes.size() - position); }

  template <Number T>
  T Read() {
    const Bytes number = Take(sizeof(T));
    return number.empty() ? T() : LoadBigEndian<T>(number.data());
  }

 private:
  Bytes bytes;
  size_t position = 0;
  bool failed = false;
};
