#include "pellix/statistics_view.h"

#include <algorithm>
#include <string>
#include <utility>

#include "common/saturated.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/pictures/image_pixels.h"
#include "pellix/file_menu.h"
#include "pellix/render_record.h"

static constexpr FWColor kBackground = Pel_InterfaceRecView::kBackground;
static constexpr FWColor kLabelColor(255, 198, 218, 238), kValueColor = kFWWhite;
static constexpr uint32_t kAllChanges = ~0u;

Pel_InterfaceRecView::Pel_InterfaceRecView(FWWindow* window)
    : record(*GetInterfaceRec()), preview(FWRect(0, 0, layout.preview.Width(), layout.preview.Height())) {
  constexpr int32_t kRunningPicture = 128, kPausedPicture = 129;
  preview.Fill(kFWBlack);
  record.previewBounds = record.previewChanged = {0, 0, preview.GetWidth(), preview.GetHeight()};
  record.previewPixels = preview.GetBaseAddress();
  record.previewRowBytes = preview.GetRowBytes();

  SetWindow(window);
  SetBounds(window->GetContentRect());
  window->ViewMngr().GetViewTree()->AddLastChild(this);
  runningPicture.Load(kRunningPicture, FourCC("PICT"));
  pausedPicture.Load(kPausedPicture, FourCC("PICT"));
}

Pel_InterfaceRecView::~Pel_InterfaceRecView() { record.previewPixels = nullptr; }

// ---- Texts ----

// One that is too long begins at the left of its place, and ends with it.
static void DrawText(FWDrawContext& context, const TextPlace& place, std::string_view text,
                     const FWColor& color = kValueColor) {
  constexpr int32_t kBaseline = 9;
  const FWDrawingSaver saver(context);
  FWRect shown;
  place.rect.Intersect(context.GetWindow()->GetContentRect(), &shown);  // the last column reaches beyond it
  const FWClipSaver clip(context, &shown);
  const FWTextStyle style =
      place.isInternational ? FWTextStyle{.font = -1, .size = 10} : FWTextStyle{.size = 8};
  const int32_t room = std::max(place.rect.Width() - style.MeasureText(text), 0);
  const int32_t indent = place.justification == TextPlace::kRight     ? room
                         : place.justification == TextPlace::kCentred ? room / 2
                                                                      : 0;
  context.FillRectWithColor(place.rect, kBackground);
  context.SetFont(style);
  context.SetForeColor(color);
  context.MoveTo(place.rect.left + indent, place.rect.top + kBaseline);
  context.DrawString(text);
}

static std::string NumberText(int32_t number) {
  return number == InterfaceRec::kLastFrameUnknown ? "" : std::to_string(number);
}

// ---- Pictures ----

void Pel_InterfaceRecView::DrawPicture(FWDrawContext& context) const {
  const FWSharedPicture& picture = IsPaused() ? pausedPicture : runningPicture;
  FWRect rect = picture.GetBounds();
  rect.MoveToOrigin();
  rect.Offset(layout.picture.h, layout.picture.v);
  context.DrawImageAt(picture.Get(), rect);
}

void Pel_InterfaceRecView::DrawPreview(FWDrawContext& context, const InterfaceRect& part) {
  const FWRect from(part.left, part.top, part.right, part.bottom);
  if (from.IsEmpty()) return;
  SetImageAlphaInRect(preview, from, 255);  // the engine's pixels tell how much of them is covered
  FWRect to = from;
  to.Offset(layout.preview.left, layout.preview.top);
  context.DrawImage(&preview, from, to);
}

// ---- Progress ----

static FWRect Inside(FWRect box) {
  box.Expand(-1);
  return box;
}

static void Fill(FWDrawContext& context, const FWRect& rect, const InterfaceColor& color) {
  if (rect.IsEmpty()) return;
  context.FillRectWithColor(
      rect, FWColor(255, uint8_t(color.red >> 8), uint8_t(color.green >> 8), uint8_t(color.blue >> 8)));
}

