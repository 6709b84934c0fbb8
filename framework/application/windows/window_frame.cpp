#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/press_tracker.h"
#include "framework/application/windows/window.h"

// Until it ends, points of the window count from the corner of its frame.
class FrameDrawing {
 public:
  explicit FrameDrawing(FWWindow& window) : window(window), before(window.frameDrawing) {
    window.frameDrawing = true;
  }
  ~FrameDrawing() { window.frameDrawing = before; }
  FrameDrawing(const FrameDrawing&) = delete;

 private:
  FWWindow& window;
  const bool before;
};

// ---- Parts of the title ----

void FWWindow::AddStandardParts() {
  const FWSharedImages& images = FWGetSharedImages();
  const bool isSmall = kind == kSmallTitle;
  AddPart(isSmall ? images.smallCloseBox : images.closeBox, kCloseBox, 0, false);
  AddPart(isSmall ? images.smallZoomBox : images.zoomBox, kZoomBox, 0, true);
  AddPart(isSmall ? images.smallThirdBox : images.thirdBox, kThirdBox, 3, false);
  SetPartEnabled(kCloseBox, hasCloseBox);
  SetPartEnabled(kZoomBox, hasZoomBox);
  SetPartEnabled(kThirdBox, partHandler.Get() != nullptr);
}

void FWWindow::AddPart(DiskImage* const images[2], int32_t code, int32_t spacing, bool isRight) {
  if (partCount == int32_t(parts.size())) return;
  parts[size_t(partCount++)] = {images[0], images[1], spacing, true, isRight, code};
}

FWWindow::TitlePart* FWWindow::FindPartByCode(int32_t code) {
  const auto end = parts.begin() + partCount;
  const auto part =
      std::find_if(parts.begin(), end, [code](const TitlePart& each) { return each.code == code; });
  return part == end ? nullptr : &*part;
}

bool FWWindow::HasPart(int32_t code) const { return const_cast<FWWindow*>(this)->FindPartByCode(code); }

void FWWindow::SetPartEnabled(int32_t code, bool flag) {
  if (TitlePart* const part = FindPartByCode(code)) part->isEnabled = flag;
}

// Parts that are disabled keep their place.
FWRect FWWindow::GetPartRect(int32_t index) const {
  constexpr int32_t kGap = 3, kTwiceTheMiddle = 27;
  int32_t left = 9, right = GetClientBounds().right - (kind == kSmallTitle ? 20 : 24);
  FWRect rect;
  for (int32_t i = 0; i <= index; ++i) {
    const TitlePart& part = parts[size_t(i)];
    rect = part.normal ? part.normal->GetBounds() : FWRect();
    const int32_t step = rect.Width() + part.spacing + kGap;
    rect.Offset(part.isRight ? right : left, (kTwiceTheMiddle - rect.Height()) / 2);
    if (part.isRight) {
      right -= step;
    } else {
      left += step;
    }
  }
  return rect;
}

void FWWindow::DrawParts(FWDrawContext& context) {
  for (int32_t i = 0; i < partCount; ++i) {
    const TitlePart& part = parts[size_t(i)];
    if (part.isEnabled && part.normal) context.DrawImageAt(part.normal, GetPartRect(i));
  }
}

int32_t FWWindow::FindPart(const FWPoint& point) const {
  int32_t h = 0, v = 0;
  GetPosition(&h, &v);
  for (int32_t i = 0; i < partCount; ++i) {
    const TitlePart& part = parts[size_t(i)];
    if (part.isEnabled && part.normal && GetPartRect(i).Contains(point.h - h, point.v - v)) return part.code;
  }
  return kNoPart;
}

bool FWWindow::TrackPart(int32_t code, const FWPoint& point) {
  const TitlePart* const part = FindPartByCode(code);
  if (!part || !part->normal) return false;
  FWPoint start = point;
  start.Offset(GetFrameOffsetH(), GetFrameOffsetV());

  const FrameDrawing drawing(*this);
  const FWRect rect = GetPartRect(int32_t(part - parts.data()));
  FWDrawContext context(this);
  const auto show = [&](bool isPressed) {
    context.DrawImageAt(isPressed ? part->pressed : part->normal, rect);
    context.Flush();
  };
  const auto contains = [&rect](const FWPoint& mouse) { return rect.Contains(mouse); };
  const bool isHit = FWTrackPress(this, start, contains, show);
  DrawFrame(context);  // with all that lies behind the soft edges of the part
  return isHit;
}

