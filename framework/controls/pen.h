#pragma once

#include "framework/application/drawing/draw_context.h"

// Lines between points, in colours of the interface.
class FWPen {
 public:
  explicit FWPen(FWDrawContext& context) : context(context) {}
  FWPen& Color(int32_t index) { return Color(FWGetInterfaceColor(index)); }
  FWPen& Color(const FWColor& color) {
    context.SetForeColor(color);
    return *this;
  }
  FWPen& Line(int32_t h, int32_t v, int32_t toH, int32_t toV) {
    context.MoveTo(h, v);
    return To(toH, toV);
  }
  FWPen& To(int32_t h, int32_t v) {
    context.LineTo(h, v);
    return *this;
  }
  FWPen& Dot(int32_t h, int32_t v) { return Line(h, v, h, v); }

 private:
  FWDrawContext& context;
};
