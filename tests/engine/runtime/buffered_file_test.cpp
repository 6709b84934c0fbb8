#include "engine/runtime/buffered_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <limits>
#include <random>
#include <vector>

#include "tests/engine/runtime/engine_files.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using namespace std::string_literals;
using test_support::StoredBytes;

constexpr int64_t kCapacity = BufferedFile::kCapacity;

std::string RandomBytes(size_t size) {
  std::mt19937 random(1);
  std::string bytes(size, 0);
  for (char& byte : bytes) byte = char(random());
  return bytes;
}

class BufferedFileTest : public EngineFiles {
 protected:
  FileSpec* Reader(const std::string& bytes) {
    folder.Write("in", bytes);
    FileSpec* file = Spec("in");
    EXPECT_TRUE(BfioOpenRead(file));
    return file;
  }
  FileSpec* Writer(const char* name = "out") {
    FileSpec* file = Spec(name);
    EXPECT_TRUE(BfioCreateWrite(file));
    return file;
  }
};

// ---- Reading ----

TEST_F(BufferedFileTest, WordsThatStraddleTheBufferReadLikeOthers) {
  const std::string bytes = RandomBytes(2 * kCapacity + 3);
  for (int64_t start : {0, 1, 2, 3}) {
    FileSpec* file = Reader(bytes);
    BfioSkip(file, start);
    for (int64_t at = start; at + 4 <= int64_t(bytes.size()); at += 4) {
      const auto word = LoadBigEndian<uint32_t>(&bytes[at]);
      if (at % 64 < 4) {
        ASSERT_EQ(BfioPeekLong(file), word) << at;
      }
      ASSERT_EQ(BfioReadLong(file), word) << at;
    }
    BfioCloseRead(file);
  }
}

TEST_F(BufferedFileTest, RunsOfAnyLengthReadFromAnyPosition) {
  const std::string bytes = RandomBytes(4 * kCapacity);
  FileSpec* file = Reader(bytes);
  std::vector<uint16_t> shorts;
  std::vector<double> doubles;
  for (const int64_t start : {int64_t(1), kCapacity - 5, kCapacity + 32}) {
    for (const int64_t size : {int64_t(7), kCapacity - 31, kCapacity, 2 * kCapacity + 9}) {
      const std::string expected = bytes.substr(start, size);
      std::string read(size, 0);
      BfioSeek(file, start);
      BfioReadBytes(file, read.data(), size);
      EXPECT_TRUE(read == expected) << start << ' ' << size;
      BfioSeek(file, start);
      BfioReadReversed(file, read.data(), size);
      std::reverse(read.begin(), read.end());
      EXPECT_TRUE(read == expected) << start << ' ' << size;
      BfioReadAt(file, read.data(), size, start);
      EXPECT_TRUE(read == expected) << start << ' ' << size;
      EXPECT_EQ(BfioTell(file), start + size);
      EXPECT_EQ(BfioReadByte(file), uint8_t(bytes[start + size]));

      shorts.resize(size / 2);
      BfioSeek(file, start);
      BfioReadNumbers(file, shorts.data(), shorts.size());
      for (size_t i = 0; i < shorts.size(); ++i) {
        ASSERT_EQ(shorts[i], LoadBigEndian<uint16_t>(&bytes[start + 2 * i])) << i;
      }
    }
  }
  EXPECT_EQ(Error(), "");
}

TEST_F(BufferedFileTest, SmallValuesReadInTheirOrder) {
  const float infinity = std::numeric_limits<float>::infinity();
  const double noNumber = std::numeric_limits<double>::quiet_NaN();
  FileSpec* file = Reader(StoredBytes()
                              .Raw("\1\2\3\1\2\3\1\2\1\2\3\4")
                              .Put(infinity, 1.5f, noNumber, -2.5)
                              .Raw("\3abc")
                              .Put(0x464F524Du, 5u)
                              .Raw("skip!")
                              .bytes);
  EXPECT_EQ(BfioReadInt(file, 3), 0x010203u);
  EXPECT_EQ(BfioReadInt(file, 5), 0u);
  EXPECT_EQ(BfioReadInt(file, -3), 0x030201u);
  EXPECT_EQ(BfioReadShortLE(file), 0x0201);
  EXPECT_EQ(BfioReadLongLE(file), 0x04030201u);
  EXPECT_EQ(BfioReadFloat(file), 0.0f);
  EXPECT_EQ(BfioReadFloat(file), 1.5f);
  EXPECT_EQ(BfioReadDouble(file), 0.0);
  EXPECT_EQ(BfioReadDouble(file), -2.5);
  EXPECT_EQ(BfioReadPString(file).View(), "abc");
  int64_t bytesLeft = 4;
  uint32_t id;
  EXPECT_TRUE(BfioReadChunkId(file, &bytesLeft, &id));
  EXPECT_EQ(id, FourCC("FORM"));
  EXPECT_FALSE(BfioReadChunkId(file, &bytesLeft, &id));
  EXPECT_EQ(BfioSkipChunk(file), 9);
  EXPECT_TRUE(BfioAtEnd(file));
  EXPECT_EQ(BfioPeekByte(file), 0);
  EXPECT_EQ(BfioPeekLong(file), 0u);
  EXPECT_EQ(Error(), "");
}

