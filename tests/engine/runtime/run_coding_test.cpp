#include "engine/runtime/run_coding.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <span>
#include <vector>

#include "engine/runtime/buffered_file.h"
#include "tests/engine/runtime/engine_files.h"

namespace engine {
namespace {

using namespace std::string_literals;

class RunCoding : public EngineFiles {
 protected:
  FileSpec* Reader(const std::string& bytes) {
    folder.Write("runs", bytes);
    FileSpec* file = Spec("runs");
    EXPECT_TRUE(BfioOpenRead(file));
    return file;
  }
};

struct Units {
  uint32_t value;
  int32_t count;
};

TEST_F(RunCoding, PacketsAreTheShortestThatTheirUnitsAllow) {
  constexpr uint32_t a = 0x04030201, b = 0x08070605;  // as colours 1 2 3 4 and 5 6 7 8
  std::vector<Units> different;
  std::string differentBytes(1, '\xFF');
  for (int i = 0; i < 129; ++i) {
    different.push_back({uint32_t(i + 1), 1});
    if (i == 128) differentBytes += '\x80';
    differentBytes += char(i + 1);
  }
  const struct {
    PutUnits* put;
    std::vector<Units> units;
    std::string bytes;
  } cases[] = {
      {PutRun8, {{7, 300}}, "\x7F\7\x7F\7\x2B\7"},
      {PutRun8, {{1, 1}, {2, 2}, {3, 1}}, "\x83\1\2\2\3"},
      {PutRun8, {{2, 1}, {2, 1}, {3, 1}}, "\1\2\x80\3"},
      {PutRun8, {{1, 1}, {2, 2}, {2, 1}}, "\x80\1\2\2"},
      {PutRun8, {{0, 1}}, "\x80\0"s},
      {PutRun8, different, differentBytes},
      {PutRun8, {}, ""},
      {PutRun16, {{0x0102, 1}, {0x0304, 2}}, "\x80\1\2\1\3\4"},
      {PutRunFloat, {{0x01020304, 3}}, "\2\1\2\3\4"},
      {PutRun24, {{a, 1}, {b, 1}}, "\x81\2\3\4\6\7\x8"},
      {PutRun32, {{a, 2}, {b, 1}}, "\1\1\2\3\4\x80\5\6\7\x8"},
      {PutPackBits8, {{0, 130}}, "\x81\0\xFF\0"s},
      {PutPackBits8, {{0, 129}, {1, 1}, {2, 1}}, "\x81\0\0\0\1\1\2"s},
      {PutPackBits16, {{0x0102, 1}, {0x0304, 2}}, "\0\1\2\xFF\3\4"s},
  };
  for (const auto& test : cases) {
    FileSpec* file = Spec("out");
    BfioCreateWrite(file);
    for (const Units& units : test.units) test.put(file, units.value, units.count);
    test.put(file, 0, 0);
    test.put(file, 0, 0);
    BfioCloseWrite(file);
    EXPECT_EQ(folder.Read("out"), test.bytes) << &test - cases;
  }
}

TEST_F(RunCoding, OtherPicturesAreDecoded) {
  const struct {
    NextUnit* next;
    std::string bytes;
    std::vector<uint32_t> units;
  } cases[] = {
      {UnpackByteRun, "\x80\xFE\5\1\6\7\x81\x8"s, {5, 5, 5, 6, 7, 8, 8}},
      {NextTargaValue8, "\x82\x9\1\1\2", {9, 9, 9, 1, 2}},
      {NextTargaValue16, "\x81\1\2\0\3\4"s, {0x0201, 0x0201, 0x0403}},
      {NextTargaValue24, "\x80\1\2\3\0\4\5\6"s, {0x030201FF, 0x060504FF}},
      {NextTargaValue32, "\x80\1\2\3\4\0\5\6\7\x8"s, {0x04030201, 0x08070605}},
  };
  for (const auto& test : cases) {
    FileSpec* file = Reader(test.bytes);
    for (const uint32_t unit : test.units) EXPECT_EQ(test.next(file), unit) << &test - cases;
    EXPECT_TRUE(BfioAtEnd(file)) << &test - cases;
    BfioCloseRead(file);
  }
  for (NextUnit* next : {UnpackByteRun, NextTargaValue8, NextRunValue8}) {
    FileSpec* file = Reader("\x80\x80\1");
    file->buffer->run.count = INT32_MAX;  // without packets
    for (const uint32_t unit : {0x80, 0x80, 1}) EXPECT_EQ(next(file), unit);
    BfioCloseRead(file);
  }
  EXPECT_EQ(Error(), "");
}

// Streams longer than the buffer, whose packets and units lie across its end.
TEST_F(RunCoding, WhatIsWrittenIsReadBackAndPassedOver) {
  const struct {
    PutUnits* put;
    NextUnit* next;
    SkipUnits* skip;
    ReadRuns* read;
    uint32_t mask, always;
  } codings[] = {
      {PutRun8, NextRunValue8, UnpackRuns8, ReadRuns8, 0xFF, 0},
      {PutRun16, NextRunValue16, UnpackRuns16, ReadRuns16, 0xFFFF, 0},
      {PutRun24, NextRunValue24, UnpackRuns24, ReadRuns24, 0xFFFFFF00, 0xFF},
      {PutRun32, NextRunValue32, UnpackRuns32, ReadRuns32, 0xFFFFFFFF, 0},
      {PutRunFloat, NextRunValueFloat, nullptr, nullptr, 0xFFFFFFFF, 0},
  };
  for (const auto& coding : codings) {
    std::mt19937 random(1);
    std::vector<uint32_t> units;
    FileSpec* file = Spec("runs");
    BfioCreateWrite(file);
    while (BfioWriteLength(file) < 2 * BufferedFile::kCapacity) {
      const uint32_t unit = (random() & coding.mask) | coding.always;
      const int32_t copies = random() % 8 ? 1 + int32_t(random() % 3) : int32_t(random() % 400);
      if (copies == 0) coding.put(file, 0, 0);
      if (copies > 0) coding.put(file, unit, copies);
      units.insert(units.end(), copies, unit);
    }
    coding.put(file, 0, 0);
    BfioCloseWrite(file);

    BfioOpenRead(file);
    for (size_t i = 0; i < units.size(); ++i) ASSERT_EQ(coding.next(file), units[i]) << i;
    EXPECT_TRUE(BfioAtEnd(file));
    BfioCloseRead(file);

    BfioOpenRead(file);
    for (size_t i = 0; coding.read && i < units.size();) {
      std::vector<uint32_t> some(std::min<size_t>(random() % 2000, units.size() - i));
      coding.read(file, some.data(), int32_t(some.size()));
      ASSERT_TRUE(std::ranges::equal(some, std::span(units).subspan(i, some.size()))) << i;
      i += some.size();
    }
    BfioCloseRead(file);

    BfioOpenRead(file);
    for (size_t i = 0; coding.skip;) {
      const size_t skipped = random() % 10 ? random() % 300 : random() % 40000;
      if (i + skipped >= units.size()) break;
      coding.skip(file, int64_t(skipped));
      i += skipped;
      ASSERT_EQ(coding.next(file), units[i]) << i;
      ++i;
    }
    BfioCloseRead(file);
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(RunCoding, AStreamThatIsCutOffStopsTheRun) {
  UnpackRuns32(Reader("\xFF\1\2\3\4"), int64_t(1) << 60);
  EXPECT_EQ(Error(), "BFIO 7");
  ResetErrorState();
  FileSpec* file = Reader("\x80\x80");
  UnpackByteRun(file);
  EXPECT_EQ(Error(), "BFIO 7");
  EXPECT_EQ(NextRunValue24(file), 0u);
}

}  // namespace
}  // namespace engine
