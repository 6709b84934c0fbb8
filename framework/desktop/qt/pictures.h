#pragma once

#include <QImage>

#include "framework/foundation/pictures/image_buffer.h"

namespace desktop {

QImage MakeImage(const ImageBuffer& picture);  // of any depth

}  // namespace desktop
