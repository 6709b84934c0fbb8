#pragma once

#include "common/four_char_code.h"
#include "framework/application/windows/drag_and_drop.h"
#include "framework/foundation/pictures/colors.h"

// A colour that is dragged: alpha, red, green and blue, a byte each.
class ColorScrap : public FWDragScrap {
 public:
  static constexpr uint32_t kFlavor = FourCC("ARGB");

  explicit ColorScrap(const FWColor& color) : bytes{color.alpha, color.red, color.green, color.blue} {}
  uint32_t GetFlavor() const override { return kFlavor; }
  void GetData(const void** data, int32_t* size) const override {
    *data = bytes;
    *size = sizeof bytes;
  }

  static bool Find(const FWDragScrapList& scraps, FWColor* color);  // false when there is none

 private:
  const uint8_t bytes[4];
};
