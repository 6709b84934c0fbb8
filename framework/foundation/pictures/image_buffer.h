#pragma once

#include <cstdint>
#include <memory>

#include "framework/foundation/pictures/colors.h"
#include "framework/foundation/pictures/geometry.h"

class FWDrawContext;  // of the layer that draws

// What that layer keeps with a picture it draws into.
struct FWImageContext {
  virtual ~FWImageContext() = default;
};

// A picture in memory. Its rows run from top to bottom, each padded to 4 bytes.
//   32 bits  FWColor; alpha 0 is transparent
//    8 bits  grey, 0 white and 255 black
//    1 bit   0 black and 1 white, most significant bit first
class ImageBuffer {
 public:
  ImageBuffer() = default;
  explicit ImageBuffer(const FWRect& bounds, int32_t depth = 32);  // all pixels 0
  virtual ~ImageBuffer() = default;
  ImageBuffer(const ImageBuffer&) = delete;

  const FWRect& GetBounds() const { return bounds; }
  void SetBounds(const FWRect& newBounds);  // all pixels 0 again
  int32_t GetWidth() const { return bounds.Width(); }
  int32_t GetHeight() const { return bounds.Height(); }
  int32_t GetDepth() const { return depth; }

  // Without a bitmap, because the bounds are empty or there is no memory, nothing below does anything.
  bool HasBitmap() const { return pixels != nullptr; }
  void EnsureBitmap();
  void ReleaseBitmap() { pixels.reset(); }
  int32_t GetRowBytes() const { return rowBytes; }
  int32_t GetBytesPerPixel() const { return depth / 8; }  // 0 where a byte holds several pixels
  uint8_t* GetBaseAddress() { return pixels.get(); }
  const uint8_t* GetBaseAddress() const { return pixels.get(); }
  template <class Pixel>  // uint32_t or uint8_t
  Pixel* Row(int32_t row) {
    return reinterpret_cast<Pixel*>(pixels.get() + int64_t(row) * rowBytes);
  }
  template <class Pixel>
  const Pixel* Row(int32_t row) const {
    return reinterpret_cast<const Pixel*>(pixels.get() + int64_t(row) * rowBytes);
  }

  // The mask has the same bounds, and 1 where the picture is transparent.
  const ImageBuffer* GetMask() const { return mask.get(); }
  void MakeAlphaMask();  // of what has alpha 0, which becomes 0 altogether
  void CopyMaskFrom(const ImageBuffer& other);

  void Fill(const FWColor& color);       // 8 bits take its alpha
  void Tint(const FWFloatColor& color);  // what is opaque
  bool IsOpaque() const;
  void GetPixelColor(const FWPoint& point, FWFloatColor& out) const;  // counted from the first pixel
  void CopyPixels(const ImageBuffer& source);

  // Puts all of a picture of the same depth here, through its mask; it takes the size of this one.
  void CopyStretched(const ImageBuffer& source);

  // The context that draws into this picture, as new. A template, since only its callers know the class.
  template <class Context = FWDrawContext>
  Context& GetDrawContext() {
    if (!context) context = std::make_unique<Context>();
    auto& own = static_cast<Context&>(*context);
    if (HasBitmap()) {
      own.BindToImage(*this);
      own.SetDefaults();
    }
    return own;
  }

 private:
  FWRect bounds;
  int32_t depth = 32;
  int32_t rowBytes = 0;
  std::unique_ptr<uint8_t[]> pixels;
  std::unique_ptr<ImageBuffer> mask;
  std::unique_ptr<FWImageContext> context;  // the last member: it goes before the pixels
};
