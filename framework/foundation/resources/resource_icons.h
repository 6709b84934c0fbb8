#pragma once

#include "common/byte_reader.h"
#include "framework/foundation/pictures/image_buffer.h"

// Small pictures as resources hold them. Damaged ones throw FWReadFailedException.

// Icons come in families of one size. The one of 1 bit a pixel is followed by the mask of them all.
struct IconKind {
  uint32_t kind;
  int32_t size;
  uint32_t pixelBits;
  uint32_t maskKind;
};
const IconKind* FindIconKind(uint32_t kind);                                          // null for other kinds
void ReadIcon(const IconKind& kind, Bytes icon, Bytes maskIcon, ImageBuffer& image);  // opaque without mask

void ReadArgbImage(Bytes resource, ImageBuffer& image);
void ReadColorIcon(Bytes resource, ImageBuffer& image);
void ReadPixelPattern(Bytes resource, ImageBuffer& image);
FWPoint ReadColorCursor(Bytes resource, ImageBuffer& image);  // answers the hot spot
