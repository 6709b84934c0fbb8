#include "tests/sample_application/control_gallery.h"

#include "colorpicker/color_button.h"
#include "colorpicker/color_slider.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/check_box.h"
#include "framework/controls/command_view.h"
#include "framework/controls/control_access.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/outline/list_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/radio_button_set.h"
#include "framework/controls/scroller.h"
#include "framework/controls/static_text.h"
#include "framework/controls/tab_control.h"
#include "framework/controls/user_control.h"
#include "tests/sample_application/sample_application.h"

namespace sample {

// As the layout numbers them.
enum ControlID : int32_t {
  kOKButton = 1,
  kCancelButton,
  kOptions = 10,
  kQualities = 12,
  kSizes,
  kScroller,
  kTabs,
  kName,
  kGreet,
  kDrawing = 19,
  kList,
  kOutline,
  kColor,
  kRed,
  kState = 26,
  kTranscript,
};

// ---- A drawing that follows the mouse ----

static struct { FWPoint mouse{-1, -1}; } drawing;

static void DrawRays(FWUserControl* control, FWDrawContext* context) {
  const FWForeColorSaver color(*context);
  const FWRect area = control->GetBounds();
  context->FillRectWithColor(area, kFWWhite);
  context->SetForeColor(kFWBlack);
  if (!area.Contains(drawing.mouse)) return;
  for (int32_t h = area.left; h < area.right; h += 20) {
    context->MoveTo(h, area.top);
    context->LineTo(drawing.mouse.h, drawing.mouse.v);
  }
}

static void FollowMouse(FWUserControl* control, FWDrawContext* /*context*/, int32_t /*keys*/, int32_t h,
                        int32_t v, int32_t phase) {
  drawing.mouse = phase == FWUserControl::kLeft ? FWPoint{-1, -1} : FWPoint{int16_t(v), int16_t(h)};
  FWRedraw(*control);
}

// ---- The window ----

ControlGallery::ControlGallery() : FWWindow(kOrdinary) {
  SetTitle("Controls");
  Create(nullptr, 2000);
  auto& rays = Get<FWUserControl>(kDrawing);
  rays.SetDrawFunction(DrawRays);
  rays.SetMouseMovedFunction(FollowMouse);
  auto& list = Get<ListBox>(kList);
  list.AddScroller();
  for (const char* each : {"Sun", "Sky", "Lamp", "Candle", "Moon", "Firefly", "Torch"}) list.AddLast(each);
  auto& outline = Get<FWOutlineView>(kOutline);
  outline.AddScroller();
  outline.AddHScroller();
  outline.SetFirstRoot(ViewMngr().GetViewTree());
  ColorSlider::GSetValue(this, kRed, float(ColorButton::GGetColor(this, kColor).red) / 255 * 100);
}

void ControlGallery::ShowState(const std::string& text) {
  StaticText::GSetString(this, kState, text);
  Get<FWCmdView>(kTranscript).AddEntry(0, text.c_str());
  Note(text);
}

bool ControlGallery::ControlHit(FWView* view) {
  const int32_t id = view->GetID();
  switch (id) {
    case kOptions:
      ShowState(CheckBox::GGetState(this, id) ? "options on" : "options off");
      break;
    case kQualities:
      ShowState("quality " + std::to_string(RadioButtonSet::GGetButton(this, id)));
      break;
    case kSizes:
      ShowState("size " + std::to_string(Popup::GItemSelected(this, id)));
      break;
    case kTabs:
      ShowState("page " + std::to_string(TabControl::GGetActiveTab(this, id)));
      break;
    case kGreet: {
      FWStr<63> name;
      EditText::GGetString(this, kName, &name);
      ShowState("hello " + std::string(name.View()));
      break;
    }
    case kDrawing:
      ShowState("clicked the drawing");
      break;
    case kOKButton:
    case kCancelButton:
      Hide();
      break;
    default:
      return false;
  }
  return true;
}

// While they are dragged.
bool ControlGallery::ControlChanged(FWView* view, int32_t /*phase*/) {
  if (view->GetID() == kScroller)
    ShowState("scrolled to " + std::to_string(Get<Scroller>(kScroller).GetValue()));
  if (view->GetID() == kRed) {
    FWColor color = ColorButton::GGetColor(this, kColor);
    color.red = uint8_t(ColorSlider::GGetValue(this, kRed) / 100 * 255);
    ColorButton::GSetColor(this, kColor, color);
    ViewMngr().FindViewByID(kColor)->Invalidate();
  }
  return true;
}

bool ControlGallery::CanClose() {
  Hide();
  return false;
}

}  // namespace sample
