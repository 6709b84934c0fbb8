#include <algorithm>
#include <string_view>

#include "common/saturated.h"
#include "framework/application/drawing/draw_context.h"
#include "framework/desktop/desktop.h"
#include "pellix/host/calls.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "pellix/host/geometry.h"

// ---- Life ----

ZqContext* Zq_MakeContextForImageBuffer(ZqImage* image) {
  return With<ZqImage, ZqContext*>(
      image, nullptr, [](ImageBuffer& buffer) { return HandleOf<ZqContext>(new FWDrawContext(&buffer)); });
}

ZqContext* Zq_MakeContextForDialog(ZqDialog* dialog) {
  return With<ZqDialog, ZqContext*>(
      dialog, nullptr, [](FWWindow& window) { return HandleOf<ZqContext>(new FWDrawContext(&window)); });
}

void Zq_DestroyContext(ZqContext* context) { delete Behind(context); }

// ---- Settings ----

void Zq_SetClip(ZqContext* context, const ZqRect* rect) {
  With(context, [=](FWDrawContext& target) {
    if (!rect) return;
    const FWRect clip = ZqRectToFWRect(*rect);
    target.SetClip(&clip);
  });
}

void Zq_GetClip(ZqContext* context, ZqRect* out) {
  With(context, [=](const FWDrawContext& target) { SetOut(out, FWRectToZqRect(target.GetClip())); });
}

void Zq_SetPenMode(ZqContext* context, int32_t mode) {
  With(context, [=](FWDrawContext& target) { target.SetPenMode(mode); });
}

int32_t Zq_GetPenMode(ZqContext* context) { return With(context, 0, &FWDrawContext::GetPenMode); }

void Zq_SetForeColor(ZqContext* context, const ZqRGB* color) {
  With(context, [=](FWDrawContext& target) {
    if (color) target.SetForeColor(ZqColorToFWColor(*color));
  });
}

void Zq_GetForeColor(ZqContext* context, ZqRGB* out) {
  With(context, [=](const FWDrawContext& target) { SetOut(out, FWColorToZqColor(target.GetForeColor())); });
}

void Zq_SetBackColor(ZqContext* context, const ZqRGB* color) {
  With(context, [=](FWDrawContext& target) {
    if (color) target.SetBackColor(ZqColorToFWColor(*color));
  });
}

void Zq_GetBackColor(ZqContext* context, ZqRGB* out) {
  With(context, [=](const FWDrawContext& target) { SetOut(out, FWColorToZqColor(target.GetBackColor())); });
}

// ---- Shapes ----

void Zq_MoveTo(ZqContext* context, int32_t x, int32_t y) {
  With(context, [=](FWDrawContext& target) { target.MoveTo(int16_t(x), int16_t(y)); });
}

void Zq_LineTo(ZqContext* context, int32_t x, int32_t y) {
  With(context, [=](FWDrawContext& target) { target.LineTo(int16_t(x), int16_t(y)); });
}

void Zq_GetPenLocation(ZqContext* context, int32_t* x, int32_t* y) {
  With(context, [=](const FWDrawContext& target) {
    const FWPoint pen = target.GetPenLocation();
    SetOut<int32_t>(x, pen.h);
    SetOut<int32_t>(y, pen.v);
  });
}

using DrawInRect = void (FWDrawContext::*)(const FWRect& rect);
static void DrawShape(ZqContext* context, const ZqRect* rect, DrawInRect draw) {
  With(context, [=](FWDrawContext& target) {
    if (rect) (target.*draw)(ZqRectToFWRect(*rect));
  });
}

void Zq_FrameRect(ZqContext* context, const ZqRect* rect) {
  DrawShape(context, rect, &FWDrawContext::FrameRect);
}
void Zq_PaintRect(ZqContext* context, const ZqRect* rect) {
  DrawShape(context, rect, &FWDrawContext::PaintRect);
}
void Zq_EraseRect(ZqContext* context, const ZqRect* rect) {
  DrawShape(context, rect, &FWDrawContext::EraseRect);
}
void Zq_FrameOval(ZqContext* context, const ZqRect* rect) {
  DrawShape(context, rect, &FWDrawContext::FrameOval);
}
void Zq_PaintOval(ZqContext* context, const ZqRect* rect) {
  DrawShape(context, rect, &FWDrawContext::PaintOval);
}

