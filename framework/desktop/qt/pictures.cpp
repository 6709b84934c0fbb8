#include "framework/desktop/qt/pictures.h"

#include "framework/desktop/painting.h"

namespace desktop {

QImage MakeImage(const ImageBuffer& picture) {
  const Rect whole = BoundsOf(picture);
  if (picture.GetDepth() != 32) {
    ImageBuffer deep(FWRect(0, 0, whole.right, whole.bottom));
    CopyPicture({deep, whole}, picture, whole, whole);
    return MakeImage(deep);
  }
  if (!picture.HasBitmap()) return {};
  return QImage(picture.GetBaseAddress(), whole.right, whole.bottom, picture.GetRowBytes(),
                QImage::Format_ARGB32)
      .copy();
}

}  // namespace desktop
