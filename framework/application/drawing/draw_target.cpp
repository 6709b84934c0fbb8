#include "framework/application/drawing/draw_target.h"

#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/pictures/screens.h"

static ImageBuffer& Nowhere() {
  static ImageBuffer nowhere;  // stays without a bitmap
  return nowhere;
}

static bool HasPixels(const CWin32DCStuff& holder) {
  return holder.window != desktop::kFrame && desktop::Get().windows.Exists(holder.window);
}

static ImageBuffer& PictureOf(const CWin32DCStuff& holder) {
  if (holder.image) return *holder.image;
  return HasPixels(holder) ? desktop::Get().windows.Pixels(holder.window) : Nowhere();
}

DrawTarget::DrawTarget(const FWDrawContext& context)
    : canvas{PictureOf(*context.holder), context.holder->clipPixels.CutTo(context.holder->updated)},
      window(context.holder->window) {
  if (const ImageBuffer* image = context.holder->image) {
    offset = {-image->GetBounds().left, -image->GetBounds().top};
    return;
  }
  scale = FWGetDisplayScale();
  const FWWindow* frameworkWindow = context.window;
  if (!frameworkWindow && HasPixels(*context.holder)) {
    const desktop::WindowTree& windows = desktop::Get().windows;
    frameworkWindow = FWWindow::FWWindowFromHWND(windows.Parent(window));
    origin = windows.Inside(window).TopLeft();
  }
  if (!frameworkWindow) return;
  offset = {frameworkWindow->GetFrameOffsetH() + context.origin.h,
            frameworkWindow->GetFrameOffsetV() + context.origin.v};
}

desktop::Rect DrawTarget::Pixels(const FWRect& rect) const {
  const desktop::Point topLeft = Pixel(rect.left, rect.top), bottomRight = Pixel(rect.right, rect.bottom);
  const desktop::Rect pixels{topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
  return window == desktop::kFrame ? pixels : pixels.CutTo(CWin32DCStuff::kEverywhere);
}

void DrawTarget::Changed(const desktop::Rect& pixels) const {
  const desktop::Rect changed = pixels.CutTo(canvas.clip);
  if (window != desktop::kFrame && !changed.IsEmpty()) desktop::Get().windows.Changed(window, changed);
}
