#include "framework/foundation/streams/stream.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "framework/foundation/pictures/geometry.h"
#include "framework/foundation/streams/memory_stream.h"

namespace {

std::string Content(const FWMemoryStream& stream, int64_t size) {
  return std::string(reinterpret_cast<const char*>(stream.GetData()), size_t(size));
}
std::string Content(FWMemoryStream& stream) { return Content(stream, stream.GetStreamSize()); }

FWMemoryStream Holding(const std::string& bytes) {
  return FWMemoryStream(FWAccess::readWrite, FWByteOrder::big, bytes.data(), int64_t(bytes.size()));
}

TEST(Stream, NumbersStandInItsByteOrder) {
  using namespace std::string_literals;
  const std::string big = "\x12\x34\x01\x02\x03\x04\x3F\x80\0\0\xC0\x04\0\0\0\0\0\0\x07"s;
  const std::string little = "\x34\x12\x04\x03\x02\x01\0\0\x80\x3F\0\0\0\0\0\0\x04\xC0\x07"s;
  for (const auto& [order, expected] :
       {std::pair(FWByteOrder::big, big), {FWByteOrder::little, little}, {FWByteOrder::native, little}}) {
    FWMemoryStream stream(FWAccess::readWrite, order);
    stream.WriteShort(0x1234);
    stream.WriteLong(0x01020304);
    stream.WriteFloat(1);
    stream.WriteDouble(-2.5);
    stream.WriteUChar(7);
    EXPECT_EQ(Content(stream), expected);
    stream.SetPosition(0);
    EXPECT_EQ(stream.ReadShort(), 0x1234);
    EXPECT_EQ(stream.ReadLong(), 0x01020304);
    EXPECT_EQ(stream.ReadFloat(), 1);
    EXPECT_EQ(stream.ReadDouble(), -2.5);
    EXPECT_TRUE(stream.ReadBool());
    EXPECT_THROW(stream.ReadChar(), FWReadFailedException);
  }
}

TEST(Stream, RefusesWhatItsAccessDoesNotAllow) {
  FWMemoryStream in(FWAccess::read, FWByteOrder::big, "1234", 4),
      out(FWAccess::write, FWByteOrder::big, "1234", 4);
  EXPECT_THROW(in.WriteChar('!'), FWWriteAccessException);
  EXPECT_THROW(out.ReadLong(), FWReadAccessException);
  EXPECT_EQ(out.GetPosition(), 0);
  EXPECT_EQ(Content(in), "1234");
}

TEST(Stream, PatchesAndComesBack) {
  FWMemoryStream stream = Holding("ab");
  stream.SetPosition(2);
  const int64_t reserved = FWStream::ReserveLong(stream);
  stream.Write("cd", 2);
  FWStream::PatchLong(stream, reserved, 0x31323334);
  FWStream::PatchShort(stream, 0, 0x4142);
  FWStream::PatchChar(stream, 7, 'D');
  EXPECT_EQ(Content(stream), "AB1234cD");
  EXPECT_EQ(stream.GetPosition(), 8);
  EXPECT_THROW(FWStream::PatchLong(stream, 9, 0), FWSetPositionFailedException);
  EXPECT_EQ(stream.GetPosition(), 8);
}

TEST(Stream, CopiesInPieces) {
  std::string bytes(10'000, ' ');
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(i * i >> 5);
  FWMemoryStream source = Holding(bytes), copy = Holding("old");
  source.SetPosition(77);
  copy.SetPosition(3);
  EXPECT_EQ(FWStream::CopyStream(source, copy), 10'000);
  EXPECT_EQ(Content(copy), bytes);
  EXPECT_EQ(source.GetPosition(), 77);
  EXPECT_THROW(FWStream::CopyBytes(source, 9'924, copy), FWReadFailedException);

  FWMemoryStream nothing = Holding("");
  EXPECT_EQ(FWStream::CopyStream(nothing, copy), 0);
}

TEST(Stream, AlignsWithZerosOnlyBeyondItsEnd) {
  const struct {
    int64_t position;
    int32_t boundary;
    int64_t newPosition, newSize;
  } cases[] = {{5, 4, 8, 8}, {1, 4, 4, 6}, {4, 4, 4, 6}, {5, 100, 100, 100}, {5, 0, 5, 6}};
  for (const auto& [position, boundary, newPosition, newSize] : cases) {
    FWMemoryStream stream = Holding("123456");
    stream.SetPosition(position);
    FWStream::AlignStream(stream, boundary);
    EXPECT_EQ(stream.GetPosition(), newPosition) << position << " " << boundary;
    EXPECT_EQ(Content(stream), "123456" + std::string(size_t(newSize - 6), '\0'));
  }
}

TEST(Stream, RectanglesBeginAtTheTop) {
  FWMemoryStream stream = Holding("");
  const FWRect rect(2, 1, 4, -3);
  FWStream::WriteRect(stream, rect);
  EXPECT_EQ(Content(stream), std::string("\0\1\0\2\xFF\xFD\0\4", 8));
  stream.SetPosition(0);
  FWRect read;
  FWStream::ReadRect(stream, read);
  EXPECT_EQ(read, rect);
}

TEST(MemoryStream, GrowsInBlocks) {
  FWMemoryStream stream = Holding(std::string(3000, 'a'));
  EXPECT_EQ(stream.GetCapacity(), 3072);
  stream.SetPosition(3000);
  stream.Write(std::string(50, 'b').data(), 50);
  EXPECT_EQ(stream.GetCapacity(), 3072);
  stream.Write(std::string(100, 'c').data(), 100);
  EXPECT_EQ(stream.GetCapacity(), 4096);
  EXPECT_EQ(Content(stream), std::string(3000, 'a') + std::string(50, 'b') + std::string(100, 'c'));
  stream.SetGrowthBlock(1000);
  EXPECT_EQ(stream.GetCapacity(), 4000);
  EXPECT_TRUE(stream.Resize(0));
  EXPECT_EQ(stream.GetCapacity(), 1000);
  EXPECT_EQ(stream.GetPosition(), 0);
}

// Lengths come from files.
TEST(MemoryStream, RefusesPositionsAndLengthsOutside) {
  constexpr int64_t kHuge = std::numeric_limits<int64_t>::max();
  FWMemoryStream stream = Holding("123456");
  stream.SetPosition(6);
  stream.SetPosition(3);
  char bytes[8];
  for (const int64_t count : {int64_t(-1), int64_t(4), kHuge}) {
    EXPECT_THROW(stream.Read(bytes, count), FWReadFailedException) << count;
    EXPECT_THROW(FWStream::Skip(stream, count), FWSetPositionFailedException) << count;
  }
  for (const int64_t count : {int64_t(-1), kHuge - 3, kHuge}) {
    EXPECT_THROW(stream.Write(bytes, count), FWWriteFailedException) << count;
    EXPECT_FALSE(stream.Resize(count)) << count;
  }
  EXPECT_THROW(stream.SetPosition(-1), FWSetPositionFailedException);
  EXPECT_THROW(stream.SetPosition(7), FWSetPositionFailedException);
  EXPECT_EQ(stream.GetPosition(), 3);
  EXPECT_EQ(Content(stream), "123456");
}

}  // namespace
