#include "framework/foundation/streams/measuring_streams.h"

#include <gtest/gtest.h>

#include "framework/foundation/streams/memory_stream.h"

namespace {

TEST(ChecksumStream, AddsUpWhatGoesThrough) {
  FWMemoryStream memory(FWAccess::readWrite, FWByteOrder::little);
  FWChecksumStream stream(memory);
  stream.WriteUShort(0xFF01);
  EXPECT_EQ(stream.GetSum(), 256u);
  EXPECT_EQ(memory.GetData()[0], 1);  // in the order of the inner stream
  stream.SetPosition(0);
  uint8_t bytes[2];
  EXPECT_EQ(stream.Read(bytes, 2), 2);
  EXPECT_EQ(stream.GetSum(), 512u);
  EXPECT_THROW(stream.ReadChar(), FWReadFailedException);
  EXPECT_EQ(stream.GetSum(), 512u);
  stream.ResetSum();
  EXPECT_EQ(stream.GetSum(), 0u);
}

TEST(ChecksumStream, CountsNothingThatWasRefused) {
  FWMemoryStream memory(FWAccess::read, FWByteOrder::big, "ab", 2);
  FWChecksumStream stream(memory);
  EXPECT_THROW(stream.WriteChar('c'), FWWriteAccessException);
  EXPECT_EQ(stream.GetSum(), 0u);
}

TEST(CountingStream, TellsHowMuchWouldBeWritten) {
  FWCountingStream stream;
  const char bytes[10] = {};
  stream.Write(bytes, 10);
  stream.SetPosition(4);
  stream.WriteShort(0);
  EXPECT_EQ(stream.GetPosition(), 6);
  EXPECT_EQ(stream.GetStreamSize(), 10);
  stream.WriteDouble(0);
  EXPECT_EQ(stream.GetStreamSize(), 14);
  stream.SetPosition(100);
  EXPECT_EQ(stream.GetStreamSize(), 14);

  char untouched = 'x';
  EXPECT_EQ(stream.Read(&untouched, 1), 0);
  EXPECT_EQ(untouched, 'x');
  EXPECT_EQ(stream.GetPosition(), 100);
}

}  // namespace
