#include "framework/foundation/pictures/image_transforms.h"

#include <algorithm>
#include <cstring>

// ---- By a quarter ----

template <class Pixel>
static void RotatePixels(const ImageBuffer& source, ImageBuffer& destination, bool isClockwise) {
  const int32_t width = source.GetWidth(), height = source.GetHeight();
  for (int32_t y = 0; y < height; ++y) {
    const Pixel* row = source.Row<Pixel>(y);
    for (int32_t x = 0; x < width; ++x) {
      if (isClockwise) {
        destination.Row<Pixel>(x)[height - 1 - y] = row[x];
      } else {
        destination.Row<Pixel>(width - 1 - x)[y] = row[x];
      }
    }
  }
}

static void Rotate(const ImageBuffer& source, ImageBuffer& destination, bool isClockwise) {
  if (!source.HasBitmap() || !destination.HasBitmap() || source.GetDepth() != destination.GetDepth() ||
      source.GetWidth() != destination.GetHeight() || source.GetHeight() != destination.GetWidth()) {
    return;
  }
  if (source.GetDepth() == 32) RotatePixels<uint32_t>(source, destination, isClockwise);
  if (source.GetDepth() == 8) RotatePixels<uint8_t>(source, destination, isClockwise);
}

static std::unique_ptr<ImageBuffer> Rotated(const ImageBuffer& source, bool isClockwise) {
  const FWRect& bounds = source.GetBounds();
  auto image = std::make_unique<ImageBuffer>(FWRect(bounds.top, bounds.left, bounds.bottom, bounds.right),
                                             source.GetDepth());
  if (!image->HasBitmap()) return nullptr;
  Rotate(source, *image, isClockwise);
  return image;
}

std::unique_ptr<ImageBuffer> RotateImageClockwise(const ImageBuffer& source) { return Rotated(source, true); }
std::unique_ptr<ImageBuffer> RotateImageCounterClockwise(const ImageBuffer& source) {
  return Rotated(source, false);
}

void RotateImageClockwiseInto(const ImageBuffer& source, ImageBuffer& destination) {
  Rotate(source, destination, true);
}
void RotateImageCounterClockwiseInto(const ImageBuffer& source, ImageBuffer& destination) {
  Rotate(source, destination, false);
}

// ---- In place ----

void FlipImageVertically(ImageBuffer& image) {
  if (!image.HasBitmap()) return;
  for (int32_t top = 0, bottom = image.GetHeight() - 1; top < bottom; ++top, --bottom) {
    uint8_t* row = image.Row<uint8_t>(top);
    std::swap_ranges(row, row + image.GetRowBytes(), image.Row<uint8_t>(bottom));
  }
}

template <class Pixel>
static void ReverseRows(ImageBuffer& image) {
  for (int32_t y = 0; y < image.GetHeight(); ++y) {
    Pixel* row = image.Row<Pixel>(y);
    std::reverse(row, row + image.GetWidth());
  }
}

void MirrorImageInPlace(ImageBuffer& image) {
  if (!image.HasBitmap()) return;
  if (image.GetDepth() == 32) ReverseRows<uint32_t>(image);
  if (image.GetDepth() == 8) ReverseRows<uint8_t>(image);
}

void RotateImage180InPlace(ImageBuffer& image) {
  if (image.GetDepth() == 1) return;
  MirrorImageInPlace(image);
  FlipImageVertically(image);
}

// ---- Into new pictures of the same size ----

static std::unique_ptr<ImageBuffer> Changed(const ImageBuffer& source, void (*change)(ImageBuffer&)) {
  auto image = std::make_unique<ImageBuffer>(source.GetBounds(), source.GetDepth());
  if (!image->HasBitmap()) return nullptr;
  if (source.HasBitmap() && (source.GetDepth() != 1 || change == FlipImageVertically)) {
    std::memcpy(image->GetBaseAddress(), source.GetBaseAddress(),
                size_t(source.GetRowBytes()) * size_t(source.GetHeight()));
    change(*image);
  }
  return image;
}

std::unique_ptr<ImageBuffer> RotateImage180(const ImageBuffer& source) {
  return Changed(source, RotateImage180InPlace);
}
std::unique_ptr<ImageBuffer> MirrorImage(const ImageBuffer& source) {
  return Changed(source, MirrorImageInPlace);
}
std::unique_ptr<ImageBuffer> FlipImage(const ImageBuffer& source) {
  return Changed(source, FlipImageVertically);
}
