#include "framework/application/drawing/draw_context.h"

#include <utility>

#include "common/saturated.h"
#include "framework/application/drawing/draw_target.h"
#include "framework/application/views/view.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/exceptions.h"

static const FWRect kAll(-30000, -30000, 30000, 30000);

// ---- Targets ----

FWDrawContext::FWDrawContext() : holder(std::make_unique<CWin32DCStuff>()) { SetDefaults(); }

FWDrawContext::FWDrawContext(FWWindow* window) : FWDrawContext() {
  if (!window) {
    FWReportAssertion("", "FWDrawContext", 146);
    return;
  }
  this->window = window;
  holder = std::make_unique<CWin32DCStuff>(window);
  SetDefaults();
  SetFont(window->GetFont());
}

FWDrawContext::FWDrawContext(FWView* view) : FWDrawContext(view->GetWindow()) {
  SetOrigin(view->GetParentOffset());
}

FWDrawContext::FWDrawContext(ImageBuffer* image) : FWDrawContext() {
  if (!image) {
    FWReportAssertion("", "FWDrawContext", 165);
    return;
  }
  BindToImage(*image);
  SetDefaults();
}

void FWDrawContext::BindToImage(ImageBuffer& newImage) {
  window = nullptr;
  image = &newImage;
  holder = std::make_unique<CWin32DCStuff>(image);
}

void FWDrawContext::AttachPlatformDC(std::unique_ptr<CWin32DCStuff> newHolder) {
  if (holder->HasTarget()) FWReportAssertion("", "FWDrawContext", 555);
  holder = std::move(newHolder);
}

void FWDrawContext::ReleasePlatformDC() { holder = std::make_unique<CWin32DCStuff>(); }

// ---- Updates ----

std::unique_ptr<FWDrawContext> FWDrawContext::BeginUpdate(FWWindow* window) {
  auto context = std::make_unique<FWDrawContext>(window);
  desktop::WindowTree& windows = desktop::Get().windows;
  const desktop::WindowID id = context->holder->window;
  context->holder->updated = id == desktop::kFrame ? desktop::Rect() : windows.TakeInvalid(id);
  context->EraseUpdated();
  window->DrawFrame(*context);
  return context;
}

std::unique_ptr<FWDrawContext> FWDrawContext::BeginRedraw(FWWindow* window, const FWRect& area) {
  auto context = std::make_unique<FWDrawContext>(window);
  context->isRedraw = true;
  context->holder->updated = DrawTarget(*context).Pixels(area);
  context->EraseUpdated();
  return context;
}

void FWDrawContext::EraseUpdated() {
  const DrawTarget target(*this);
  FillRect(target.canvas, target.canvas.clip, desktop::Get().windows.Background(holder->window));
  target.Changed(target.canvas.clip);
}

bool FWDrawContext::NeedsDrawing(const FWRect& rect) const {
  return !isRedraw || !DrawTarget(*this).Pixels(rect).CutTo(holder->updated).IsEmpty();
}

void FWDrawContext::EndUpdate(FWWindow* /*window*/, std::unique_ptr<FWDrawContext> /*context*/) {}

void FWDrawContext::Flush() { desktop::Get().messages.Show(true); }

// ---- Settings ----

void FWDrawContext::SetDefaults() {
  SetClip(nullptr);
  ResetPenMode();
  SetForeColor(kFWBlack);
  SetBackColor(FWGetInterfaceColor(kFWFace));
  MoveTo(0, 0);
  SetFont(FWTextStyle());
}

FWPoint FWDrawContext::SetOrigin(const FWPoint& point) { return std::exchange(origin, point); }

FWRect FWDrawContext::GetClip() const { return holder->hasClip ? holder->clip : kAll; }

FWRect FWDrawContext::SetClip(const FWRect* clip) {
  const FWRect before = GetClip();
  holder->clip = clip ? *clip : kAll;
  holder->hasClip = true;
  holder->clipPixels = DrawTarget(*this).Pixels(holder->clip);
  return before;
}

void FWDrawContext::SetPenMode(int32_t mode) {
  if (mode == kCopy || mode == kInvert) holder->inverts = mode == kInvert;
}

int32_t FWDrawContext::GetPenMode() const { return holder->inverts ? kInvert : kCopy; }

static FWColor WithoutAlpha(const FWColor& color) { return FWColor(0, color.red, color.green, color.blue); }

FWColor FWDrawContext::SetForeColor(const FWColor& color) {
  return std::exchange(holder->foreColor, WithoutAlpha(color));
}

FWColor FWDrawContext::SetBackColor(const FWColor& color) {
  return std::exchange(holder->backColor, WithoutAlpha(color));
}

FWColor FWDrawContext::GetForeColor() const { return WithoutAlpha(holder->foreColor); }
FWColor FWDrawContext::GetBackColor() const { return WithoutAlpha(holder->backColor); }

FWTextStyle FWDrawContext::GetFont() const { return holder->font; }
void FWDrawContext::SetFont(const FWTextStyle& style) { holder->font = style; }
void FWDrawContext::SetTextSize(int16_t size) { holder->font.size = size; }

void FWDrawContext::SetTextBold(bool isBold) {
  uint8_t& style = holder->font.style;
  style = uint8_t(isBold ? style | FWTextStyle::kBold : style & ~FWTextStyle::kBold);
}

// ---- Pen ----

void FWDrawContext::MoveTo(int32_t h, int32_t v) {
  const desktop::Point offset = DrawTarget(*this).offset;
  holder->penLocation.h = Saturated<int16_t>(int64_t(h) + offset.x);
  holder->penLocation.v = Saturated<int16_t>(int64_t(v) + offset.y);
}

FWPoint FWDrawContext::GetPenLocation() const {
  const desktop::Point offset = DrawTarget(*this).offset;
  FWPoint location = holder->penLocation;
  location.Offset(-offset.x, -offset.y);
  return location;
}

void FWDrawContext::GetPortRect(FWRect* out) const {
  if (window) *out = window->GetClientBounds();
  if (image) *out = image->GetBounds();
}
