#include "framework/application/views/shared_images.h"

#include "common/four_char_code.h"

static constexpr uint32_t kArgb = FourCC("argb");

static struct {
  FWSharedImages images;
  int32_t users = 0;
} shared;

const FWSharedImages& FWGetSharedImages() { return shared.images; }

template <class Visit>
static void VisitImages(FWSharedImages& images, Visit visit) {
  int32_t id = 60;
  for (auto pair : {images.closeBox, images.thirdBox, images.zoomBox, images.smallCloseBox,
                    images.smallThirdBox, images.smallZoomBox}) {
    visit(pair[0], id++, kArgb);
    visit(pair[1], id++, kArgb);
  }
  visit(images.checkMark, 5008, kArgb);
  visit(images.disabledBox, 5010, FourCC("PICT"));
  visit(images.radioOn, 5005, kArgb);
  visit(images.radioOff, 5006, kArgb);
  visit(images.radioPressed, 5007, kArgb);
  visit(images.radioDisabled, 5003, kArgb);
  visit(images.missingPicture, 17, kArgb);
}

FWSharedImagesUser::FWSharedImagesUser() {
  if (shared.users++ > 0) return;
  VisitImages(shared.images,
              [](DiskImage*& image, int32_t id, uint32_t kind) { image = DiskImage::GetImage(id, kind); });
}

FWSharedImagesUser::~FWSharedImagesUser() {
  if (--shared.users > 0) return;
  VisitImages(shared.images, [](DiskImage*& image, int32_t, uint32_t) {
    DiskImage::ReleaseImage(image);
    image = nullptr;
  });
}
