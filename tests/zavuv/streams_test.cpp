#include <gtest/gtest.h>

#include <cstring>
#include <numeric>
#include <string>

#include "zavuv/memory_stream.h"
#include "zavuv/stream_tools.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

namespace {

std::string BytesOf(const Strm_MemoryStream& stream, uint64_t size) {
  return {reinterpret_cast<const char*>(stream.GetData()), size};
}

TEST(ZavuvMemoryStream, EndsWhereItsBytesEnd) {
  Strm_MemoryStream stream;
  EXPECT_TRUE(Strm_AtEnd(stream));
  stream.Write("0123456789", 10);
  stream.SetPosition(8);
  char bytes[4] = {};
  EXPECT_THROW(stream.Read(bytes, 4), FS_EndOfDataX);
  EXPECT_THROW(stream.Read(bytes, UINT64_MAX - 4), FS_EndOfDataX);
  EXPECT_THROW(stream.SetPosition(11), FS_EndOfDataX);
  EXPECT_EQ(stream.GetPosition(), 8u);
  stream.Write("abc", 3);
  EXPECT_EQ(BytesOf(stream, stream.GetSize()), "01234567abc");
}

TEST(ZavuvMemoryStream, LeavesACallersBufferOnlyToGrow) {
  char buffer[] = "abcd";
  Strm_MemoryStream stream(buffer, 4);
  stream.Write("X", 1);
  EXPECT_STREQ(buffer, "Xbcd");
  stream.SetPosition(3);
  stream.Write("YZ", 2);
  EXPECT_STREQ(buffer, "Xbcd");
  EXPECT_EQ(BytesOf(stream, 5), "XbcYZ");

  Strm_MemoryStream reserved(buffer, 4);
  reserved.Reserve(100);
  EXPECT_EQ(reserved.GetSize(), 4u);
  EXPECT_EQ(BytesOf(reserved, 4), "Xbcd");
  reserved.SetData("new", 3);
  EXPECT_EQ(std::memcmp(reserved.CopyData().get(), "new", 3), 0);
  EXPECT_EQ(reserved.GetSize(), 3u);
}

TEST(ZavuvMemoryStream, ReadsConstantBytesAndNeverWritesThem) {
  static constexpr uint8_t kBytes[] = {0, 0, 1, 2};
  Strm_MemoryStream stream(kBytes, sizeof kBytes);
  EXPECT_EQ(Strm_ReadUInt32(stream), 0x102u);
  EXPECT_EQ(stream.GetData(), kBytes);
  stream.SetPosition(0);
  stream.Write("ab", 2);
  EXPECT_EQ(BytesOf(stream, stream.GetSize()), "ab\1\2");
}

TEST(ZavuvTypedStream, BothByteOrders) {
  const struct {
    Strm_ByteOrder order;
    std::string bytes;
  } cases[] = {
      {Strm_ByteOrder::big,
       std::string("\x01\x02\x03\x04\xFF\xFE\x3F\x80\x00\x00\x01\x02\x03\x04\x05\x06\x07\x08", 18)},
      {Strm_ByteOrder::host,
       std::string("\x04\x03\x02\x01\xFE\xFF\x00\x00\x80\x3F\x08\x07\x06\x05\x04\x03\x02\x01", 18)},
  };
  for (const auto& [order, bytes] : cases) {
    Strm_MemoryStream stream;
    Strm_TypedStream typed(stream, order);
    typed.WriteUInt32(0x01020304);
    typed.WriteSInt16(-2);
    typed.WriteFloat32(1);
    typed.WriteUInt64(0x0102030405060708);
    EXPECT_EQ(BytesOf(stream, stream.GetSize()), bytes);
    stream.SetPosition(0);
    EXPECT_EQ(typed.ReadUInt32(), 0x01020304u);
    EXPECT_EQ(typed.ReadSInt16(), -2);
    EXPECT_EQ(typed.ReadFloat32(), 1);
    EXPECT_EQ(typed.ReadUInt64(), 0x0102030405060708u);
    EXPECT_THROW(typed.ReadUInt8(), FS_EndOfDataX);
  }
}

TEST(ZavuvStreamTools, MoveBytesAsMemoryDoes) {
  std::string bytes(20'000, 0);
  std::iota(bytes.begin(), bytes.end(), 0);
  for (size_t i = 0; i < bytes.size(); i += 256) bytes[i] = char(i / 256);
  const struct {
    uint64_t from, to, count;
  } cases[] = {
      {0, 10, 15'000}, {10, 0, 15'000}, {0, 12'000, 8'000}, {5'000, 5'000, 9}, {5'000, 9'000, 15'000}};
  for (const auto& [from, to, count] : cases) {
    Strm_MemoryStream stream;
    stream.Write(bytes.data(), bytes.size());
    Strm_MoveBytes(stream, from, to, count);
    std::string expected = bytes;
    expected.resize(std::max(expected.size(), to + count));
    std::memmove(expected.data() + to, bytes.data() + from, count);
    EXPECT_TRUE(BytesOf(stream, stream.GetSize()) == expected) << from << " to " << to;
    EXPECT_THROW(Strm_MoveBytes(stream, 1, 0, stream.GetSize()), FS_EndOfDataX);
  }
}

TEST(ZavuvStreamTools, CopyAndSkip) {
  Strm_MemoryStream source, copy;
  const std::string bytes(10'000, 'b');
  source.Write(bytes.data(), bytes.size());
  source.SetPosition(0);
  Strm_CopyStream(source, copy);
  EXPECT_TRUE(BytesOf(copy, copy.GetSize()) == bytes);
  copy.SetPosition(100);
  EXPECT_THROW(Strm_Skip(copy, UINT64_MAX - 50), FS_EndOfDataX);
  Strm_Skip(copy, 9'900);
  EXPECT_TRUE(Strm_AtEnd(copy));
}

}  // namespace
