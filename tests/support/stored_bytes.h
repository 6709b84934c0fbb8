#pragma once

#include <cstring>
#include <string>

#include "common/byte_writer.h"

namespace test_support {

// Builds the bytes of a file that stores its numbers most significant byte first.
struct StoredBytes {
  std::string bytes;

  template <Number... T>
  StoredBytes& Put(T... numbers) {
    ByteWriter stored;
    stored.Add(numbers...);
    return Raw(stored.Content());
  }
  template <Number T>
  StoredBytes& Repeat(int count, T number) {
    for (int i = 0; i < count; ++i) Put(number);
    return *this;
  }
  StoredBytes& Raw(const std::string& raw) {
    bytes += raw;
    return *this;
  }
  // The processor's own extended real: 64 bits of mantissa, then exponent and sign.
  StoredBytes& Extended(long double number) {
    uint8_t native[10];
    std::memcpy(native, &number, sizeof native);
    return Put(LoadLittleEndian<uint16_t>(native + 8), uint16_t(0), LoadLittleEndian<uint64_t>(native));
  }
};

}  // namespace test_support
