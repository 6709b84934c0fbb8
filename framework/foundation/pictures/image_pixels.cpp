#include "framework/foundation/pictures/image_pixels.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "framework/foundation/pictures/pixel_math.h"

// ---- Areas ----

// In pixels, counted from the first one.
struct PixelArea {
  PixelArea(const ImageBuffer& image, const FWRect& rect)
      : left(rect.left - image.GetBounds().left),
        top(rect.top - image.GetBounds().top),
        width(rect.Width()),
        height(rect.Height()) {}

  int32_t left, top, width, height;
};

// Keeps what lies inside the picture, and the same part of the other area.
static void ClipAreas(const ImageBuffer& image, PixelArea& area, PixelArea& other) {
  const int32_t right = std::min(area.left + area.width, image.GetWidth());
  const int32_t bottom = std::min(area.top + area.height, image.GetHeight());
  const int32_t cutLeft = std::max(0, -area.left), cutTop = std::max(0, -area.top);
  for (PixelArea* changed : {&area, &other}) {
    changed->left += cutLeft;
    changed->top += cutTop;
  }
  area.width = other.width = right - area.left;
  area.height = other.height = bottom - area.top;
}

// The rule gets a source pixel and changes a destination pixel.
template <class Rule>
static void Combine(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                    const FWRect& destinationRect, Rule rule) {
  if (source.GetDepth() != 32 || destination.GetDepth() != 32 || !sourceRect.SameSize(destinationRect) ||
      !source.HasBitmap() || !destination.HasBitmap()) {
    return;
  }
  PixelArea from(source, sourceRect), to(destination, destinationRect);
  ClipAreas(source, from, to);
  ClipAreas(destination, to, from);
  if (to.width <= 0) return;
  for (int32_t y = 0; y < to.height; ++y) {
    const uint32_t* sourceRow = source.Row<uint32_t>(from.top + y) + from.left;
    uint32_t* row = destination.Row<uint32_t>(to.top + y) + to.left;
    for (int32_t x = 0; x < to.width; ++x) rule(sourceRow[x], row[x]);
  }
}

// ---- Copy ----

void CopyImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                   const FWRect& destinationRect) {
  Combine(source, destination, sourceRect, destinationRect, [](uint32_t s, uint32_t& d) { d = s; });
}

void CopyImagePixels(const ImageBuffer& source, ImageBuffer& destination) {
  CopyImageRect(source, destination, source.GetBounds(), destination.GetBounds());
}

void CopyMemoryToImage(const void* base, int64_t rowBytes, ImageBuffer& destination) {
  if (!destination.HasBitmap() || destination.GetDepth() != 32) return;
  for (int32_t y = 0; y < destination.GetHeight(); ++y) {
    std::memcpy(destination.Row<uint32_t>(y), static_cast<const uint8_t*>(base) + y * rowBytes,
                size_t(destination.GetWidth()) * 4);
  }
}

void CopyImageRectExcept(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                         const FWRect& destinationRect, const FWColor& key) {
  Combine(source, destination, sourceRect, destinationRect,
          [key = std::bit_cast<uint32_t>(key)](uint32_t s, uint32_t& d) { d = s == key ? d : s; });
}

void CopyImagePixelsExcept(const ImageBuffer& source, ImageBuffer& destination, const FWColor& key) {
  CopyImageRectExcept(source, destination, source.GetBounds(), destination.GetBounds(), key);
}

void CopyVisibleImagePixels(const ImageBuffer& source, ImageBuffer& destination) {
  Combine(source, destination, source.GetBounds(), destination.GetBounds(),
          [](uint32_t s, uint32_t& d) { d = s >> 24 ? s : d; });
}

// ---- Blend ----

void BlendImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                    const FWRect& destinationRect) {
  Combine(source, destination, sourceRect, destinationRect, [](uint32_t s, uint32_t& d) {
    const uint32_t alpha = s >> 24, blended = MixPixels(s, d, alpha);
    d = alpha == 0 ? d : alpha == 255 ? s : blended;
  });
}

void BlendImagePixels(const ImageBuffer& source, ImageBuffer& destination) {
  BlendImageRect(source, destination, source.GetBounds(), destination.GetBounds());
}

// ---- Add and mix ----

void AddImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                  const FWRect& destinationRect) {
  Combine(source, destination, sourceRect, destinationRect, [](uint32_t s, uint32_t& d) {
    const uint32_t redBlue = (s & kRedBlue) + (d & kRedBlue);
    const uint32_t green = (s >> 8 & 0xFF) + (d >> 8 & 0xFF);
    d = std::min(redBlue & 0x1FF, 255u) | std::min(green, 255u) << 8 | std::min(redBlue >> 16, 255u) << 16;
  });
}

void AddImagePixels(const ImageBuffer& source, ImageBuffer& destination) {
  AddImageRect(source, destination, source.GetBounds(), destination.GetBounds());
}

// Rounds toward the destination: where the source is smaller, up.
static uint32_t Mixed(uint32_t s, uint32_t d, uint32_t weight) {
  const uint32_t isSmaller = ~((s | 0x01000100) - d) >> 8 & 0x00010001;
  return By255(d * (255 - weight) + s * weight + isSmaller * 254);
}

void MixImageRect(const ImageBuffer& source, ImageBuffer& destination, const FWRect& sourceRect,
                  const FWRect& destinationRect, uint8_t weight) {
  Combine(source, destination, sourceRect, destinationRect, [weight](uint32_t s, uint32_t& d) {
    d = Mixed(s & kRedBlue, d & kRedBlue, weight) | Mixed(s >> 8 & kRedBlue, d >> 8 & kRedBlue, weight) << 8;
  });
}

void MixImagePixels(const ImageBuffer& source, ImageBuffer& destination, uint8_t weight) {
  MixImageRect(source, destination, source.GetBounds(), destination.GetBounds(), weight);
}

// ---- Alpha ----

void SetImageAlphaInRect(ImageBuffer& image, const FWRect& rect, uint8_t alpha) {
  Combine(image, image, rect, rect,
          [bits = uint32_t(alpha) << 24](uint32_t s, uint32_t& d) { d = (s & 0x00FFFFFF) | bits; });
}

void SetImageAlpha(ImageBuffer& image, uint8_t alpha) {
  SetImageAlphaInRect(image, image.GetBounds(), alpha);
}
