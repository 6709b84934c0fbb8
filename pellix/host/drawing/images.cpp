#include "framework/foundation/resources/disk_image.h"
#include "pellix/host/calls.h"
#include "pellix/host/files/resource_file.h"
#include "pellix/host/geometry.h"

// ---- Pictures of resources ----

// One use of a shared picture.
struct Zq_DiskImage {
  Zq_DiskImage(int32_t id, uint32_t kind) : image(DiskImage::GetImage(id, kind)) {}
  ~Zq_DiskImage() { DiskImage::ReleaseImage(image); }
  Zq_DiskImage(const Zq_DiskImage&) = delete;

  DiskImage* const image;
};

ZqDiskImage* Zq_MakeDiskImage(ZqResourceFile* resources, uint32_t kind, int32_t id) {
  return With<ZqResourceFile, ZqDiskImage*>(resources, nullptr, [=](const Zq_ResourceFile& file) {
    const FWFirstResourceFile first(file.stamp);
    auto picture = std::make_unique<Zq_DiskImage>(id, kind);
    const bool isThere = picture->image && picture->image->HasBitmap();  // a damaged one has no pixels
    return isThere ? HandleOf<ZqDiskImage>(picture.release()) : nullptr;
  });
}

void Zq_DestroyDiskImage(ZqDiskImage* picture) {
  With(picture, [](Zq_DiskImage& diskImage) { delete &diskImage; });
}

ZqImage* Zq_GetDiskImageBuffer(ZqDiskImage* picture) {
  return picture ? HandleOf<ZqImage>(Behind(picture)->image) : nullptr;
}

// ---- Pictures of the plug-in ----

ZqImage* Zq_MakeImageBuffer(const ZqRect* bounds) {
  if (!bounds) return nullptr;
  const FWRect rect = ZqRectToFWRect(*bounds);
  const ZqRect kept = FWRectToZqRect(rect);
  if (!Zq_AreRectsEqual(bounds, &kept)) return nullptr;  // rows would be shorter than the plug-in believes
  return Guarded<ZqImage*>(nullptr, [&] {
    auto image = std::make_unique<ImageBuffer>(rect);
    return image->HasBitmap() ? HandleOf<ZqImage>(image.release()) : nullptr;
  });
}

void Zq_DestroyImageBuffer(ZqImage* image) { delete Behind(image); }

int32_t Zq_GetBufferRowBytes(ZqImage* image) { return image ? Behind(image)->GetRowBytes() : 0; }

void* Zq_GetBufferBaseAddress(ZqImage* image) { return image ? Behind(image)->GetBaseAddress() : nullptr; }

void Zq_GetBufferBounds(ZqImage* image, ZqRect* out) {
  if (image) SetOut(out, FWRectToZqRect(Behind(image)->GetBounds()));
}
