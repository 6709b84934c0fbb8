#include "engine/output/movies/movie_codec.h"

#include <algorithm>
#include <cstring>

#include "engine/runtime/buffered_file.h"

// A row is a byte that skips no pixels, packets, and a byte that ends it. A packet is a code and either one
// unit that repeats or literal units:
//
//   code of 2 to 128 copies   256 - n
//   code of 1 to 127 literals n
//
// Rows of single bits have no end of their own. Instead a byte before each packet tells whether it begins
// one.
namespace engine {
namespace {

constexpr int32_t kMostCopies = 128, kMostLiterals = 127;

// ---- Units ----

struct ColorWord {
  static constexpr uint32_t kSize = 4;
  static bool Same(uint32_t a, uint32_t b) { return a == b; }
  static void Store(uint8_t* to, uint32_t unit) { StoreLittleEndian(to, unit); }
};

struct ColorWithoutAlpha {
  static constexpr uint32_t kSize = 3;
  static bool Same(uint32_t a, uint32_t b) { return (a ^ b) < 256; }
  static void Store(uint8_t* to, uint32_t unit) {
    StoreLittleEndian(to, uint16_t(unit >> 8));
    to[2] = uint8_t(unit >> 24);
  }
};

struct Short {
  static constexpr uint32_t kSize = 2;
  static bool Same(uint32_t a, uint32_t b) { return a == b; }
  static void Store(uint8_t* to, uint32_t unit) { StoreBigEndian(to, uint16_t(unit)); }
};

// ---- Packets ----

// Up to 127 units behind some bytes.
template <class Unit>
void WriteUnits(FileSpec* file, std::initializer_list<uint8_t> before, const uint32_t* units, int32_t count) {
  uint8_t packet[2 + kMostLiterals * Unit::kSize];
  uint8_t* to = std::ranges::copy(before, packet).out;
  for (int32_t i = 0; i < count; ++i, to += Unit::kSize) Unit::Store(to, units[i]);
  BfioWriteBytes(file, packet, uint64_t(to - packet));
}

template <class Unit>
struct ColorPackets {
  explicit ColorPackets(FileSpec* target) : file(target) { BfioWriteByte(file, 1); }
  void Write(int32_t code, const uint32_t* units, int32_t count) {
    WriteUnits<Unit>(file, {uint8_t(code)}, units, count);
  }
  void End() { BfioWriteByte(file, 0xFF); }

  FileSpec* file;
};

struct BitPackets {
  explicit BitPackets(FileSpec* target) : file(target) {}
  void Write(int32_t code, const uint32_t* units, int32_t count) {
    WriteUnits<Short>(file, {skip, uint8_t(code)}, units, count);
    skip = 0;
  }
  void End() {}

  FileSpec* file;
  uint8_t skip = 0x80;  // begins a row
};

// What remains of a long run is a literal too.
template <class Unit, class Packets>
void PutPackets(Packets packets, const uint32_t* units, int32_t count) {
  const uint32_t* const end = units + count;
  const uint32_t* literals = units;  // those from here to `at` wait to be written
  const auto endLiterals = [&](const uint32_t* at) {
    if (at > literals) packets.Write(int32_t(at - literals), literals, int32_t(at - literals));
    literals = at;
  };
  for (const uint32_t* at = units; at < end;) {
    if (at + 1 == end || !Unit::Same(at[0], at[1])) {
      ++at;
      if (at - literals == kMostLiterals) endLiterals(at);
      continue;
    }
    endLiterals(at);
    const uint32_t unit = *at;
    at = std::find_if(at + 2, end, [=](uint32_t next) { return !Unit::Same(unit, next); });
    while (at - literals > 1) {
      const auto copies = int32_t(std::min<int64_t>(at - literals, kMostCopies));
      packets.Write(-copies, &unit, 1);
      literals += copies;
    }
  }
  endLiterals(end);
  packets.End();
}

template <class Unit>
void PutRaw(FileSpec* file, const uint32_t* units, int32_t count) {
  for (int32_t i = 0; i < count; i += kMostLiterals) {
    WriteUnits<Unit>(file, {}, units + i, std::min(count - i, kMostLiterals));
  }
}

template <class Unit>
void PutColors(FileSpec* file, const uint32_t* units, int32_t count, bool raw) {
  if (raw) return PutRaw<Unit>(file, units, count);
  PutPackets<Unit>(ColorPackets<Unit>(file), units, count);
}

void MovieCodecPutMono16(FileSpec* file, const uint32_t* units, int32_t count, bool raw) {
  if (raw) return PutRaw<Short>(file, units, count);
  PutPackets<Short>(BitPackets(file), units, count);
}

}  // namespace

void MovieCodecPut32(FileSpec* file, uint32_t* units, int32_t count, bool raw) {
  PutColors<ColorWord>(file, units, count, raw);
}
void MovieCodecPut24(FileSpec* file, uint32_t* units, int32_t count, bool raw) {
  PutColors<ColorWithoutAlpha>(file, units, count, raw);
}
void MovieCodecPut16(FileSpec* file, uint32_t* units, int32_t count, bool raw) {
  PutColors<Short>(file, units, count, raw);
}

// A group that the row does not fill ends with zeros.
void MovieCodecPut8(FileSpec* file, uint32_t* units, int32_t count, bool raw) {
  const int32_t groupCount = (count + 3) / 4;
  for (int32_t i = 0; i < groupCount; ++i) {
    uint8_t pixels[4] = {};
    for (int32_t k = 0; k < std::min(4, count - 4 * i); ++k) pixels[k] = uint8_t(units[4 * i + k]);
    units[i] = LoadLittleEndian<uint32_t>(pixels);
  }
  MovieCodecPut32(file, units, groupCount, raw);
}

void MovieCodecPut1(FileSpec* file, uint32_t* units, int32_t count, bool raw) {
  const int32_t groupCount = (count + 1) / 2;
  for (int32_t i = 0; i < groupCount; ++i) {
    const uint32_t second = 2 * i + 1 < count ? units[2 * i + 1] : 0;
    units[i] = units[2 * i] << 8 | second;
  }
  MovieCodecPutMono16(file, units, groupCount, raw);
}

}  // namespace engine
