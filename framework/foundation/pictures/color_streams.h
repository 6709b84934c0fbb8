#pragma once

class FWIOStream;
class FWStream;
struct FWColor;
struct FWFloatColor;

// Alpha, red, green, blue: bytes, or floats in the order of the stream.
void FWWriteColor(FWStream& stream, const FWColor& color);
void FWReadColor(FWStream& stream, FWColor& color);
void FWWriteColor(FWStream& stream, const FWFloatColor& color);
void FWReadColor(FWStream& stream, FWFloatColor& color);
void FWWriteColor(FWIOStream& stream, const FWFloatColor& color);
void FWReadColor(FWIOStream& stream, FWFloatColor& color);
