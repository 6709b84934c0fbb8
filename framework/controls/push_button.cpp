#include "framework/controls/push_button.h"

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/input.h"
#include "framework/application/events/press_tracker.h"
#include "framework/controls/control_access.h"
#include "framework/controls/pen.h"

// ---- Settings ----

void PushButton::Init(FWWindow* window, const FWRect& rect, const char* newTitle, int32_t newImageID) {
  SetWindow(window);
  title.SetText(newTitle);
  SetImageID(newImageID);
  SetBounds(rect);
}

void PushButton::SetBounds(const FWRect& rect) {
  FWView::SetBounds(FWWithUsualSize(rect, 7, 20, 20));
  CalcLayout();
}

void PushButton::SetImageID(int32_t id) {
  imageID = id;
  if (id > 0) {
    picture.Load(id);
  } else {
    picture.Release();
  }
}

void PushButton::SetTitle(std::string_view text) {
  title = text;
  CalcLayout();
}

void PushButton::SetImageAlignment(int32_t newAlignment) {
  alignment = newAlignment;
  CalcLayout();
}

void PushButton::SetTextPlacement(int32_t placement) {
  titlePlacement = placement;
  CalcLayout();
}

FWView* PushButton::Duplicate(const FWPoint& offset) {
  auto* const copy = new PushButton;
  copy->frameStyle = frameStyle;
  copy->kind = kind;
  copy->alignment = alignment;
  copy->titlePlacement = titlePlacement;
  copy->isBold = isBold;
  copy->Init(GetWindow(), GetMovedBounds(offset), title.GetText(), imageID);
  return copy;
}

// ---- Layout ----

FWTextStyle PushButton::GetTitleStyle() const {
  FWTextStyle style = GetWindowFont();
  if (isBold) style.style |= FWTextStyle::kBold;
  return style;
}

// Puts the title beside the picture, and the smaller of the two in the middle of the other one's side.
static void PlaceTitle(int32_t placement, FWRect& text, FWRect& picture) {
  constexpr int32_t kGap = 4;
  const bool isBeside = placement == PushButton::kTitleRight || placement == PushButton::kTitleLeft;
  const bool isTextFirst = placement == PushButton::kTitleLeft || placement == PushButton::kTitleAbove;
  FWRect& second = isTextFirst ? picture : text;
  const FWRect& first = isTextFirst ? text : picture;
  if (isBeside) {
    second.Offset(first.right + kGap, 0);
    FWRect& lower = text.Height() < picture.Height() ? text : picture;
    const FWRect& higher = &lower == &text ? picture : text;
    lower.Offset(0, higher.Height() / 2 - lower.Height() / 2);
  } else {
    second.Offset(0, first.bottom + kGap);
    FWRect& narrower = text.Width() < picture.Width() ? text : picture;
    const FWRect& wider = &narrower == &text ? picture : text;
    narrower.Offset(wider.Width() / 2 - narrower.Width() / 2, 0);
  }
}

static void Align(int32_t alignment, const FWRect& bounds, FWRect& group) {
  constexpr int32_t kMargin = 4;
  const int32_t toMiddleH = (bounds.left + bounds.right) / 2 - (group.left + group.right) / 2;
  const int32_t toMiddleV = (bounds.top + bounds.bottom) / 2 - (group.top + group.bottom) / 2;
  switch (alignment) {
    case PushButton::kAtLeft:
      return group.Offset(bounds.left + kMargin - group.left, toMiddleV);
    case PushButton::kAtRight:
      return group.Offset(bounds.right - kMargin - group.right, toMiddleV);
    case PushButton::kAtTop:
      return group.Offset(toMiddleH, bounds.top + kMargin - group.top);
    case PushButton::kAtBottom:
      return group.Offset(toMiddleH, bounds.bottom - kMargin - group.bottom);
    default:
      group.CenterIn(bounds);
  }
}

