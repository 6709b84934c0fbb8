#pragma once

#include "engine/plugins/protocol/host_interface.h"
#include "framework/foundation/pictures/colors.h"
#include "framework/foundation/pictures/geometry.h"

// Rectangles lose all but 16 bits of each edge on their way in.
inline FWRect ZqRectToFWRect(const ZqRect& rect) {
  return {int16_t(rect.left), int16_t(rect.top), int16_t(rect.right), int16_t(rect.bottom)};
}
inline ZqRect FWRectToZqRect(const FWRect& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }

inline FWColor ZqColorToFWColor(const ZqRGB& color, uint8_t alpha = 255) {
  return {alpha, color.red, color.green, color.blue};
}
inline ZqRGB FWColorToZqColor(const FWColor& color) { return {color.red, color.green, color.blue}; }