void Zq_HiliteRect(ZqContext* context, const ZqRect* rect, const ZqRGB* first, const ZqRGB* second) {
  With(context, [=](FWDrawContext& target) {
    if (!rect || !first || !second) return;
    target.HiliteRect(ZqRectToFWRect(*rect), ZqColorToFWColor(*first, 0), ZqColorToFWColor(*second, 0));
  });
}

// ---- Pictures ----

void Zq_DrawImage(ZqContext* context, ZqImage* image, const ZqRect* from, const ZqRect* to) {
  With(context, [=](FWDrawContext& target) {
    if (image && from && to) target.DrawImage(Behind(image), ZqRectToFWRect(*from), ZqRectToFWRect(*to));
  });
}

// What still waits to be drawn in a window is drawn now. A hidden one draws all when it is shown.
static void FinishDrawing(FWWindow& window) {
  static bool isDrawing = false;
  if (isDrawing || !window.IsVisible() || !desktop::Get().windows.IsInvalid(window.GetHWND())) return;
  const struct Drawing {  // functions of the plug-in, which may come here again
    Drawing() { isDrawing = true; }
    ~Drawing() { isDrawing = false; }
  } drawing;
  window.Update();
}

void Zq_CaptureImage(ZqContext* context, ZqImage* image, const ZqRect* from, const ZqRect* to) {
  With(context, [=](FWDrawContext& target) {
    if (!image || !from || !to) return;
    if (target.GetWindow()) FinishDrawing(*target.GetWindow());
    ImageBuffer& buffer = *Behind(image);
    FWRect place = ZqRectToFWRect(*to);  // which the framework counts from the first pixel
    place.Offset(-buffer.GetBounds().left, -buffer.GetBounds().top);
    target.CaptureImage(buffer, ZqRectToFWRect(*from), &place);
  });
}

// ---- Text ----

void Zq_SetTextSize(ZqContext* context, int32_t size) {
  With(context, [=](FWDrawContext& target) { target.SetTextSize(int16_t(size)); });
}

int32_t Zq_GetTextSize(ZqContext* context) {
  return With(context, 0, [](const FWDrawContext& target) { return target.GetFont().size; });
}

static constexpr int32_t kAllStyles = kZqBold | kZqItalic | kZqUnderline | kZqOutline | kZqShadow;

void Zq_SetTextStyle(ZqContext* context, int32_t style) {
  With(context, [=](FWDrawContext& target) {
    FWTextStyle font = target.GetFont();
    font.style = uint8_t(style & kAllStyles);
    target.SetFont(font);
  });
}

int32_t Zq_GetTextStyle(ZqContext* context) {
  return With(context, 0, [](const FWDrawContext& target) { return target.GetFont().style & kAllStyles; });
}

// For calls with a text, which need not end with a 0.
template <class Work>
static void WithText(ZqContext* context, const char* text, int32_t length, Work work) {
  With(context, [&](FWDrawContext& target) {
    if (text) work(target, std::string_view(text, size_t(std::max(length, 0))));
  });
}

int32_t Zq_MeasureText(ZqContext* context, const char* text, int32_t length) {
  int32_t width = 0;
  WithText(context, text, length, [&](const FWDrawContext& target, std::string_view measured) {
    width = target.MeasureText(measured);
  });
  return width;
}

void Zq_GetFontMetrics(ZqContext* context, int32_t* ascent, int32_t* descent, int32_t* leading) {
  With(context, [=](const FWDrawContext& target) {
    const FWFontMetrics metrics = target.GetFontMetrics();
    SetOut(ascent, metrics.ascent);
    SetOut(descent, metrics.descent);
    SetOut(leading, metrics.leading);
  });
}

void Zq_DrawText(ZqContext* context, const char* text, int32_t length) {
  WithText(context, text, length,
           [](FWDrawContext& target, std::string_view drawn) { target.DrawString(drawn); });
}

void Zq_DrawTextToFit(ZqContext* context, const char* text, int32_t length, int32_t width,
                      int32_t /*unused*/) {
  WithText(context, text, length, [=](FWDrawContext& target, std::string_view drawn) {
    target.DrawTextToFit(drawn, Saturated<int16_t>(width));
  });
}

void Zq_DrawTextInRect(ZqContext* context, const char* text, int32_t length, const ZqRect* rect) {
  WithText(context, text, length, [=](FWDrawContext& target, std::string_view drawn) {
    if (rect) target.DrawTextInRect(ZqRectToFWRect(*rect), drawn);
  });
}
