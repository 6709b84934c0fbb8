#include <array>
#include <bit>
#include <cstdlib>

#include "common/saturated.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/application/drawing/draw_target.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/exceptions.h"

using desktop::Mix;
using desktop::Point;
using desktop::Rect;

// ---- Colours ----

static uint8_t BlendChannel(int32_t channel, int32_t target, int32_t part, int32_t whole) {
  return uint8_t(channel + (target - channel) * part / whole);
}

FWColor FWBlendColor(const FWColor& color, const FWColor& target, int32_t part, int32_t whole) {
  return {color.alpha, BlendChannel(color.red, target.red, part, whole),
          BlendChannel(color.green, target.green, part, whole),
          BlendChannel(color.blue, target.blue, part, whole)};
}

bool FWColorsMatch(const FWColor& a, const FWColor& b) {
  return std::abs(a.red - b.red) <= 10 && std::abs(a.green - b.green) <= 10 &&
         std::abs(a.blue - b.blue) <= 10;
}

static bool AreComplements(const FWColor& a, const FWColor& b) {
  return a.red + b.red == 255 && a.green + b.green == 255 && a.blue + b.blue == 255;
}

// ---- Lines ----

// The unit square below and to the right of a point with its offset.
static Rect PenSquare(const DrawTarget& target, const FWPoint& pen) {
  const Point topLeft = target.Scaled(pen), bottomRight = target.Scaled(Point{pen.h + 1, pen.v + 1});
  return {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
}

void FWDrawContext::LineTo(int32_t h, int32_t v) {
  const DrawTarget target(*this);
  const Rect from = PenSquare(target, holder->penLocation);
  MoveTo(h, v);
  const Rect to = PenSquare(target, holder->penLocation);
  if (holder->inverts) {
    DrawLine(target.canvas, from.TopLeft(), to.TopLeft(), holder->foreColor, Mix::invert);
    FillRect(target.canvas, {to.left, to.top, to.left + 1, to.top + 1}, holder->foreColor, Mix::invert);
  } else {
    DrawBroadLine(target.canvas, from, to, holder->foreColor);
  }
  target.Changed(from.JoinedWith(to));
}

void FWDrawContext::DrawPixel(int32_t h, int32_t v) {
  MoveTo(h, v);
  const DrawTarget target(*this);
  const Point point = target.Scaled(holder->penLocation);
  const Rect pixel{point.x, point.y, point.x + 1, point.y + 1};
  FillRect(target.canvas, pixel, holder->foreColor);
  target.Changed(pixel);
}

// ---- Rectangles ----

void FWDrawContext::FrameRect(const FWRect& rect) {
  if (rect.IsEmpty()) return;
  const DrawTarget target(*this);
  FWRect inner = rect;
  inner.Expand(-1);
  const Rect outline = target.Pixels(rect);
  FillBetween(target.canvas, outline, target.Pixels(inner), holder->foreColor,
              holder->inverts ? Mix::invert : Mix::replace);
  target.Changed(outline);
}

void FWDrawContext::Fill(const FWRect& rect, const FWColor& color) {
  const DrawTarget target(*this);
  const Rect filled = target.Pixels(rect);
  FillRect(target.canvas, filled, color);
  target.Changed(filled);
}

void FWDrawContext::PaintRect(const FWRect* rect) {
  if (rect) return Fill(*rect, holder->foreColor);
  if (window) return Fill(window->GetContentRect(), holder->foreColor);
  if (image) return Fill(image->GetBounds(), holder->foreColor);
  FWReportAssertion("", "Win32_FWDrawContext", 943);
}

void FWDrawContext::EraseRect(const FWRect* rect) {
  if (rect) return Fill(*rect, holder->backColor);
  if (window) return Fill(window->GetContentRect(), holder->backColor);
  if (image) return Fill(image->GetBounds(), holder->backColor);
  const DrawTarget target(*this);
  FillRect(target.canvas, target.canvas.clip, holder->backColor);
  target.Changed(target.canvas.clip);
}

void FWDrawContext::FillRectWithColor(const FWRect& rect, const FWColor& color) { Fill(rect, color); }

// ---- Ovals and polygons ----

void FWDrawContext::FrameOval(const FWRect& rect) {
  const DrawTarget target(*this);
  const Rect pixels = target.Pixels(rect);
  FrameEllipse(target.canvas, pixels, holder->foreColor, holder->inverts ? Mix::invert : Mix::replace);
  target.Changed(pixels);
}

void FWDrawContext::FrameCircle(int32_t centerH, int32_t centerV, int32_t radius) {
  FrameOval(FWRect(centerH - radius, centerV - radius, centerH + radius, centerV + radius));
}

void FWDrawContext::PaintOval(const FWRect& rect) {
  const DrawTarget target(*this);
  const Rect pixels = target.Pixels(rect);
  PaintEllipse(target.canvas, pixels, holder->foreColor, holder->inverts ? Mix::invert : Mix::replace);
  target.Changed(pixels);
}

void FWDrawContext::DrawPolygon(const std::vector<FWPoint>& points, bool isFilled) {
  const DrawTarget target(*this);
  std::vector<Point> corners;
  Rect changed;
  for (const FWPoint& point : points) {
    const Point corner = corners.emplace_back(target.Pixel(point.h, point.v));
    changed = changed.JoinedWith({corner.x, corner.y, corner.x + 1, corner.y + 1});
  }
  const auto draw = isFilled ? desktop::PaintPolygon : desktop::FramePolygon;
  draw(target.canvas, corners, holder->foreColor, holder->inverts ? Mix::invert : Mix::replace);
  target.Changed(changed);
}

// ---- Bevels ----

// Two edges meet at the top left, two at the bottom right. Here the rectangle's right and bottom are inside.
static void DrawBevel(FWDrawContext& context, const FWRect& r, const FWColor& topLeft,
                      const FWColor& bottomRight) {
  context.SetForeColor(topLeft);
  context.MoveTo(r.right - 1, r.top);
  context.LineTo(r.left, r.top);
  context.LineTo(r.left, r.bottom);
  context.SetForeColor(bottomRight);
  context.MoveTo(r.right, r.top + 1);
  context.LineTo(r.right, r.bottom);
  context.LineTo(r.left, r.bottom);
}

void FWDrawContext::DrawRaisedBevel(const FWRect& rect, const FWColor* base) {
  const FWForeColorSaver color(*this);
  const FWPenModeSaver mode(*this);
  ResetPenMode();
  DrawBevel(*this, FWRect(rect.left, rect.top, rect.right - 1, rect.bottom - 1),
            base ? FWBlendColor(*base, kFWWhite, 50) : FWGetInterfaceColor(kFWLight),
            base ? FWBlendColor(*base, kFWBlack, 50) : FWGetInterfaceColor(kFWDark));
}

void FWDrawContext::DrawSunkenBevel(const FWRect& rect, bool hasInnerFrame) {
  const FWForeColorSaver color(*this);
  const FWPenModeSaver mode(*this);
  ResetPenMode();
  const FWRect r(rect.left, rect.top, rect.right - 1, rect.bottom - 1);
  DrawBevel(*this, r, FWGetInterfaceColor(kFWDark), FWGetInterfaceColor(kFWLight));
  if (!hasInnerFrame) return;
  SetForeColor(kFWBlack);
  FrameRect(FWRect(r.left + 1, r.top + 1, r.right, r.bottom));
}

// ---- Colours in place ----

void FWDrawContext::HiliteRect(const FWRect& rect, const FWColor& first, const FWColor& second) {
  if (rect.Width() == 0 || rect.Height() == 0) return;
  const DrawTarget target(*this);
  const Rect pixels = target.Pixels(rect);
  if (AreComplements(first, second)) {
    InvertRect(target.canvas, pixels);
  } else {
    ChangeColors(target.canvas, pixels, [&](std::span<uint32_t> colors) {
      for (uint32_t& color : colors) {
        const auto old = std::bit_cast<FWColor>(color);
        if (FWColorsMatch(old, second)) {
          color = std::bit_cast<uint32_t>(first);
        } else if (FWColorsMatch(old, first)) {
          color = std::bit_cast<uint32_t>(second);
        }
      }
    });
  }
  target.Changed(pixels);
}

void FWDrawContext::BlendRect(const FWRect& rect, double fraction, const FWColor& tint,
                              const FWColor* except) {
  const int32_t percent = Saturated<int32_t>(fraction * 100);
  std::array<FWColor, 256> blended;  // of each grey
  for (int32_t i = 0; i < 256; ++i) {
    const auto grey = uint8_t(i);
    blended[size_t(i)] = FWBlendColor(FWColor(0, grey, grey, grey), tint, percent);
  }
  const DrawTarget target(*this);
  const Rect pixels = target.Pixels(rect);
  ChangeColors(target.canvas, pixels, [&](std::span<uint32_t> colors) {
    for (uint32_t& color : colors) {
      const auto old = std::bit_cast<FWColor>(color);
      if (except && FWColorsMatch(old, *except)) continue;
      color = std::bit_cast<uint32_t>(
          FWColor(old.alpha, blended[old.red].red, blended[old.green].green, blended[old.blue].blue));
    }
  });
  target.Changed(pixels);
}
