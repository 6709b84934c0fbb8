#pragma once

#include "framework/application/drawing/draw_context.h"
#include "framework/desktop/painting.h"

// The pixels a context draws in at this moment, and how its units become pixels. For the drawing functions of
// the context itself.
struct DrawTarget {
  explicit DrawTarget(const FWDrawContext& context);

  desktop::Canvas canvas;  // one that takes nothing, when the context draws nowhere
  desktop::Point offset;   // in units: added to local coordinates, and to the pen that is kept
  float scale = 1;         // pixels for a unit; in pictures always 1
  desktop::Point origin;   // of the canvas, in scaled pixels
  desktop::WindowID window = desktop::kFrame;  // for Changed()

  // Of what has the offset already, such as the pen of the holder.
  int32_t Scaled(int32_t unit) const { return int32_t(float(unit) * scale); }
  desktop::Point Scaled(const desktop::Point& units) const {
    return desktop::Point{Scaled(units.x), Scaled(units.y)} - origin;
  }
  desktop::Point Scaled(const FWPoint& units) const { return Scaled(desktop::Point{units.h, units.v}); }

  // Of local coordinates.
  desktop::Point Pixel(int32_t h, int32_t v) const { return Scaled(desktop::Point{h, v} + offset); }
  desktop::Rect Pixels(const FWRect& rect) const;

  // Tells the window, after drawing, where its pixels are new. What lies outside of the clip does not count.
  void Changed(const desktop::Rect& pixels) const;
};
