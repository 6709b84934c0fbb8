#pragma once

#include "common/byte_reader.h"
#include "framework/foundation/pictures/image_buffer.h"

// A recorded drawing of the second version of the format. What draws pixels is drawn, all else passed over;
// where nothing is drawn the picture is transparent. Damaged ones throw FWReadFailedException.
void ReadPicture(Bytes resource, ImageBuffer& image);
