#pragma once

#include "colorpicker/slice_painters.h"
#include "framework/foundation/pictures/image_buffer.h"

// A picture of colours. The painter belongs to somebody else; without one the picture stays as it is.
class ColorSlice : public ImageBuffer {
 public:
  ColorSlice(const FWRect& bounds, const CSlicePainter* painter) : ImageBuffer(bounds), painter(painter) {}

  void SetPainter(const CSlicePainter* newPainter) { painter = newPainter; }
  virtual void Paint();
  virtual uint32_t GetPixel(int32_t x, int32_t y) const;  // 0 outside

 protected:
  bool Has(int32_t x, int32_t y) const;  // something to paint there
  const CSlicePainter* painter;
};

// Its columns are of one colour each.
class HorizontalColorSlice : public ColorSlice {
 public:
  using ColorSlice::ColorSlice;
  void Paint() override;
  uint32_t GetPixel(int32_t x, int32_t y) const override;
};

// Its rows are.
class VerticalColorSlice : public ColorSlice {
 public:
  using ColorSlice::ColorSlice;
  void Paint() override;
  uint32_t GetPixel(int32_t x, int32_t y) const override;
};
