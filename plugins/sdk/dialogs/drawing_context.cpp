#include "plugins/sdk/dialogs/drawing_context.h"

namespace plugins {

ZqRGB LookupColour(StandardColor color) {
  switch (color) {
    case StandardColor::white:
      return {0xFF, 0xFF, 0xFF};
    case StandardColor::red:
      return {0xA0, 0, 0};
    case StandardColor::green:
      return {0, 0xA0, 0};
    case StandardColor::blue:
      return {0, 0, 0xFF};
    case StandardColor::cyan:
      return {0, 0xA0, 0xFF};
    case StandardColor::magenta:
      return {0xA0, 0, 0xFF};
    case StandardColor::yellow:
      return {0xFF, 0xA0, 0};
    default:
      return {};
  }
}

void PluginDrawDiskImage(const CBaseDC& drawing, ZqDiskImage* picture, const ZqRect& to, bool isWhole) {
  ZqImage* const image = Zq_GetDiskImageBuffer(picture);
  if (!image) return;
  ZqRect from = to;
  if (isWhole) Zq_GetBufferBounds(image, &from);
  from = {0, 0, from.right - from.left, from.bottom - from.top};
  Zq_DrawImage(drawing.context, image, &from, &to);
}

}  // namespace plugins