void PushButton::CalcLayout() {
  const bool hasTitle = title.GetLength() > 0;
  if (!hasTitle && !picture.Get()) return;
  const FWTextStyle style = GetTitleStyle();
  const FWFontMetrics metrics = style.GetFontMetrics();

  FWRect text(0, 0, style.MeasureText(title), metrics.ascent + metrics.descent);
  pictureRect = picture.GetBounds();
  PlaceTitle(titlePlacement, text, pictureRect);
  FWRect group(0, 0, std::max(text.right, pictureRect.right), std::max(text.bottom, pictureRect.bottom));
  Align(alignment, GetBounds(), group);
  text.Offset(group.left, group.top);
  pictureRect.Offset(group.left, group.top);

  if (hasTitle) {
    const FWRect& bounds = GetBounds();
    titleLocation.Set(std::max<int32_t>(text.left, bounds.left + 4),
                      text.bottom - 4 + (bounds.Height() < 16 ? 2 : 1));
    titleRight = std::min<int32_t>(text.right, bounds.right - 4);
  }
  Invalidate();
}

// ---- Drawing ----

void PushButton::DrawDefaultRing(FWDrawContext& context) const {
  FWRect ring = GetBounds();
  ring.Expand(-1);
  context.FillRectWithColor(ring, FWGetInterfaceColor(5));
  const int32_t left = GetBounds().left, top = GetBounds().top;
  const int32_t right = GetBounds().right - 1, bottom = GetBounds().bottom - 1;
  FWPen pen(context);
  pen.Color(kFWLight).Line(left, bottom - 3, left, top + 3).To(left + 3, top).To(right - 3, top);
  pen.Color(kFWDark).Line(right, top + 3, right, bottom - 3).To(right - 3, bottom).To(left + 3, bottom);
}

void PushButton::DrawSquareFrame(FWDrawContext& context, FWRect rect) const {
  FWRect face = rect;
  face.Expand(-1);
  context.FillRectWithColor(face, FWGetInterfaceColor(kFWFace));
  if (state) {
    context.DrawSunkenBevel(face);
  } else {
    context.DrawRaisedBevel(face);
  }
  const int32_t left = rect.left, top = rect.top, right = rect.right - 1, bottom = rect.bottom - 1;
  FWPen(context)
      .Color(IsDisabled() ? 10 : 12)
      .Line(left + 1, top, right - 1, top)
      .Line(right, top + 1, right, bottom - 1)
      .Line(right - 1, bottom, left + 1, bottom)
      .Line(left, bottom - 1, left, top + 1);
}

void PushButton::DrawRoundedFrame(FWDrawContext& context, FWRect rect) const {
  FWRect face = rect;
  face.Expand(-2);
  context.FillRectWithColor(face, FWGetInterfaceColor(state ? 5 : 0));
  const int32_t l = rect.left, t = rect.top, r = rect.right - 1, b = rect.bottom - 1;
  const auto shade = [this](int32_t pressed, int32_t normal) { return state ? pressed : normal; };
  FWPen pen(context);

  pen.Color(IsDisabled() ? 10 : 12);
  pen.Line(l + 2, t, r - 2, t).Line(l + 2, b, r - 2, b).Line(l, t + 2, l, b - 2).Line(r, t + 2, r, b - 2);
  pen.Dot(l + 1, t + 1).Dot(r - 1, t + 1).Dot(l + 1, b - 1).Dot(r - 1, b - 1);

  pen.Color(shade(2, 1)).Line(l + 2, t + 1, r - 3, t + 1).Line(l + 1, t + 2, r - 4, t + 2);
  pen.Line(l + 1, t + 3, l + 1, b - 3).Line(l + 2, t + 3, l + 2, b - 4);
  pen.Color(shade(0, 2)).Line(l + 4, b - 2, r - 1, b - 2).Line(l + 3, b - 1, r - 2, b - 1);
  pen.Line(r - 2, b - 3, r - 2, t + 4).Line(r - 1, b - 3, r - 1, t + 3);

  pen.Color(shade(1, 3)).Dot(r - 1, t + 2).Dot(r - 2, t + 3).Dot(l + 2, b - 1).Dot(l + 3, b - 2);
  pen.Color(shade(8, 4)).Dot(r - 3, b - 3);
  pen.Color(shade(8, 5)).Dot(r - 2, t + 2).Dot(l + 2, b - 2);
  pen.Color(shade(7, 6)).Dot(r - 3, t + 3).Dot(l + 3, b - 3);
  pen.Color(shade(6, 7)).Dot(r - 2, t + 1).Dot(r - 3, t + 2).Dot(l + 1, b - 2).Dot(l + 2, b - 3);
  pen.Color(shade(6, 8)).Dot(l + 3, t + 3);
  if (!IsDefaultButton()) return;

  // The ring below and to the right catches light. Around others lies what is not theirs.
  pen.Color(kFWFace).Line(l + 3, b + 1, r - 2, b + 1).Line(r + 1, b - 2, r + 1, t + 3);
  pen.Dot(r - 1, b).Dot(r, b - 1);
}

