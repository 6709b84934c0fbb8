#include "framework/controls/outline/outline_images.h"

#include <array>

#include "common/four_char_code.h"

static struct {
  std::array<DiskImage*, OutlineImagesUser::kCount> images{};
  int32_t users = 0;
} shared;

OutlineImagesUser::OutlineImagesUser() {
  constexpr std::array<int32_t, kCount> kIds{710, 711, 712, 713, 714, 720, 721, 722};
  if (shared.users++ > 0) return;
  for (size_t i = 0; i < kCount; ++i) shared.images[i] = DiskImage::GetImage(kIds[i], FourCC("argb"));
}

OutlineImagesUser::~OutlineImagesUser() {
  if (--shared.users > 0) return;
  for (DiskImage*& image : shared.images) {
    DiskImage::ReleaseImage(image);
    image = nullptr;
  }
}

ImageBuffer* OutlineImagesUser::Get(int32_t index) const {
  return index >= 0 && index < kCount ? shared.images[size_t(index)] : nullptr;
}
