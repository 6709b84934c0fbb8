#include "framework/foundation/pictures/color_streams.h"

#include "framework/foundation/pictures/colors.h"
#include "framework/foundation/streams/io_stream.h"

void FWWriteColor(FWStream& stream, const FWColor& color) {
  const uint8_t bytes[] = {color.alpha, color.red, color.green, color.blue};
  stream.Write(bytes, sizeof bytes);
}

void FWReadColor(FWStream& stream, FWColor& color) {
  uint8_t bytes[4];
  stream.ReadBytes(bytes, sizeof bytes);
  color = FWColor(bytes[0], bytes[1], bytes[2], bytes[3]);
}

template <class Stream>
static void WriteFloats(Stream& stream, const FWFloatColor& color) {
  for (const float channel : {color.alpha, color.red, color.green, color.blue}) stream.WriteFloat(channel);
}

template <class Stream>
static void ReadFloats(Stream& stream, FWFloatColor& color) {
  for (float* channel : {&color.alpha, &color.red, &color.green, &color.blue}) *channel = stream.ReadFloat();
}

void FWWriteColor(FWStream& stream, const FWFloatColor& color) { WriteFloats(stream, color); }
void FWReadColor(FWStream& stream, FWFloatColor& color) { ReadFloats(stream, color); }
void FWWriteColor(FWIOStream& stream, const FWFloatColor& color) { WriteFloats(stream, color); }
void FWReadColor(FWIOStream& stream, FWFloatColor& color) { ReadFloats(stream, color); }
