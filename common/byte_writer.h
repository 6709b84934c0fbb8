#pragma once

#include <string>
#include <string_view>

#include "common/byte_order.h"

// A file in the making. Each number is stored as wide as its type, most significant byte first: 0 and 0.0f
// take four bytes, 0.0 takes eight.
class ByteWriter {
 public:
  template <Number... Numbers>
  void Add(Numbers... numbers) {
    (AddNumber(numbers), ...);
  }
  void AddText(std::string_view text) { content += text; }

  uint32_t Size() const { return uint32_t(content.size()); }
  const std::string& Content() const { return content; }

 private:
  template <Number T>
  void AddNumber(T number) {
    char bytes[sizeof number];
    StoreBigEndian(bytes, number);
    content.append(bytes, sizeof bytes);
  }

  std::string content;
};
