#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>

static_assert(std::endian::native == std::endian::little,
              "files are read as if the machine were little-endian");

template <size_t size>
struct WordOfSize;
template <>
struct WordOfSize<1> {
  using Type = uint8_t;
};
template <>
struct WordOfSize<2> {
  using Type = uint16_t;
};
template <>
struct WordOfSize<4> {
  using Type = uint32_t;
};
template <>
struct WordOfSize<8> {
  using Type = uint64_t;
};

constexpr uint8_t SwappedWord(uint8_t word) { return word; }
constexpr uint16_t SwappedWord(uint16_t word) { return __builtin_bswap16(word); }
constexpr uint32_t SwappedWord(uint32_t word) { return __builtin_bswap32(word); }
constexpr uint64_t SwappedWord(uint64_t word) { return __builtin_bswap64(word); }

template <class T>
concept Number = std::integral<T> || std::floating_point<T>;

// Numbers at any address, most significant byte first.
template <Number T>
T LoadBigEndian(const void* bytes) {
  typename WordOfSize<sizeof(T)>::Type word;
  std::memcpy(&word, bytes, sizeof word);
  return std::bit_cast<T>(SwappedWord(word));
}

template <Number T>
void StoreBigEndian(void* bytes, T value) {
  const auto word = SwappedWord(std::bit_cast<typename WordOfSize<sizeof(T)>::Type>(value));
  std::memcpy(bytes, &word, sizeof word);
}

template <Number T>
T LoadLittleEndian(const void* bytes) {
  T value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

template <Number T>
void StoreLittleEndian(void* bytes, T value) {
  std::memcpy(bytes, &value, sizeof value);
}
