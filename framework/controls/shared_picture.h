#pragma once

#include "common/four_char_code.h"
#include "framework/foundation/resources/disk_image.h"

// A picture of the resource file, for as long as somebody shows it.
class FWSharedPicture {
 public:
  FWSharedPicture() = default;
  ~FWSharedPicture() { Release(); }
  FWSharedPicture(const FWSharedPicture&) = delete;

  // Of the given kind, else a colour icon or a drawing, else the one that stands for missing pictures.
  void Load(int32_t id, uint32_t kind = FourCC("argb")) {
    constexpr int32_t kMissingPicture = 17;
    Release();
    for (const uint32_t each : {kind, FourCC("cicn"), FourCC("PICT")}) {
      if (!image && id > 0) image = DiskImage::GetImage(id, each);
    }
    if (!image) image = DiskImage::GetImage(kMissingPicture, FourCC("argb"));
  }
  void Release() {
    DiskImage::ReleaseImage(image);
    image = nullptr;
  }

  const DiskImage* Get() const { return image; }
  FWRect GetBounds() const { return image ? image->GetBounds() : FWRect(); }

 private:
  DiskImage* image = nullptr;
};
