#include "colorpicker/color_slider.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "common/saturated.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/pen.h"

void ColorSlider::Init(FWWindow* window, const FWRect& rect, ColorChannel newType) {
  SetWindow(window);
  SetType(newType);
  SetBounds(rect);
}

FWView* ColorSlider::Duplicate(const FWPoint& offset) {
  auto* const copy = new ColorSlider;
  copy->Init(GetWindow(), GetMovedBounds(offset), type);
  return copy;
}

static FWRect Inset(FWRect rect, int32_t distance) {
  rect.Expand(-distance);
  return rect;
}

// The track has a bevel and, one further inside, the ramp. Below it is room for the thumb.
void ColorSlider::SetBounds(const FWRect& rect) {
  FWView::SetBounds(rect);
  SetHorizontal(true);
  SetTrack(FWRect(rect.left + 5, rect.top + 1, rect.right - 5, rect.bottom - 7));
  FWRect ramp = Inset(GetTrack(), 2);
  ramp.MoveToOrigin();
  slice = std::make_unique<HorizontalColorSlice>(ramp, painter.get());
  slice->Paint();
}

// ---- The ramp ----

static FWColor GetUsualColor(ColorChannel channel) {
  switch (channel) {
    case ColorChannel::red:
    case ColorChannel::saturation:
    case ColorChannel::value:
    case ColorChannel::black:
    case ColorChannel::whiteness:
      return {255, 255, 0, 0};
    case ColorChannel::green:
      return {255, 0, 255, 0};
    case ColorChannel::blue:
      return {255, 0, 0, 255};
    case ColorChannel::cyan:
      return {255, 0, 255, 255};
    case ColorChannel::magenta:
      return {255, 255, 0, 255};
    case ColorChannel::yellow:
      return {255, 255, 255, 0};
    default:
      return kFWWhite;
  }
}

void ColorSlider::SetType(ColorChannel newType) {
  type = newType;
  baseColor = GetUsualColor(type);
  auto newPainter = MakeRowPainter(type);
  if (newPainter) newPainter->SetColor(baseColor);
  if (slice) {
    slice->SetPainter(newPainter.get());
    slice->Paint();
    Invalidate();
  }
  painter = std::move(newPainter);
}

void ColorSlider::SetBaseColor(const FWColor& color) {
  baseColor = color;
  if (!painter) return;
  painter->SetColor(color);
  RedrawRamp();
}

void ColorSlider::RedrawRamp() {
  if (slice) slice->Paint();
  FWRedraw(*this);
}

// ---- Drawing ----

void ColorSlider::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  if (painter) context.DrawImageAt(slice.get(), Inset(GetTrack(), 2));
  context.DrawSunkenBevel(GetTrack());
  DrawThumb(context);
}

// Layouts may hold any numbers.
int32_t ColorSlider::GetThumbOffset() const {
  const float range = GetMax() - GetMinimum();
  if (std::abs(range) < 1e-7f) return 0;
  const float part = std::clamp((GetValue() - GetMinimum()) / range, 0.0f, 1.0f);
  return Saturated<int32_t>(part * float(std::max(0, GetTrack().Width() - 3)));
}

// A triangle, whose tip touches the bevel.
void ColorSlider::DrawThumb(FWDrawContext& context) const {
  const int32_t x = GetTrack().left + 1 + GetThumbOffset(), y = GetTrack().bottom - 1;
  FWPen pen(context);
  pen.Color(kFWBlack).Line(x, y, x + 6, y + 6).To(x - 6, y + 6).To(x, y);
  const auto shade = [this](int32_t index) { return IsTracking() ? kFWDark : index; };
  pen.Color(shade(kFWLight)).Line(x - 3, y + 4, x, y + 1).Line(x - 2, y + 4, x, y + 2);
  pen.Color(shade(kFWFace)).Line(x - 1, y + 4, x + 2, y + 4).Line(x, y + 3, x + 1, y + 3);
  pen.Line(x + 1, y + 2, x + 3, y + 4);
  pen.Color(kFWDark).Line(x - 4, y + 5, x + 4, y + 5);
}

// ---- The value ----

bool ColorSlider::HitThumb(const FWPoint& point) const {
  const FWRect& track = GetTrack();
  const int32_t middle = track.left + GetThumbOffset();
  return FWRect(middle - 7, track.bottom + 1, middle + 7, track.bottom + 8).Contains(point);
}

float ColorSlider::ValueFromPoint(const FWPoint& point) const {
  const FWRect& track = GetTrack();
  const float part = float(point.h - track.left) / float(std::max(1, track.Width()));
  return GetMinimum() + part * (GetMax() - GetMinimum());
}

void ColorSlider::GSetValue(FWWindow* window, int32_t id, float value, FWDrawContext* context) {
  auto* const slider = FWFindControl<ColorSlider>(window, id, "GSetValue", nullptr, {.line = 391});
  if (!slider) return;
  slider->SetValue(value);
  FWRedraw(*slider, context);
}

float ColorSlider::GGetValue(FWWindow* window, int32_t id, FWView* view) {
  const auto* const slider = FWFindControl<ColorSlider>(window, id, "GGetValue", view, {.line = 403});
  return slider ? slider->GetValue() : 0;
}

// ---- Window layouts ----

// The colour and the places are stored, but follow from the type and the bounds.

void ColorSlider::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  Slider::Read(stream);
  if (FWKnowsVersion(version, 1, kClassName, {.line = 441})) {
    type = ColorChannel(stream.ReadByte());
    stream.Skip(sizeof(FWColor) + 2 * sizeof(FWRect));
  }
  SetBounds(GetBounds());
  SetType(type);
}

void ColorSlider::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  Slider::Write(stream);
  stream.WriteByte(int32_t(type));
  stream.WriteLong(std::bit_cast<int32_t>(baseColor));
  FWRect ramp = Inset(GetTrack(), 1);
  stream.WriteFormat(&ramp, "ssss");
  ramp.MoveToOrigin();
  ramp.Expand(-1);
  stream.WriteFormat(&ramp, "ssss");
}