// ---- Drawing ----

FWRect FWWindow::GetTitleTextRect(int32_t* width) const {
  const FWRect bounds = GetClientBounds();
  FWRect rect(bounds.left + 3, bounds.top + 3, bounds.right - 3, bounds.top + 25);
  bool hasRightPart = false;
  for (int32_t i = 0; i < partCount; ++i) {
    const TitlePart& part = parts[size_t(i)];
    if (!part.isEnabled || !part.normal) continue;
    const FWRect place = GetPartRect(i);
    if (part.isRight) {
      rect.right = std::min(rect.right, place.left);
      hasRightPart = true;
    } else {
      rect.left = std::max(rect.left, place.right);
    }
  }
  rect.Set(rect.left + 6, rect.top + 4, rect.right - (hasRightPart ? 6 : 4), rect.bottom - 4);
  *width = rect.Width();
  return rect;
}

void FWWindow::DrawTitle(FWDrawContext& context, const FWRect& strip) {
  constexpr int32_t kLeastWidth = 30, kTwiceTheMiddle = 25;
  int32_t textWidth = titleFont.MeasureText(title), left = 0, width = 0, right = strip.right;
  if (kind == kModal) {
    constexpr int32_t kMargin = 6;
    textWidth += 2 * kMargin;
    width = strip.Width() - 15;
    left = strip.left + kMargin + (textWidth < width ? strip.Width() / 2 - textWidth / 2 : 0);
  } else {
    const FWRect rect = GetTitleTextRect(&width);
    left = kind == kSmallTitle ? rect.left + 2 : 46;
    right = rect.right;
  }
  if (title.GetLength() == 0 || (textWidth / 2 >= width && width < kLeastWidth)) return;
  width = std::min(width, right - left);
  if (width <= 0) return;

  const FWFontMetrics metrics = titleFont.GetFontMetrics();
  const int32_t baseline = (metrics.ascent - metrics.descent + kTwiceTheMiddle) / 2;
  context.SetFont(titleFont);
  if (active) {
    context.DrawShadowedText(left, baseline, title, kFWWhite, kFWBlack, width);
  } else {
    context.SetForeColor(titleTextColor);
    context.DrawTextToFitAt(left, baseline, title, width);
  }
}

bool FWWindow::Draw(FWDrawContext& context) {
  viewManager.Draw(context);
  return true;
}

void FWWindow::DrawFrame(FWDrawContext& context) {
  if (kind == kPopup || kind == kKind5) return;
  const FrameDrawing drawing(*this);
  const FWDrawingSaver saver(context);
  const FWClipSaver clip(context, nullptr);
  context.SetForeColor(FWGetInterfaceColor(kFWFace));
  context.ResetPenMode();

  FWRect border = GetClientBounds();
  context.DrawRaisedBevel(border);
  for (int32_t i = 0; i < 2; ++i) {
    border.Expand(-1);
    context.FrameRect(border);
  }

  FWRect strip(border.left + 1, border.top + 1, border.right - 1, border.top + 21);
  context.FrameRect(strip);
  for (int32_t v = strip.bottom; v <= strip.bottom + 1; ++v) {
    context.MoveTo(strip.left, v);
    context.LineTo(strip.right - 1, v);
  }
  const FWColor& color = active ? activeFrameColor : frameColor;
  FWRect inside = strip;
  inside.Expand(-3);
  context.FillRectWithColor(inside, color);

  if (kind != kModal) DrawParts(context);
  DrawTitle(context, strip);

  context.DrawSunkenBevel(strip);
  strip.Expand(-1);
  context.SetForeColor(kFWBlack);
  context.FrameRect(strip);
  strip.Expand(-1);
  context.DrawRaisedBevel(strip, &color);
}
