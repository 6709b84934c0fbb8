#include "colorpicker/color_button.h"

#include "colorpicker/color_conversions.h"
#include "colorpicker/color_scrap.h"
#include "colorpicker/picker_dialog.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/mouse_track.h"
#include "framework/controls/control_access.h"
#include "framework/controls/drop_area.h"
#include "framework/controls/pen.h"

// ---- Settings ----

void ColorButton::Init(FWWindow* window, const FWRect& rect, const FWColor& newColor) {
  color = newColor;
  PushButton::Init(window, rect, nullptr, 0);
}

void ColorButton::SetBounds(const FWRect& rect) {
  PushButton::SetBounds(FWWithUsualSize(rect, 10, 15, 15));
  FWUpdateDropArea(*this, *this, GetWindowBounds());
}

void ColorButton::VisibilityChanged() {
  PushButton::VisibilityChanged();
  FWUpdateDropArea(*this, *this, GetWindowBounds());
}

FWView* ColorButton::Duplicate(const FWPoint& offset) {
  auto* const copy = new ColorButton;
  copy->Init(GetWindow(), GetMovedBounds(offset), color);
  return copy;
}

void ColorButton::GSetColor(FWWindow* window, int32_t id, const FWColor& color, FWDrawContext* context) {
  auto* const button = FWFindControl<ColorButton>(window, id, "GSetColor");
  if (!button) return;
  button->color = color;
  FWRedraw(*button, context);
}

FWColor ColorButton::GGetColor(FWWindow* window, int32_t id, FWView* view) {
  const auto* const button = FWFindControl<ColorButton>(window, id, "GGetColor", view);
  return button ? button->color : kFWBlack;
}

// ---- Drawing ----

// The colour lies in a thin frame, and that in a bevel. All of it moves when the button is pressed.
void ColorButton::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  const FWRect& bounds = GetBounds();
  FWRect box(bounds.left, bounds.top, bounds.right - 1, bounds.bottom - 1);
  if (GetState()) {
    box.Offset(1, 1);
    context.DrawSunkenBevel(box);
  } else {
    context.DrawRaisedBevel(box);
  }
  box.Expand(-1);
  context.FillRectWithColor(box, IsDisabled() ? FWGetInterfaceColor(kFWDimmed) : kFWBlack);
  box.Expand(-1);
  context.FillRectWithColor(box, color);
  if (GetTitle().GetLength() > 0) DrawTitle(context);
}

void ColorButton::DrawTitle(FWDrawContext& context) const {
  const FWTextStyleSaver font(context);
  context.SetTextBold(IsTitleBold());
  const bool isDark = Luminance8({color.red, color.green, color.blue}) < 128;
  const FWColor light = FWGetInterfaceColor(kFWLight);
  const FWColor text = IsDisabled() ? FWGetInterfaceColor(kFWDimmed) : isDark ? light : kFWBlack;
  const FWPoint place = GetTitleLocation();
  context.DrawShadowedText(place.h, place.v, GetTitle(), text, isDark ? kFWBlack : light, GetTitleRoom());
}

// ---- Picking and dragging ----

void ColorButton::PickColor() {
  const FWColor before = color;
  const WeakReference self(this);
  FWColorPickerDialog dialog;
  dialog.GetManager().SetHasAlpha(hasAlpha);
  dialog.Build(pickerTitle.GetText());
  dialog.GetManager().SetButton(*this);
  if (!dialog.DoModal() && self) {
    color = before;
    FWRedraw(*this);
    NotifyControlHit(this);
  }
  Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
}

bool ColorButton::DoMouseDown(FWEvent& event) {
  const WeakReference self(this);
  bool isInside = true;
  int32_t h, v;
  ResetTrackMouse();
  while (isInside && TrackMouseStillDown(GetWindow(), &h, &v) && self) {
    FWPoint mouse;
    mouse.Set(h, v);
    GlobalToLocal(&mouse);
    isInside = Contains(mouse);
  }
  if (!self || (!isInside && DragColor(event)) || !self) return true;

  PickColor();
  if (self) NotifyControlHit(this);
  return true;
}

const ColorButton* ColorButton::dragSource = nullptr;

bool ColorButton::DragColor(const FWEvent& event) {
  FWDragScrapList scraps;
  scraps.AddScrap(std::make_unique<ColorScrap>(color));
  const FWRect size(0, 0, 32, 32);
  ImageBuffer image(size);
  FWDrawContext& context = image.GetDrawContext();
  context.FillRectWithColor(size, color);
  context.SetForeColor(kFWBlack);
  context.FrameRect(size);
  scraps.SetImage(&image);

  dragSource = this;
  const bool isDropped = StartDrag(event, GetWindow(), scraps) != 0;
  dragSource = nullptr;
  return isDropped;
}

// ---- Dropping ----

void ColorButton::DrawDropHighlight() {
  const auto mix = [this](auto change) {
    return FWColor(0, change(color.red), change(color.green), change(color.blue));
  };
  const FWRect& bounds = GetBounds();
  const int32_t l = bounds.left + 3, t = bounds.top + 3, r = bounds.right - 4, b = bounds.bottom - 4;
  FWDrawContext context(this);
  FWPen pen(context);
  pen.Color(mix([](int32_t c) { return uint8_t(c + (510 - 2 * c) / 3); }));
  pen.Line(l, b - 2, l, t).To(r - 2, t).Line(l + 3, b - 3, r - 3, b - 3).To(r - 3, t + 3);
  pen.Color(mix([](int32_t c) { return uint8_t(c / 3); }));
  pen.Line(l + 1, b - 1, r - 1, b - 1).To(r - 1, t + 1).Line(l + 2, b - 4, l + 2, t + 2).To(r - 4, t + 2);
}

void ColorButton::DragEnter(const FWPoint& /*point*/, const FWDragScrapList& scraps) {
  if (dragSource != this && CanBeSeen() && scraps.HasFlavor(ColorScrap::kFlavor)) DrawDropHighlight();
}

void ColorButton::DragLeave(const FWPoint& /*point*/, const FWDragScrapList& /*scraps*/) { FWRedraw(*this); }

void ColorButton::Drop(const FWDragScrapList& scraps) {
  if (!CanBeSeen() || !ColorScrap::Find(scraps, &color)) return;
  Invalidate();
  NotifyControlHit(this);
}

// ---- Window layouts ----

void ColorButton::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  PushButton::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  color.alpha = uint8_t(stream.ReadByte());
  color.red = uint8_t(stream.ReadByte());
  color.green = uint8_t(stream.ReadByte());
  color.blue = uint8_t(stream.ReadByte());
  hasAlpha = stream.ReadByte() != 0;
  stream.ReadCString(pickerTitle);
}

void ColorButton::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  PushButton::Write(stream);
  for (const uint8_t channel : {color.alpha, color.red, color.green, color.blue}) stream.WriteByte(channel);
  stream.WriteByte(hasAlpha);
  stream.WriteString(pickerTitle);
}