TEST_F(BufferedFileTest, LinesEndInAnyMannerAndLongOnesAreCut) {
  const std::string longLine(300, 'x');
  FileSpec* file = Reader("AB\r\nC\n\rD\n\nE\r" + longLine);
  const std::string lines[] = {"AB", "C", "D", "", "E", longLine.substr(0, 255), longLine.substr(0, 45)};
  for (const std::string& line : lines) EXPECT_EQ(BfioReadLine(file).View(), line);
  EXPECT_TRUE(BfioAtEnd(file));
}

TEST_F(BufferedFileTest, SeekingStaysWithinTheFile) {
  FileSpec* file = Reader("0123456789");
  const struct {
    int64_t from, skip, to;
  } cases[] = {{3, 4, 7}, {3, -2, 1}, {3, INT64_MAX, 10}, {3, INT64_MIN, 0}, {-5, 0, 0}, {11, 0, 10}};
  for (const auto& test : cases) {
    BfioSeek(file, test.from);
    BfioSkip(file, test.skip);
    EXPECT_EQ(BfioTell(file), test.to);
    EXPECT_EQ(BfioPeekByte(file), test.to < 10 ? '0' + test.to : 0);
  }
}

TEST_F(BufferedFileTest, ReadingPastTheEndStopsTheRunAndGivesZeros) {
  const struct {
    const char* error;
    void (*read)(FileSpec*, uint8_t*);
    std::string result;
  } cases[] = {
      {"BFIO 3", [](FileSpec* file, uint8_t* to) { BfioReadBlock(file, to, 4); }, "ab\0\0"s},
      {"BFIO 5", [](FileSpec* file, uint8_t* to) { BfioReadBytes(file, to, 4); }, "\0\0\0\0"s},
      {"BFIO 6", [](FileSpec* file, uint8_t* to) { BfioReadReversed(file, to, 4); }, "\0\0\0\0"s},
      {"BFIO 7",
       [](FileSpec* file, uint8_t* to) {
         for (int i = 0; i < 4; ++i) to[i] = BfioReadByte(file);
       },
       "ab\0\0"s},
  };
  for (const auto& test : cases) {
    ResetErrorState();
    FileSpec* file = Reader("ab");
    std::string bytes = "xxxx";
    test.read(file, reinterpret_cast<uint8_t*>(bytes.data()));
    EXPECT_EQ(bytes, test.result) << test.error;
    EXPECT_EQ(Error(), test.error);
    EXPECT_TRUE(BfioAtEnd(file));
    EXPECT_EQ(BfioReadLong(file), 0u);
    BfioCloseRead(file);
  }
}

TEST_F(BufferedFileTest, AFileThatDidNotOpenReadsAsZeros) {
  FileSpec* file = Spec("missing");
  EXPECT_FALSE(BfioOpenRead(file));
  EXPECT_EQ(Error(), "ANIO 9");
  EXPECT_TRUE(BfioAtEnd(file));
  EXPECT_EQ(BfioReadLong(file) + BfioReadByte(file) + BfioPeekLong(file) + BfioReadLine(file).length, 0u);
  BfioSkip(file, 4);
  BfioCloseRead(file);
}

// ---- Writing ----

// Every writer against a plain string, with patches before, across, inside and behind the waiting bytes.
TEST_F(BufferedFileTest, WritersAndPatchesMakeTheSameFileAsAString) {
  std::mt19937 random(1);
  const std::string source = RandomBytes(3 * kCapacity);
  FileSpec* file = Writer();
  std::string expected;
  size_t written = 0;  // patches behind it do not count as written
  const auto put = [&](size_t at, const std::string& bytes) {
    expected.resize(std::max(expected.size(), at + bytes.size()));
    expected.replace(at, bytes.size(), bytes);
  };
  const auto append = [&](const std::string& bytes) {
    put(written, bytes);
    written += bytes.size();
  };
  for (int i = 0; i < 3000; ++i) {
    const size_t size = random() % 50 ? random() % 5000 : random() % source.size();
    const std::string bytes = source.substr(0, size);
    switch (random() % 6) {
      case 0:
        BfioWriteBytes(file, bytes.data(), size);
        append(bytes);
        break;
      case 1:
        BfioWriteReversed(file, bytes.data(), uint32_t(size));
        append({bytes.rbegin(), bytes.rend()});
        break;
      case 2:
        BfioWriteZeros(file, size);
        append(std::string(size, 0));
        break;
      case 3:
        BfioWriteLong(file, uint32_t(size));
        append(StoredBytes().Put(uint32_t(size)).bytes);
        break;
      default: {
        const int64_t waiting = written - file->buffer->index;
        const int64_t around[] = {0, waiting, int64_t(written)};
        const int64_t at = std::max<int64_t>(0, around[random() % 3] + random() % 200 - 100);
        BfioWriteAt(file, bytes.data(), size, at);
        put(at, bytes);
      }
    }
    ASSERT_EQ(BfioWriteLength(file), int64_t(written));
  }
  EXPECT_EQ(BfioWriteFileSize(file), int64_t(expected.size()));
  BfioCloseWrite(file);
  EXPECT_EQ(Error(), "");
  EXPECT_TRUE(folder.Read("out") == expected);
}

