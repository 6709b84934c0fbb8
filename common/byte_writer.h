#pragma once

#include <span>
#include <string>
#include <string_view>
#include <utility>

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
  void AddBytes(std::span<const uint8_t> bytes) {
    content.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  }
  void Reserve(size_t size) { content.reserve(size); }
  void Clear() { content.clear(); }  // keeps its memory

  uint32_t Size() const { return uint32_t(content.size()); }
  const std::string& Content() const& { return content; }
  std::string Content() && { return std::move(content); }

 private:
  template <Number T>
  void AddNumber(T number) {
    char bytes[sizeof number];
    StoreBigEndian(bytes, number);
    content.append(bytes, sizeof bytes);
  }

  std::string content;
};
