#pragma once

#include <memory>

#include "framework/foundation/pictures/image_buffer.h"

// Turn pictures of 8 and 32 bits. The functions that make a picture answer null when there is no memory for
// it; of one of 1 bit they make a black one, but for FlipImage(), which like FlipImageVertically() serves
// all.

// The bounds are transposed. Into an existing picture only when depth and size fit.
std::unique_ptr<ImageBuffer> RotateImageClockwise(const ImageBuffer& source);
std::unique_ptr<ImageBuffer> RotateImageCounterClockwise(const ImageBuffer& source);
void RotateImageClockwiseInto(const ImageBuffer& source, ImageBuffer& destination);
void RotateImageCounterClockwiseInto(const ImageBuffer& source, ImageBuffer& destination);

std::unique_ptr<ImageBuffer> RotateImage180(const ImageBuffer& source);
void RotateImage180InPlace(ImageBuffer& image);

std::unique_ptr<ImageBuffer> MirrorImage(const ImageBuffer& source);  // left to right
void MirrorImageInPlace(ImageBuffer& image);

std::unique_ptr<ImageBuffer> FlipImage(const ImageBuffer& source);  // top to bottom
void FlipImageVertically(ImageBuffer& image);
