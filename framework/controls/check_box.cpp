#include "framework/controls/check_box.h"

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/press_tracker.h"
#include "framework/application/views/view_manager.h"
#include "framework/controls/control_access.h"

void CheckBox::Init(FWWindow* window, const FWPoint& corner, const char* newTitle) {
  SetWindow(window);
  title.SetText(newTitle);
  SetBounds(FWRect(corner.h, corner.v, 0, 0));
}

void CheckBox::SetBounds(const FWRect& rect) {
  constexpr int32_t kSide = 16;
  const int32_t width = kSide + GetWindowFont().MeasureText(title);
  FWView::SetBounds(FWRect(rect.left, rect.top, rect.left + width, rect.top + kSide));
}

void CheckBox::SetTitle(std::string_view text) {
  title = text;
  SetBounds(GetBounds());
}

void CheckBox::SetState(bool flag) {
  state = flag;
  for (const int32_t id : linkedViews) FWSetLinkDisabled(*this, id, state == invertsLinks);
}

FWView* CheckBox::Duplicate(const FWPoint& offset) {
  auto* const copy = new CheckBox;
  const FWRect place = GetMovedBounds(offset);
  copy->Init(GetWindow(), FWPoint{place.top, place.left}, title.GetText());
  return copy;
}

// ---- Drawing and clicks ----

static FWRect BoxOf(const FWRect& bounds) {
  return {bounds.left, bounds.top + 2, bounds.left + 12, bounds.top + 14};
}

void CheckBox::Draw(FWDrawContext& context) {
  const FWColorSaver colors(context);
  const int32_t titleLeft = GetBounds().left + 15, baseline = GetBounds().bottom - 4;
  if (hasWhiteTitle) {
    context.DrawShadowedText(titleLeft, baseline, title, kFWWhite, kFWBlack);
  } else {
    context.DrawLabelText(titleLeft, baseline, title, IsDisabled());
  }
  DrawBox(context);
}

void CheckBox::DrawBox(FWDrawContext& context) const {
  FWRect box = BoxOf(GetBounds());
  context.SetForeColor(kFWBlack);
  context.FrameRect(box);
  box.Expand(-1);
  context.DrawRaisedBevel(box);
  box.Expand(-1);
  const FWSharedImages& pictures = FWGetSharedImages();
  context.FillRectWithColor(box, FWGetInterfaceColor(kFWFace));
  if (IsDisabled()) {
    context.DrawImageAt(pictures.disabledBox, box);
  } else if (state) {
    context.DrawImageAt(pictures.checkMark, box);
  }
}

bool CheckBox::DoMouseDown(FWEvent& event) {
  const bool isHit = FWTrackPress(*this, event, [this](bool isPressed) {
    FWDrawContext context(this);
    context.SetForeColor(isPressed ? kFWYellow : kFWBlack);
    context.FrameRect(BoxOf(GetBounds()));
  });
  if (isHit) SetState(!state);
  FWRedraw(*this);
  if (isHit) NotifyControlHit(this);
  return true;
}

void CheckBox::GSetState(FWWindow* window, int32_t id, bool state, FWDrawContext* context) {
  auto* const box = FWFindControl<CheckBox>(window, id, "GSetState");
  if (!box) return;
  box->SetState(state);
  FWRedraw(*box, context);
}

bool CheckBox::GGetState(FWWindow* window, int32_t id, FWView* view) {
  const auto* const box = FWFindControl<CheckBox>(window, id, "GGetState", view);
  return box && box->state;
}

// ---- Window layouts ----

void CheckBox::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  stream.ReadCString(title);
  for (int32_t& id : linkedViews) id = stream.ReadLong();
  invertsLinks = stream.ReadByte() != 0;
  state = stream.ReadByte() != 0;
  hasWhiteTitle = stream.ReadByte() != 0;
}

void CheckBox::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  stream.WriteString(title);
  for (const int32_t id : linkedViews) stream.WriteLong(id);
  stream.WriteByte(invertsLinks);
  stream.WriteByte(state);
  stream.WriteByte(hasWhiteTitle);
}
