#include "framework/controls/slider.h"

#include <algorithm>
#include <cmath>

#include "framework/application/events/input.h"
#include "framework/controls/control_access.h"

// ---- The value ----

void Slider::CalcStepSize() { stepSize = steps > 1 ? (maximum - minimum) / float(steps - 1) : 1; }

float Slider::Constrain(float wanted) const {
  double result = std::clamp(std::isfinite(wanted) ? wanted : 0, minimum, maximum);
  if (steps > 1 && stepSize != 0) result = std::floor(result / stepSize + 0.5) * stepSize;  // counted from 0
  return float(std::floor(result * 100 + 0.5) / 100);
}

void Slider::TakeValue(float newValue) {
  value = newValue;
  FWRedraw(*this);
}

void Slider::SetValue(float newValue) {
  const float constrained = Constrain(newValue);
  if (constrained != value) TakeValue(constrained);
}

void Slider::SetRange(float newMinimum, float newMaximum, float newValue, int32_t newSteps) {
  minimum = newMinimum;
  maximum = std::max(newMinimum, newMaximum);
  steps = newSteps;
  CalcStepSize();
  TakeValue(Constrain(newValue));
}

void Slider::SetMinimum(float newMinimum) {
  if (newMinimum != minimum) SetRange(newMinimum, std::max(newMinimum, maximum), value, steps);
}

void Slider::SetMax(float newMaximum) {
  if (newMaximum != maximum) SetRange(std::min(newMaximum, minimum), newMaximum, value, steps);
}

void Slider::SetSteps(int32_t newSteps) {
  if (newSteps == steps) return;
  steps = newSteps;
  CalcStepSize();
  SetValue(value);
}

// ---- Clicks ----

void Slider::PressArrow(Arrow& arrow, bool isFirst) {
  FWDrawContext context(this);
  arrow.isPressed = true;
  DrawArrows(context, isFirst ? 0 : 1);
  StepArrow(context, isFirst);
  while (FWStillDown()) {
  }
  arrow.isPressed = false;
  DrawArrows(context, isFirst ? 0 : 1);
  NotifyControlHit(this);
}

void Slider::TrackValue(const FWPoint& start) {
  const auto follow = [this](FWPoint mouse) {
    GlobalToLocal(&mouse);
    TakeValue(Constrain(ValueFromPoint(mouse)));
  };
  isTracking = true;
  follow(start);
  const WeakReference self(this);
  FWPoint mouse = start;
  float reported = value;
  NotifyControlChanged(this, 0);
  while (self && GetWindow()->TrackDragThreshold(mouse, &mouse, false, 0)) {
    follow(mouse);
    if (value == reported) continue;
    reported = value;
    NotifyControlChanged(this, 1);
  }
  if (!self) return;
  isTracking = false;
  TakeValue(value);
  FWNotifyDragEnd(*this);
}

bool Slider::DoMouseDown(FWEvent& event) {
  FWPoint point = event.localPoint;
  GlobalToLocal(&point);
  for (Arrow& arrow : arrows) {
    if (!hasArrows || !arrow.rect.Contains(point)) continue;
    PressArrow(arrow, &arrow == arrows);
    return true;
  }
  if (!GetBounds().Contains(point)) return false;
  TrackValue(event.localPoint);
  return true;
}

// ---- Window layouts ----

// Three numbers and some other fields are there for nobody.

void Slider::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  isHorizontal = stream.ReadByte() != 0;
  stream.Skip(sizeof(FWRect));
  hasArrows = stream.ReadByte() != 0;
  for (Arrow& arrow : arrows) {
    stream.ReadFormat(&arrow.rect, "4s", sizeof arrow.rect);
    stream.Skip(2);  // whether it is pressed
  }
  stream.Skip(3 * sizeof(int32_t));
  stream.ReadFormat(&track, "4s", sizeof track);
  stream.Skip(1);  // whether the thumb is dragged
  minimum = stream.ReadFloat();
  maximum = stream.ReadFloat();
  value = stream.ReadFloat();
  steps = stream.ReadLong();
  if (!(minimum <= maximum)) maximum = minimum;
  CalcStepSize();
  value = Constrain(value);
}

void Slider::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  const FWRect noRect;
  stream.WriteByte(isHorizontal);
  stream.WriteFormat(&noRect, "ssss");
  stream.WriteByte(hasArrows);
  for (const Arrow& arrow : arrows) {
    stream.WriteFormat(&arrow.rect, "ssss");
    stream.WriteByte(0);
    stream.WriteByte(0);
  }
  for (int32_t each = 0; each < 3; ++each) stream.WriteLong(0);
  stream.WriteFormat(&track, "ssss");
  stream.WriteByte(0);
  stream.WriteFloat(minimum);
  stream.WriteFloat(maximum);
  stream.WriteFloat(value);
  stream.WriteLong(steps);
}
