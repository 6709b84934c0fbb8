#pragma once

#include <functional>
#include <span>

#include "framework/desktop/geometry.h"
#include "framework/foundation/pictures/image_buffer.h"

// Every rule of which pixels a shape covers, and what becomes of them. Pictures can have 1, 8 or 32 bits.
namespace desktop {

// A picture without its bitmap, or an empty clip, takes nothing.
struct Canvas {
  ImageBuffer& picture;
  Rect clip;  // in pixels of the picture; what lies outside of the picture is cut too
};

Rect BoundsOf(const ImageBuffer& picture);             // counted from its first pixel, as all is here
Rect Visible(const Canvas& canvas, const Rect& rect);  // what of it the canvas takes

enum class Mix {
  replace,
  invert,  // not (old xor new): to draw the same again undoes it
};

// What is drawn is opaque, whatever the alpha of its colour. No call inverts a pixel twice.

void FillRect(const Canvas& canvas, const Rect& rect, const FWColor& color, Mix mix = Mix::replace);
void InvertRect(const Canvas& canvas, const Rect& rect);
void FillBetween(const Canvas& canvas, const Rect& outer, const Rect& inner, const FWColor& color, Mix mix);

void DrawLine(const Canvas& canvas, Point from, Point to, const FWColor& color, Mix mix);  // leaves out `to`

// All that lines from each pixel of one rectangle to each of the other cover, both rectangles included.
void DrawBroadLine(const Canvas& canvas, const Rect& from, const Rect& to, const FWColor& color);

void FrameEllipse(const Canvas& canvas, const Rect& rect, const FWColor& color, Mix mix);
void PaintEllipse(const Canvas& canvas, const Rect& rect, const FWColor& color, Mix mix);
void FramePolygon(const Canvas& canvas, std::span<const Point> corners, const FWColor& color, Mix mix);
void PaintPolygon(const Canvas& canvas, std::span<const Point> corners, const FWColor& color, Mix mix);

// Between areas of different size the colours are averaged. What the mask hides, or lies outside of the
// source, stays as it was.
void CopyPicture(const Canvas& canvas, const ImageBuffer& source, const Rect& from, const Rect& to,
                 const ImageBuffer* mask);
inline void CopyPicture(const Canvas& canvas, const ImageBuffer& source, const Rect& from, const Rect& to) {
  CopyPicture(canvas, source, from, to, source.GetMask());
}

// Moves what lies in the area as far as it stays there. What the move uncovers is left as it was.
void MovePixels(const Canvas& canvas, const Rect& area, const Point& way);

// Coverage from 0 to 255, row by row, as for the shape of a letter.
void BlendColor(const Canvas& canvas, const Rect& rect, const uint8_t* coverage, int32_t rowBytes,
                const FWColor& color);

// Lets a rule change colours where they are, some of a row at a time.
using ColorRule = std::function<void(std::span<uint32_t> colors)>;  // 0xAARRGGBB
void ChangeColors(const Canvas& canvas, const Rect& rect, const ColorRule& rule);

}  // namespace desktop
