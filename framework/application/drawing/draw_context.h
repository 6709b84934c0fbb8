#pragma once

#include <memory>
#include <vector>

#include "framework/application/drawing/platform_dc.h"
#include "framework/foundation/pictures/image_buffer.h"
#include "framework/foundation/text/strings.h"

class FWView;
class FWWindow;

// Everything is drawn through one of these: on a window, a view, a picture or a bare native window.
//
// A pen at a point covers the unit square below and to the right of it. Rectangles leave out their right and
// bottom edge, lines have both ends. In a window, points count from its content and are multiplied by the
// display scale; in a picture a unit is always a pixel, from the top left corner of its bounds.
class FWDrawContext : public FWImageContext {
 public:
  enum PenMode : int32_t { kCopy, kInvert };  // inverting twice changes nothing

  FWDrawContext();  // draws nowhere
  explicit FWDrawContext(FWWindow* window);
  explicit FWDrawContext(FWView* view);  // in the coordinates of the view's parent
  explicit FWDrawContext(ImageBuffer* image);
  FWDrawContext(const FWDrawContext&) = delete;

  void BindToImage(ImageBuffer& newImage);
  void AttachPlatformDC(std::unique_ptr<CWin32DCStuff> newHolder);  // when there is no target
  void ReleasePlatformDC();

  // Around the drawing of an update: cuts it to what needs it, which is erased, and draws the window's frame.
  static std::unique_ptr<FWDrawContext> BeginUpdate(FWWindow* window);
  static void EndUpdate(FWWindow* window, std::unique_ptr<FWDrawContext> context);

  // The same for a part of the content that is to be drawn again at once. Only what reaches there needs to
  // draw.
  static std::unique_ptr<FWDrawContext> BeginRedraw(FWWindow* window, const FWRect& area);
  bool NeedsDrawing(const FWRect& rect) const;  // in the content of the window

  void SetDefaults();
  FWPoint SetOrigin(const FWPoint& point);  // in the window's content: all counts from there
  FWPoint GetOrigin() const { return origin; }
  FWRect GetClip() const;
  FWRect SetClip(const FWRect* clip);  // all, for null; answers the one before
  void SetPenMode(int32_t mode);       // an unknown one changes nothing
  int32_t GetPenMode() const;
  void ResetPenMode() { SetPenMode(kCopy); }
  FWColor SetForeColor(const FWColor& color);  // answer the one before; alpha is not kept
  FWColor SetBackColor(const FWColor& color);
  FWColor SetForeColorRGB(uint8_t red, uint8_t green, uint8_t blue) {
    return SetForeColor(FWColor(255, red, green, blue));
  }
  FWColor GetForeColor() const;
  FWColor GetBackColor() const;
  FWTextStyle GetFont() const;
  void SetFont(const FWTextStyle& style);
  void SetTextSize(int16_t size);
  void SetTextBold(bool isBold);
  FWPoint GetPenLocation() const;
  void GetPortRect(FWRect* out) const;
  void Flush();  // what was drawn can be seen

  // ---- Shapes ----

  void MoveTo(int32_t h, int32_t v);
  void LineTo(int32_t h, int32_t v);
  void DrawPixel(int32_t h, int32_t v);
  void FrameRect(const FWRect& rect);
  void PaintRect(const FWRect* rect);  // all there is, for null; so does EraseRect()
  void PaintRect(const FWRect& rect) { PaintRect(&rect); }
  void EraseRect(const FWRect* rect);
  void EraseRect(const FWRect& rect) { EraseRect(&rect); }
  void FillRectWithColor(const FWRect& rect, const FWColor& color);
  void FrameOval(const FWRect& rect);
  void FrameCircle(int32_t centerH, int32_t centerV, int32_t radius);
  void PaintOval(const FWRect& rect);
  void DrawPolygon(const std::vector<FWPoint>& points, bool isFilled);
  void DrawRaisedBevel(const FWRect& rect, const FWColor* base = nullptr);
  void DrawSunkenBevel(const FWRect& rect, bool hasInnerFrame = false);
  void HiliteRect(const FWRect& rect, const FWColor& first, const FWColor& second);  // swaps the two
  void BlendRect(const FWRect& rect, double fraction, const FWColor& target, const FWColor* except = nullptr);

  // ---- Pictures ----

  // A null picture, as of a missing resource, draws nothing.
  void DrawImage(const ImageBuffer* source, const FWRect& from, const FWRect& to, int32_t transferMode = 0);
  void CopyImage(const ImageBuffer* source, const FWRect& from, const FWRect& to) {
    DrawImage(source, from, to);
  }
  void DrawImageAt(const ImageBuffer* source, const FWRect& to, int32_t transferMode = 0);
  void TileImage(const ImageBuffer* source, int32_t phaseH, int32_t phaseV, const FWRect& to);
  void CaptureImage(ImageBuffer& out, const FWRect& from, const FWRect* to = nullptr);
  void ScrollRect(const FWRect& rect, FWRect* uncovered, int32_t dh, int32_t dv);
  void ScrollAndUpdate(const FWRect& rect, int32_t dh, int32_t dv);

  // ---- Text ----

  // As it is drawn here. What a text style measures is meant for windows.
  int32_t MeasureText(std::string_view text) const;
  FWFontMetrics GetFontMetrics() const;

  void DrawString(std::string_view text);                                       // the pen moves along
  void DrawTextToFit(std::string_view text, int32_t width, bool flag = false);  // else cut, with "..."
  void DrawTextToFitAt(int32_t h, int32_t v, std::string_view text, int32_t width, bool flag = false);
  // Breaks lines between words. One that is too long sticks out, or is broken too.
  void DrawTextInRect(const FWRect& rect, std::string_view text, bool breaksWords = false);
  void DrawShadowedText(int32_t h, int32_t v, std::string_view text, const FWColor& color,
                        const FWColor& shadow, int32_t width = 0, bool flag = false);
  void DrawLabelText(int32_t h, int32_t v, std::string_view text, bool isDisabled, int32_t width = 0,
                     bool flag = false);
  void DrawCenteredText(const FWRect& rect, std::string_view text, bool isLabel);
  void DrawCenteredTextWidth(const FWRect& rect, std::string_view text, int32_t width, bool isLabel);

  FWWindow* GetWindow() const { return window; }
  ImageBuffer* GetImage() const { return image; }

 private:
  friend struct DrawTarget;
  void EraseUpdated();
  void Fill(const FWRect& rect, const FWColor& color);
  void Scroll(const desktop::Rect& area, const desktop::Point& way);

  FWWindow* window = nullptr;
  FWPoint origin;
  bool isRedraw = false;
  ImageBuffer* image = nullptr;
  std::unique_ptr<CWin32DCStuff> holder;
};

// How far a colour's channels are moved towards another's: c + (t - c) * part / whole.
FWColor FWBlendColor(const FWColor& color, const FWColor& target, int32_t part, int32_t whole = 100);
bool FWColorsMatch(const FWColor& a, const FWColor& b);  // each channel within 10
