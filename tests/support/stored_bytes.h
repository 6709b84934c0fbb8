#pragma once

#include <cstring>
#include <string>

#include "common/byte_order.h"

namespace test_support {

// Builds the bytes of a file that stores its numbers most significant byte first.
struct StoredBytes {
  std::string bytes;

  template <Number... T>
  StoredBytes& Put(T... numbers) {
    (PutOne(numbers), ...);
    return *this;
  }
  template <Number T>
  StoredBytes& Repeat(int count, T number) {
    for (int i = 0; i < count; ++i) PutOne(number);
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

 private:
  template <Number T>
  void PutOne(T number) {
    char word[sizeof(T)];
    StoreBigEndian(word, number);
    bytes.append(word, sizeof word);
  }
};

}  // namespace test_support
