#include "framework/foundation/pictures/colors.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "framework/foundation/pictures/color_streams.h"
#include "framework/foundation/streams/io_stream.h"
#include "framework/foundation/streams/memory_stream.h"

namespace {

TEST(Colors, ComeFromFloats) {
  EXPECT_EQ(FWColor(FWFloatColor(1, 0.5f, 0.999f, 0)), FWColor(255, 127, 254, 0));
  EXPECT_EQ(FWColor(FWFloatColor(1.01f, -0.01f, 1e30f, NAN)), FWColor(255, 0, 255, 0));
}

TEST(Colors, OfTheInterfaceExistOnceTheApplicationStarts) {
  EXPECT_EQ(FWGetInterfaceColor(0), FWColor());
  FWInitInterfaceColors();
  EXPECT_EQ(FWGetInterfaceColor(0), FWColor(255, 204, 204, 204));
  EXPECT_EQ(FWGetInterfaceColor(11), FWColor(255, 255, 255, 102));
  for (int32_t i = 14; i <= 27; ++i) {
    const auto grey = uint8_t(255 - 17 * (i - 13));
    EXPECT_EQ(FWGetInterfaceColor(i), FWColor(255, grey, grey, grey)) << i;
  }
}

TEST(Colors, LieInStreamsWithAlphaFirst) {
  FWMemoryStream stream(FWAccess::readWrite, FWByteOrder::big);
  FWWriteColor(stream, FWColor(1, 2, 3, 4));
  FWWriteColor(stream, FWFloatColor(1, 0.5f, 2, 0));
  const std::vector<uint8_t> expected = {1, 2, 3,    4, 0x3F, 0x80, 0, 0, 0x3F, 0,
                                         0, 0, 0x40, 0, 0,    0,    0, 0, 0,    0};
  EXPECT_EQ(std::vector<uint8_t>(stream.GetData(), stream.GetData() + stream.GetStreamSize()), expected);

  stream.SetPosition(0);
  FWColor color;
  FWFloatColor floats;
  FWReadColor(stream, color);
  FWReadColor(stream, floats);
  EXPECT_EQ(color, FWColor(1, 2, 3, 4));
  EXPECT_TRUE(floats.alpha == 1 && floats.red == 0.5f && floats.green == 2 && floats.blue == 0);
  EXPECT_THROW(FWReadColor(stream, color), FWReadFailedException);

  FWIOStream structured(expected.data(), int64_t(expected.size()), 0);
  structured.SetPosition(0);
  FWWriteColor(structured, floats);
  structured.SetPosition(0);
  FWFloatColor again;
  FWReadColor(structured, again);
  EXPECT_TRUE(again.alpha == 1 && again.red == 0.5f && again.green == 2 && again.blue == 0);
}

}  // namespace
