#pragma once

#include "framework/foundation/pictures/image_buffer.h"

// Combine the pixels of two pictures of 32 bits into the second one. Areas of different size change nothing.
// Rectangles lie in the bounds of their own picture; what is cut off one is cut off the other as well.

void CopyImagePixels(const ImageBuffer& source, ImageBuffer& destination);
void CopyImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                   const FWRect& destinationRect);
void CopyMemoryToImage(const void* base, int64_t rowBytes, ImageBuffer& destination);

// All but the pixels of one colour.
void CopyImagePixelsExcept(const ImageBuffer& source, ImageBuffer& destination, const FWColor& key = {});
void CopyImageRectExcept(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                         const FWRect& destinationRect, const FWColor& key = {});

// All but the transparent ones.
void CopyVisibleImagePixels(const ImageBuffer& source, ImageBuffer& destination);

// By the alpha of the source. Where both show through, the result has alpha 0.
void BlendImagePixels(const ImageBuffer& source, ImageBuffer& destination);
void BlendImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                    const FWRect& destinationRect);

// The result has alpha 0.
void AddImagePixels(const ImageBuffer& source, ImageBuffer& destination);
void AddImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                  const FWRect& destinationRect);

// From 0, the destination, to 255, the source. Alpha is a channel like the others.
void MixImagePixels(const ImageBuffer& source, ImageBuffer& destination, uint8_t weight);
void MixImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                  const FWRect& destinationRect, uint8_t weight);

void SetImageAlpha(ImageBuffer& image, uint8_t alpha);
void SetImageAlphaInRect(ImageBuffer& image, const FWRect& rect, uint8_t alpha);
