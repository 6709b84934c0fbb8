#pragma once

#include "framework/foundation/pictures/image_buffer.h"
#include "framework/foundation/streams/stream.h"

// The engine's own image file: a version (16 bits), the number of frames (32), and the frames.

// Leaves the stream at a frame, counted from 0.
void FindStoredFrame(FWStream& stream, int32_t frame);

// Reads the frame there; one with alpha is put on its own background. Answers the depth of its pixels: 8, 24
// or, with alpha, 32. The picture stays blank at other depths.
int32_t ReadStoredFrame(FWStream& stream, ImageBuffer& image);
