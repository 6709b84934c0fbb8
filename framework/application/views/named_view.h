#pragma once

#include "common/four_char_code.h"
#include "framework/application/views/view.h"
#include "framework/foundation/resources/disk_image.h"

// Gives a control its name in window layouts, which most outlines show too, and its icon there. A control has
// both as kClassName and kClassIcon.
template <class Control, class Base = FWView>
class FWNamedView : public Base {
 public:
  const FWString& GetName() const override {
    static const FWStr<31> name(Control::kClassName);
    return name;
  }
  FWStr<255> GetClassName() const override { return FWStr<255>(Control::kClassName); }
  ImageBuffer* GetIcon() const override {
    static DiskImage* const icon = DiskImage::GetImage(Control::kClassIcon, FourCC("argb"));
    return icon;
  }
};
