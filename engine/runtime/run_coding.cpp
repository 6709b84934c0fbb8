#include "engine/runtime/run_coding.h"

#include <algorithm>

#include "engine/runtime/buffered_file.h"

// A packet is a header byte and either one unit that repeats or up to 128 literal units.
//
//               header of n copies    header of n literals    nothing
//   own coding  n - 1                 n + 127
//   Targa       n + 127               n - 1
//   PackBits    257 - n               n - 1                   128
namespace engine {
namespace {

constexpr int32_t kLongestPacket = 128;

// ---- Units ----

struct Byte {
  static constexpr uint32_t kSize = 1;
  static void Store(uint8_t* to, uint32_t value) { *to = uint8_t(value); }
  static uint32_t Read(FileSpec* file) { return BfioReadByte(file); }
};

struct Short {
  static constexpr uint32_t kSize = 2;
  static void Store(uint8_t* to, uint32_t value) { StoreBigEndian(to, uint16_t(value)); }
  static uint32_t Read(FileSpec* file) { return BfioReadShort(file); }
};

struct ShortLE {
  static uint32_t Read(FileSpec* file) { return BfioReadShortLE(file); }
};

struct Long {
  static constexpr uint32_t kSize = 4;
  static void Store(uint8_t* to, uint32_t value) { StoreBigEndian(to, value); }
  static uint32_t Read(FileSpec* file) { return BfioReadLong(file); }
};

// Colour words lie in memory as in a file.
struct ColorWord {
  static constexpr uint32_t kSize = 4;
  static void Store(uint8_t* to, uint32_t value) { StoreLittleEndian(to, value); }
  static uint32_t Read(FileSpec* file) { return BfioReadLongLE(file); }
};

struct ColorWithoutAlpha {
  static constexpr uint32_t kSize = 3;
  static void Store(uint8_t* to, uint32_t value) {
    StoreLittleEndian(to, uint16_t(value >> 8));
    to[2] = uint8_t(value >> 24);
  }
  static uint32_t Read(FileSpec* file) {
    const uint32_t red = BfioReadByte(file);
    return 255 | red << 8 | uint32_t(BfioReadShortLE(file)) << 16;
  }
};

// ---- Coding ----

struct OwnHeaders {
  static uint8_t OfCopies(int32_t count) { return uint8_t(count - 1); }
  static uint8_t OfLiterals(int32_t count) { return uint8_t(count + 127); }
};

struct PackBitsHeaders {
  static uint8_t OfCopies(int32_t count) { return uint8_t(257 - count); }
  static uint8_t OfLiterals(int32_t count) { return uint8_t(count - 1); }
};

template <class Unit>
void WritePacket(FileSpec* file, uint8_t header, const uint32_t* units, int32_t count) {
  uint8_t packet[1 + kLongestPacket * Unit::kSize];
  packet[0] = header;
  for (int32_t i = 0; i < count; ++i) Unit::Store(packet + 1 + i * Unit::kSize, units[i]);
  BfioWriteBytes(file, packet, 1 + uint32_t(count) * Unit::kSize);
}

template <class Unit, class Headers>
void EndLiterals(FileSpec* file) {
  auto& coding = file->buffer->run;
  if (coding.literalCount > 0) {
    WritePacket<Unit>(file, Headers::OfLiterals(coding.literalCount), coding.literals, coding.literalCount);
  }
  coding.literalCount = 0;
}

// Too short a run joins the literals.
template <class Unit, class Headers, int32_t shortestRun>
void EndRun(FileSpec* file) {
  auto& coding = file->buffer->run;
  if (coding.count >= shortestRun || (coding.count == 2 && coding.literalCount == 0)) {
    EndLiterals<Unit, Headers>(file);
    for (; coding.count > 0; coding.count -= kLongestPacket) {
      WritePacket<Unit>(file, Headers::OfCopies(std::min(coding.count, kLongestPacket)), &coding.value, 1);
    }
  } else {
    for (; coding.count > 0; --coding.count) {
      coding.literals[coding.literalCount++] = coding.value;
      if (coding.literalCount == kLongestPacket) EndLiterals<Unit, Headers>(file);
    }
  }
}

template <class Unit, class Headers, int32_t shortestRun>
void Put(FileSpec* file, uint32_t value, int32_t count) {
  if (errors.AbortFlag) return;
  auto& coding = file->buffer->run;
  if (count > 0 && value == coding.value) {
    coding.count += count;
    return;
  }
  EndRun<Unit, Headers, shortestRun>(file);
  if (count == 0) EndLiterals<Unit, Headers>(file);
  coding.value = value;
  coding.count = count;
}

}  // namespace

void PutRun8(FileSpec* file, uint32_t value, int32_t count) { Put<Byte, OwnHeaders, 3>(file, value, count); }
void PutRun16(FileSpec* file, uint32_t value, int32_t count) {
  Put<Short, OwnHeaders, 2>(file, value, count);
}
void PutRunFloat(FileSpec* file, uint32_t value, int32_t count) {
  Put<Long, OwnHeaders, 2>(file, value, count);
}
void PutRun24(FileSpec* file, uint32_t value, int32_t count) {
  Put<ColorWithoutAlpha, OwnHeaders, 2>(file, value, count);
}
void PutRun32(FileSpec* file, uint32_t value, int32_t count) {
  Put<ColorWord, OwnHeaders, 2>(file, value, count);
}
void PutPackBits8(FileSpec* file, uint32_t value, int32_t count) {
  Put<Byte, PackBitsHeaders, 3>(file, value, count);
}
void PutPackBits16(FileSpec* file, uint32_t value, int32_t count) {
  Put<Short, PackBitsHeaders, 2>(file, value, count);
}

// ---- Decoding ----

namespace {

// While a packet is read, the run's count is the number of copies left, or that of literals above 128.

uint8_t OwnPacket(FileSpec* file) { return BfioReadByte(file); }
uint8_t TargaPacket(FileSpec* file) { return BfioReadByte(file) ^ 128; }

uint8_t ByteRunPacket(FileSpec* file) {
  uint8_t header = 128;
  while (header == 128) header = BfioReadByte(file);
  return header < 128 ? header + 128 : uint8_t(256 - header);
}

// Headers come in the form of the own coding.
template <class Unit, uint8_t (*readHeader)(FileSpec*)>
void BeginPacket(FileSpec* file) {
  auto& coding = file->buffer->run;
  coding.count = readHeader(file) + 1;
  if (coding.count <= kLongestPacket) coding.value = Unit::Read(file);
}

template <class Unit, uint8_t (*readHeader)(FileSpec*)>
uint32_t Next(FileSpec* file) {
  if (errors.AbortFlag) return 0;
  auto& coding = file->buffer->run;
  if (coding.count <= 0) BeginPacket<Unit, readHeader>(file);
  --coding.count;
  if (coding.count < kLongestPacket) return coding.value;
  if (coding.count == kLongestPacket) coding.count = 0;
  return Unit::Read(file);
}

// Passes over units of the own coding, packet by packet or what is wanted of one.
template <class Unit, class CopiesTaker, class LiteralsTaker>
void TakeUnits(FileSpec* file, int64_t count, CopiesTaker takeCopies, LiteralsTaker takeLiterals) {
  while (count > 0 && !errors.AbortFlag) {
    auto& coding = file->buffer->run;
    if (coding.count <= 0) BeginPacket<Unit, OwnPacket>(file);
    const bool isLiteral = coding.count > kLongestPacket;
    const auto left = coding.count - (isLiteral ? kLongestPacket : 0);
    const auto taken = int32_t(std::min<int64_t>(count, left));
    isLiteral ? takeLiterals(taken) : takeCopies(coding.value, taken);
    coding.count = taken == left ? 0 : coding.count - taken;
    count -= taken;
  }
}

template <class Unit>
void Skip(FileSpec* file, int64_t count) {
  TakeUnits<Unit>(
      file, count, [](uint32_t, int32_t) {},
      [=](int32_t skipped) { BfioSkip(file, int64_t{skipped} * Unit::kSize); });
}

template <class Unit>
void ReadUnits(FileSpec* file, uint32_t* units, int32_t count) {
  uint32_t* const end = units + std::max(count, 0);
  TakeUnits<Unit>(
      file, count, [&](uint32_t unit, int32_t copies) { units = std::fill_n(units, copies, unit); },
      [&](int32_t literals) { units = std::generate_n(units, literals, [=] { return Unit::Read(file); }); });
  std::fill(units, end, 0);
}

}  // namespace

uint32_t NextRunValue8(FileSpec* file) { return Next<Byte, OwnPacket>(file); }
uint32_t NextRunValue16(FileSpec* file) { return Next<Short, OwnPacket>(file); }
uint32_t NextRunValueFloat(FileSpec* file) { return Next<Long, OwnPacket>(file); }
uint32_t NextRunValue24(FileSpec* file) { return Next<ColorWithoutAlpha, OwnPacket>(file); }
uint32_t NextRunValue32(FileSpec* file) { return Next<ColorWord, OwnPacket>(file); }

uint32_t UnpackByteRun(FileSpec* file) { return Next<Byte, ByteRunPacket>(file); }

uint32_t NextTargaValue8(FileSpec* file) { return Next<Byte, TargaPacket>(file); }
uint32_t NextTargaValue16(FileSpec* file) { return Next<ShortLE, TargaPacket>(file); }
uint32_t NextTargaValue24(FileSpec* file) { return Next<ColorWithoutAlpha, TargaPacket>(file); }
uint32_t NextTargaValue32(FileSpec* file) { return Next<ColorWord, TargaPacket>(file); }

void ReadRuns8(FileSpec* file, uint32_t* units, int32_t count) { ReadUnits<Byte>(file, units, count); }
void ReadRuns16(FileSpec* file, uint32_t* units, int32_t count) { ReadUnits<Short>(file, units, count); }
void ReadRuns24(FileSpec* file, uint32_t* units, int32_t count) {
  ReadUnits<ColorWithoutAlpha>(file, units, count);
}
void ReadRuns32(FileSpec* file, uint32_t* units, int32_t count) { ReadUnits<ColorWord>(file, units, count); }

void UnpackRuns8(FileSpec* file, int64_t count) { Skip<Byte>(file, count); }
void UnpackRuns16(FileSpec* file, int64_t count) { Skip<Short>(file, count); }
void UnpackRuns24(FileSpec* file, int64_t count) { Skip<ColorWithoutAlpha>(file, count); }
void UnpackRuns32(FileSpec* file, int64_t count) { Skip<ColorWord>(file, count); }

}  // namespace engine