TEST_F(BufferedFileTest, SmallValuesAreStoredInTheirOrder) {
  const float infinity = std::numeric_limits<float>::infinity();
  FileSpec* file = Writer();
  BfioWriteByte(file, 1);
  BfioWriteShort(file, 0x0203);
  BfioWriteLong(file, 0);
  BfioWrite24(file, 0xFF010203);
  BfioWriteLongLE(file, 0x04030201);
  BfioWriteLongLE64(file, 1, 2);
  BfioWriteFloat(file, infinity);
  BfioWriteFloat(file, 1);
  BfioWriteFloatLE(file, 1);
  BfioWriteDoubleLE(file, -infinity);
  BfioWritePString(file, TempPString("abc"));
  BfioWriteLongAt(file, 0x04050607, 3);
  BfioCloseWrite(file);
  EXPECT_EQ(folder.Read("out"),
            "\1\2\3\4\5\6\7\1\2\3\1\2\3\4\1\0\0\0\2\0\0\0"
            "\0\0\0\0\x3F\x80\0\0\0\0\x80\x3F\0\0\0\0\0\0\0\0\3abc"s);
}

TEST_F(BufferedFileTest, AnExistingFileIsWrittenInPlace) {
  folder.Write("out", "0123456789");
  FileSpec* file = Spec("out");
  ASSERT_TRUE(BfioOpenWrite(file));
  BfioSeekWrite(file, 4);
  BfioWriteBytes(file, "abcd", 4);
  BfioSeekWriteBack(file, 6);
  BfioWriteBytes(file, "x", 1);
  EXPECT_EQ(BfioWriteLength(file), 7);
  EXPECT_EQ(BfioWriteFileSize(file), 10);
  BfioCloseWrite(file);
  EXPECT_EQ(folder.Read("out"), "0123abxd89");
}

TEST_F(BufferedFileTest, CopiesFromFileToFile) {
  const std::string bytes = RandomBytes(3 * kCapacity);
  FileSpec *source = Reader(bytes), *target = Writer();
  BfioReadByte(source);
  BfioCopyBytes(source, target, 100);
  BfioCopyBytes(source, target, bytes.size() - 102);
  EXPECT_EQ(BfioReadByte(source), uint8_t(bytes.back()));
  BfioCloseWrite(target);
  EXPECT_TRUE(folder.Read("out") == bytes.substr(1, bytes.size() - 2));
  BfioCopyBytes(source, Writer("more"), 1);
  EXPECT_EQ(Error(), "BFIO 3");
}

TEST_F(BufferedFileTest, PositionsGoBeyondFourGigabytes) {
  constexpr int64_t kFar = (int64_t(5) << 30) + 1;
  FileSpec* file = Writer();
  BfioSeekWrite(file, kFar);
  BfioWriteLong(file, 1);
  BfioWriteLongAt(file, 2, kFar - 8);
  BfioWriteLong(file, 3);
  BfioCloseWrite(file);
  ASSERT_TRUE(BfioOpenRead(file));
  EXPECT_EQ(BfioGetLength(file), kFar + 8);
  BfioSeek(file, kFar - 8);
  for (uint32_t word : {2, 0, 1, 3}) EXPECT_EQ(BfioReadLong(file), word);
  BfioCloseReadDelete(file);
  EXPECT_FALSE(folder.Has("out"));
}

TEST_F(BufferedFileTest, AFullDiskIsReportedOnce) {
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
  const rlimit full{1000, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  FileSpec* file = Writer();
  BfioWriteZeros(file, 1001);
  EXPECT_EQ(Error(), "");
  BfioCloseWrite(file);
  setrlimit(RLIMIT_FSIZE, &old);
  std::signal(SIGXFSZ, oldHandler);
  EXPECT_EQ(Error(), "ANIO 16");
  EXPECT_EQ(errors.kind, kSystemError);
  EXPECT_FALSE(file->open);
}

TEST_F(BufferedFileTest, AStoppedRunDropsWhatWaits) {
  folder.Write("out", "old");
  FileSpec* file = Spec("out");
  ASSERT_TRUE(BfioOpenWrite(file));
  BfioWriteBytes(file, "kept", 4);
  BfioFlush(file);
  BfioWriteBytes(file, "lost", 4);
  errors.AbortFlag = true;
  BfioWriteLong(file, 1);
  BfioWriteAt(file, "lost", 4, 0);
  BfioCloseWrite(file);
  EXPECT_FALSE(BfioCreateWrite(file));
  EXPECT_EQ(folder.Read("out"), "kept");
}

}  // namespace
}  // namespace engine