// From the top: what is finished, the band at work with its finished part at the top left, and what is to
// come.
static void DrawBands(FWDrawContext& context, const FWRect& box, const InterfaceRec& record) {
  const auto share = [&](int32_t bar, int32_t whole) {
    return std::clamp(Saturated<int32_t>(record.barFraction[bar] * float(whole)), 0, whole);
  };
  const int32_t bandTop = box.top + share(0, box.Height()), bandBottom = box.top + share(1, box.Height());
  const int32_t partRight = box.left + share(2, box.Width());
  const int32_t partBottom = std::min(box.top + share(3, box.Height()), bandBottom);
  Fill(context, {box.left, box.top, box.right, bandTop}, record.barColor[2]);
  Fill(context, {box.left, bandTop, box.right, bandBottom}, record.barColor[1]);
  Fill(context, {box.left, bandTop, partRight, partBottom}, record.barColor[0]);
  Fill(context, {box.left, bandBottom, box.right, box.bottom}, record.barColor[3]);
}

static std::string ProgressText(const InterfaceRec& record, uint32_t change) {
  switch (change) {
    case InterfaceRec::kTitleChanged:
      return std::string(record.progressTitle.View());
    case InterfaceRec::kItemChanged:
      return std::string(record.progressItem.View());
    case InterfaceRec::kNumber1Changed:
      return NumberText(record.progressNumber[0]);
    case InterfaceRec::kNumber2Changed:
      return NumberText(record.progressNumber[1]);
    default:
      return NumberText(record.progressNumber[2]);
  }
}

void Pel_InterfaceRecView::DrawProgress(FWDrawContext& context, uint32_t changes) const {
  for (const auto& [change, place] : layout.progressItems) {
    if (changes & change) DrawText(context, place, ProgressText(record, change));
  }
  if (changes & InterfaceRec::kBarsChanged) DrawBands(context, Inside(layout.progressBox), record);
}

// ---- Frames ----

// Empty for a single frame, and while the last one is unknown.
static void DrawFrameBar(FWDrawContext& context, const FWRect& box, const InterfaceRec& record) {
  const int64_t whole = int64_t{record.lastFrame} - record.firstFrame;
  const int64_t done = int64_t{record.currentFrame} - record.firstFrame;
  const int64_t width = whole > 0 ? box.Width() * std::clamp<int64_t>(done, 0, whole) / whole : 0;
  context.FillRectWithColor(box, kBackground);
  context.FillRectWithColor({box.left, box.top, box.left + int32_t(width), box.bottom}, kValueColor);
}

static int32_t FrameNumber(const InterfaceRec& record, uint32_t change) {
  if (change == InterfaceRec::kCurrentFrameChanged) return record.currentFrame;
  return change == InterfaceRec::kFirstFrameChanged ? record.firstFrame : record.lastFrame;
}

void Pel_InterfaceRecView::DrawFrames(FWDrawContext& context, uint32_t changes) const {
  for (const auto& [change, place] : layout.frameItems) {
    if (changes & change) DrawText(context, place, NumberText(FrameNumber(record, change)));
  }
  if (changes != 0) DrawFrameBar(context, Inside(layout.frameBox), record);
}

// ---- The whole ----

void Pel_InterfaceRecView::Draw(FWDrawContext& context) {
  DrawPicture(context);
  for (const auto& [text, place] : layout.labels) DrawText(context, place, text, kLabelColor);
  for (const auto& [slot, place] : layout.infoItems)
    DrawText(context, place, record.infoText[slot - 1].View());
  DrawPreview(context, record.previewBounds);
  DrawProgress(context, kAllChanges);
  DrawFrames(context, kAllChanges);

  const FWForeColorSaver saver(context);
  context.SetForeColor(kLabelColor);
  context.FrameRect(layout.progressBox);
  context.FrameRect(layout.frameBox);
}

void Pel_InterfaceRecView::UpdateFromInterfaceRec() {
  FWDrawContext context(this);
  DrawPicture(context);
  DrawPreview(context, record.previewChanged);
  for (const auto& [slot, place] : layout.infoItems) {
    if (std::exchange(record.infoChanged[slot], 0))
      DrawText(context, place, record.infoText[slot - 1].View());
  }
  DrawProgress(context, std::exchange(record.progressChanges, 0));
  DrawFrames(context, std::exchange(record.frameChanges, 0));
}
