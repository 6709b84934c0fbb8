#include "pellix/host/curves/curve_streams.h"

#include <gtest/gtest.h>

TEST(CurveStreams, HoldNumbersWithTheHighestByteFirst) {
  uint8_t buffer[6] = {};
  const uint32_t number = 0x01020304;
  CMemStream out(buffer, sizeof buffer);
  out.Write(&number, sizeof number);
  out.WriteRaw("ab", 2);
  EXPECT_EQ(std::string(buffer, buffer + 6),
            "\x01\x02\x03\x04"
            "ab");
  out.WriteRaw("", 0);
  EXPECT_EQ(out.GetError(), 0);
  out.WriteRaw("c", 1);
  EXPECT_EQ(out.GetError(), -3);
  EXPECT_EQ(out.GetPosition(), 6);

  CMemStream in(buffer, sizeof buffer);
  uint32_t read = 0;
  EXPECT_FALSE(in.Match4(7));
  EXPECT_EQ(in.BytesLeft(), 6);
  EXPECT_EQ(in.GetPosition(), 4);  // counts what it has put back
  in.Read(&read, sizeof read);
  EXPECT_EQ(read, number);
  in.Read(&read, sizeof read);
  EXPECT_EQ(in.GetError(), -2);
  char letter = '-';
  in.ReadRaw(&letter, 1);  // after an error nothing happens
  EXPECT_EQ(letter, '-');
  EXPECT_EQ(in.BytesLeft(), 2);
}

TEST(CurveStreams, CountWhatAWriterProduces) {
  CStream measure;
  measure.Write(nullptr, 4);
  measure.WriteRaw(nullptr, 7);
  EXPECT_EQ(measure.GetPosition(), 11);
  measure.SetPosition(INT32_MAX);
  measure.Write(nullptr, 4);
  EXPECT_NE(measure.GetError(), 0);
}