FWPoint PushButton::GetTitleLocation() const {
  const int32_t shift = state ? 1 : 0;
  return {int16_t(titleLocation.v + shift), int16_t(titleLocation.h + shift)};
}

void PushButton::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  FWRect frame = GetBounds();
  if (IsDefaultButton()) {
    DrawDefaultRing(context);
    frame.Expand(-3);
  }
  if (frameStyle == kSquare) DrawSquareFrame(context, frame);
  if (frameStyle == kRounded) DrawRoundedFrame(context, frame);

  if (picture.Get()) {
    FWRect rect = pictureRect;
    if (state) rect.Offset(1, 1);
    context.DrawImageAt(picture.Get(), rect);
    if (IsDisabled()) context.BlendRect(rect, 0.6, FWGetInterfaceColor(kFWFace));
  }
  if (title.GetLength() > 0) {
    const FWTextStyleSaver font(context);
    context.SetTextBold(isBold);
    const FWPoint place = GetTitleLocation();
    context.DrawLabelText(place.h, place.v, title, IsDisabled(), GetTitleRoom());
  }
}

// ---- Clicks ----

bool PushButton::DoMouseDown(FWEvent& event) {
  const bool before = state;
  const bool isHit = FWTrackPress(*this, event, [&](bool isPressed) {
    state = isPressed != before;
    FWRedraw(*this);
  });
  if (!isHit) return true;
  if (kind == kSpringsBack) {
    state = false;
    FWRedraw(*this);
  }
  NotifyControlHit(this);
  return true;
}

void PushButton::Flash() {
  state = true;
  FWRedraw(*this);
  FWDelay(6);
  state = false;
  FWRedraw(*this);
}

void PushButton::GSetState(FWWindow* window, int32_t id, bool state, FWDrawContext* context) {
  auto* const button = FWFindControl<PushButton>(window, id, "GSetState");
  if (!button || button->state == state) return;
  button->state = state;
  FWRedraw(*button, context);
}

bool PushButton::GGetState(FWWindow* window, int32_t id, FWView* view) {
  const auto* const button = FWFindControl<PushButton>(window, id, "GGetState", view);
  return button && button->state;
}

// ---- Window layouts ----

void PushButton::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  frameStyle = int8_t(stream.ReadByte());
  kind = int8_t(stream.ReadByte());
  titlePlacement = int8_t(stream.ReadByte());
  alignment = int8_t(stream.ReadByte());
  const int32_t id = stream.ReadLong();
  stream.Skip(sizeof(FWRect));  // this place and those below follow from the rest
  state = stream.ReadByte() != 0;
  stream.ReadCString(title);
  isBold = stream.ReadByte() != 0;
  stream.Skip(sizeof(FWPoint) + sizeof(int32_t));
  SetImageID(id);
  SetBounds(GetBounds());
}

void PushButton::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  stream.WriteByte(frameStyle);
  stream.WriteByte(kind);
  stream.WriteByte(titlePlacement);
  stream.WriteByte(alignment);
  stream.WriteLong(imageID);
  stream.WriteFormat(&pictureRect, "ssss");
  stream.WriteByte(state);
  stream.WriteString(title);
  stream.WriteByte(isBold);
  stream.WriteFormat(&titleLocation, "ss");
  stream.WriteLong(titleRight);
}

// ---- The buttons of dialogs ----

static void InitDialogButton(PushButton& button, FWWindow* window, const FWRect& rect, const char* title,
                             int32_t imageID, int32_t usualWidth, int32_t usualHeight) {
  button.SetBoldTitle(true);
  button.Init(window, rect, title, imageID);
  button.SetBounds(FWWithUsualSize(button.GetBounds(), 10, usualWidth, usualHeight));
}

void OKButton::Init(FWWindow* window, const FWRect& rect, const char* newTitle) {
  InitDialogButton(*this, window, rect, newTitle ? newTitle : "OK", 131, 74, 29);
}

void CancelButton::Init(FWWindow* window, const FWRect& rect, const char* newTitle) {
  InitDialogButton(*this, window, rect, newTitle ? newTitle : "Cancel", 130, 66, 24);
}
