#include "framework/controls/divider.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/control_access.h"
#include "framework/controls/pen.h"

void Divider::Init(FWWindow* window, const FWRect& rect) {
  SetWindow(window);
  SetBounds(rect);
}

void Divider::SetBounds(const FWRect& rect) {
  constexpr int32_t kLeast = 10, kThickness = 2;
  isHorizontal = rect.Width() > rect.Height();
  const int32_t length = std::max(kLeast, isHorizontal ? rect.Width() : rect.Height());
  FWView::SetBounds(FWRect(rect.left, rect.top, rect.left + (isHorizontal ? length : kThickness),
                           rect.top + (isHorizontal ? kThickness : length)));
}

int32_t Divider::ConstrainHandle(int32_t code) const {
  if (isHorizontal) return FWConstrainToSides(code);
  constexpr int32_t kAllowed[] = {7, 7, 8, 8, 9, 9, 7, 8, 9};
  return code >= 1 && code <= 9 ? kAllowed[code - 1] : code;
}

FWView* Divider::Duplicate(const FWPoint& offset) {
  auto* const copy = new Divider;
  copy->Init(GetWindow(), GetMovedBounds(offset));
  return copy;
}

void Divider::Draw(FWDrawContext& context) {
  const FWForeColorSaver color(context);
  const FWRect& bounds = GetBounds();
  FWPen pen(context);
  if (isHorizontal) {
    pen.Color(kFWDark).Line(bounds.left, bounds.top, bounds.right - 1, bounds.top);
    pen.Color(kFWLight).Line(bounds.left, bounds.top + 1, bounds.right - 1, bounds.top + 1);
  } else {
    pen.Color(kFWDark).Line(bounds.left, bounds.top, bounds.left, bounds.bottom - 1);
    pen.Color(kFWLight).Line(bounds.left + 1, bounds.top, bounds.left + 1, bounds.bottom - 1);
  }
}

void Divider::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (FWKnowsVersion(version, 1, kClassName)) isHorizontal = stream.ReadByte() != 0;
}

void Divider::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  stream.WriteByte(isHorizontal);
}
