#include "plugins/sdk/dialogs/items.h"

#include "plugins/sdk/dialogs/drawing_context.h"

namespace plugins {

// ---- User controls ----

CZqU_Item1* CZqU_Item1::Of(ZqControl* control) {
  return reinterpret_cast<CZqU_Item1*>(Zq_GetControlExtraData(control));
}

static void DrawItem(ZqControl* control, ZqContext*) {
  if (CZqU_Item1* const item = CZqU_Item1::Of(control)) item->Draw();
}

// Tells the window where the mouse is.
static CZqU_Item1* TakeMouse(ZqControl* control, int32_t modifiers, int32_t x, int32_t y) {
  CZqU_Item1* const item = CZqU_Item1::Of(control);
  CZqU_Window* const window = item ? item->Window() : nullptr;
  if (!window) return nullptr;
  window->modifiers = (window->modifiers & CZqU_Window::kSpace) | uint32_t(modifiers);
  window->mouseX = x;
  window->mouseY = y;
  return item;
}

static int32_t ClickItem(ZqControl* control, ZqContext*, int32_t modifiers, int32_t x, int32_t y) {
  CZqU_Item1* const item = TakeMouse(control, modifiers, x, y);
  return item ? item->Click() : 0;
}

static void MoveOverItem(ZqControl* control, ZqContext*, int32_t modifiers, int32_t x, int32_t y,
                         int32_t phase) {
  CZqU_Item1* const item = TakeMouse(control, modifiers, x, y);
  if (!item) return;
  item->Window()->mousePhase = uint32_t(phase);
  item->MouseMoved();
}

void CZqU_Item1::Attach(ZqControl* userControl) {
  control = userControl;
  Zq_SetControlExtraData(control, reinterpret_cast<intptr_t>(this));
  Zq_SetUserControlDraw(control, DrawItem);
  Zq_SetUserControlClick(control, ClickItem);
  Zq_SetUserControlMouseMoved(control, MoveOverItem);
}

int32_t CZqU_Item1::Click() {
  if (CZqU_Window* const window = Window()) window->ItemHit(Zq_GetControlID(control));
  return 1;
}

int32_t CZqU_Item1::MouseMoved() {
  if (CZqU_Window* const window = Window()) window->ItemMouseMoved(Zq_GetControlID(control));
  return 1;
}

// ---- Pictures ----

static ZqRect Inset(const ZqRect& rect, int32_t distance) {
  return {rect.left + distance, rect.top + distance, rect.right - distance, rect.bottom - distance};
}

void CZqU_Picture::GetImageRect(ZqRect& out) const {
  ZqRect bounds = {};
  Zq_GetControlBounds(control, &bounds);
  out = Inset(bounds, 3);
}

static void DrawCentered(ZqContext* context, const std::string& text, const ZqRect& rect) {
  const auto length = int32_t(text.size());
  const int32_t top = (3 * rect.top + rect.bottom) / 4;
  const int32_t left = (rect.left + rect.right - Zq_MeasureText(context, text.c_str(), length)) / 2;
  const ZqRect line{left, top, rect.right, top + Zq_GetTextSize(context) + 2};
  Zq_DrawTextInRect(context, text.c_str(), length, &line);
}

int32_t CZqU_Picture::Draw() {
  const CDialogDC drawing(control);
  ZqRect bounds = {};
  Zq_GetControlBounds(control, &bounds);
  for (const StandardColor color : {StandardColor::black, StandardColor::white, StandardColor::black}) {
    drawing.SetForeColor(color);
    Zq_FrameRect(drawing.context, &bounds);
    bounds = Inset(bounds, 1);
  }
  ZqRect inside;
  GetImageRect(inside);
  if (image) {
    Zq_DrawImage(drawing.context, image, &inside, &inside);
  } else {
    Zq_EraseRect(drawing.context, &inside);
    DrawCentered(drawing.context, name, inside);
  }
  return 1;
}

void CZqU_Picture::FreeImage() {
  if (image) Zq_DestroyImageBuffer(image);
  image = nullptr;
}

void CZqU_Picture::SetImage(ZqDiskImage* picture, bool redraw) {
  if (picture) {
    ZqRect inside;
    GetImageRect(inside);
    if (!image) image = Zq_MakeImageBuffer(&inside);
    if (image) PluginDrawDiskImage(CBaseDC(Zq_MakeContextForImageBuffer(image)), picture, inside, true);
  } else {
    FreeImage();
  }
  if (redraw) Draw();
}

}  // namespace plugins
