#include "framework/foundation/resources/disk_image.h"

#include <algorithm>
#include <map>

#include "common/four_char_code.h"
#include "framework/foundation/pictures/stored_frame.h"
#include "framework/foundation/resources/resource_icons.h"
#include "framework/foundation/resources/resource_picture.h"
#include "framework/foundation/resources/resources.h"
#include "framework/foundation/streams/file_stream.h"

static constexpr uint32_t kPreviewPicture = FourCC("ZqPV");  // the only kind that may have the id 0

// ---- Shared pictures ----

namespace {

struct SharedImage {
  std::unique_ptr<DiskImage> image;
  int64_t file;  // its stamp
  int32_t useCount = 1;
};
using SharedImages = std::multimap<std::pair<int32_t, uint32_t>, SharedImage>;

}  // namespace

static SharedImages& GetSharedImages() {
  static SharedImages images;
  return images;
}

template <class Condition>
static SharedImages::iterator FindShared(int32_t id, uint32_t kind, Condition condition) {
  const auto [first, last] = GetSharedImages().equal_range({id, kind});
  const auto found = std::find_if(first, last, [&](const auto& entry) { return condition(entry.second); });
  return found == last ? GetSharedImages().end() : found;
}

DiskImage* DiskImage::GetImage(int32_t id, uint32_t kind) {
  if (id == 0 && kind != kPreviewPicture) return nullptr;
  SharedImages& images = GetSharedImages();
  const int64_t file = id == int16_t(id) ? ResFileFindAny(kind, int16_t(id)) : 0;
  const auto found =
      FindShared(id, kind, [file](const SharedImage& shared) { return file == 0 || shared.file == file; });
  if (found != images.end()) {
    ++found->second.useCount;
    return found->second.image.get();
  }
  try {
    auto image = std::make_unique<DiskImage>(id, kind);
    return images.emplace(std::pair(id, kind), SharedImage{std::move(image), file})->second.image.get();
  } catch (...) {
    return nullptr;
  }
}

void DiskImage::ReleaseImage(DiskImage* image) {
  if (!image) return;
  const auto found = FindShared(image->id, image->kind,
                                [image](const SharedImage& shared) { return shared.image.get() == image; });
  if (found == GetSharedImages().end()) {
    FWReportAssertion("", "DiskImage", 191);
  } else if (--found->second.useCount == 0) {
    GetSharedImages().erase(found);
  }
}

// ---- Loading ----

namespace {
struct DiskImageAllocateFailureX {};
}  // namespace

static MacHandle TakeResource(uint32_t kind, int32_t id) {
  const MacHandle found = id == int16_t(id) ? MacGetResource(kind, int16_t(id)) : nullptr;
  return !found && kind == kPreviewPicture ? MacGetIndResource(kind, 1) : found;
}

DiskImage::DiskImage(int32_t id, uint32_t kind) : id(id), kind(kind) {
  if (!LoadImage(0, 0)) throw DiskImageAllocateFailureX();
}

DiskImage::DiskImage(const FWFilePath& path) : id(0), kind(FourCC("****")), path(path) {}

bool DiskImage::LoadImage(int32_t frame, int64_t offset) {
  if (id != 0 || kind == kPreviewPicture) return LoadResource();
  FWFileStream stream(FWAccess::read, FWByteOrder::big, path);
  offset > 0 ? stream.SetPosition(offset) : FindStoredFrame(stream, frame);
  sourceDepth = ReadStoredFrame(stream, *this);
  return true;
}

bool DiskImage::LoadResource() {
  const FWHeldResource resource(TakeResource(kind, id));
  if (!resource) return false;
  const Bytes bytes = resource.GetBytes();
  if (const IconKind* icon = FindIconKind(kind)) {
    if (icon->maskKind == kind) {
      ReadIcon(*icon, bytes, bytes, *this);
    } else {
      ReadIcon(*icon, bytes, FWHeldResource(TakeResource(icon->maskKind, id)).GetBytes(), *this);
    }
  } else if (kind == FourCC("PICT") || kind == kPreviewPicture) {
    ReadPicture(bytes, *this);
  } else if (kind == FourCC("argb")) {
    ReadArgbImage(bytes, *this);
  } else if (kind == FourCC("cicn")) {
    ReadColorIcon(bytes, *this);
  } else if (kind == FourCC("ppat")) {
    ReadPixelPattern(bytes, *this);
  }
  MakeAlphaMask();
  return true;
}
