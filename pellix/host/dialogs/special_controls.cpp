#include <algorithm>

#include "colorpicker/color_button.h"
#include "framework/application/views/container_views.h"
#include "framework/controls/user_control.h"
#include "pellix/host/dialogs/control_calls.h"
#include "pellix/host/dialogs/modal_dialog.h"

// ---- Colour buttons ----

void Zq_GetColorButtonColor(ZqControl* button, int32_t* red, int32_t* green, int32_t* blue, int32_t* alpha) {
  const FWColor color =
      WithControl<ColorButton>(button, FWColor(), [](const ColorButton& each) { return each.GetColor(); });
  SetOut<int32_t>(red, color.red);
  SetOut<int32_t>(green, color.green);
  SetOut<int32_t>(blue, color.blue);
  SetOut<int32_t>(alpha, color.alpha);
}

void Zq_SetColorButtonColor(ZqControl* button, int32_t red, int32_t green, int32_t blue, int32_t alpha) {
  WithControl<ColorButton>(button, [=](ColorButton& colorButton) {
    const auto choose = [](int32_t wanted, uint8_t present) {
      return wanted < 0 ? present : uint8_t(std::min(wanted, 255));
    };
    const FWColor old = colorButton.GetColor();
    colorButton.SetColor(FWColor(choose(alpha, old.alpha), choose(red, old.red), choose(green, old.green),
                                 choose(blue, old.blue)));
    RedrawControl(colorButton);
  });
}

// ---- Pages ----

int32_t Zq_GetNumTabPanels(ZqControl* tabs) {
  return WithControl<FWBranchingControl>(tabs, 0, [](const auto& pages) { return pages.GetBranchCount(); });
}

int32_t Zq_GetCurrentTabPanel(ZqControl* tabs) {
  return WithControl<FWBranchingControl>(tabs, 0, [](const auto& pages) { return pages.GetCurrentIndex(); });
}

void Zq_SetCurrentTabPanel(ZqControl* tabs, int32_t index) {
  WithControl<FWBranchingControl>(tabs, [index](FWBranchingControl& pages) {
    if (index < 0 || index >= pages.GetBranchCount() || index == pages.GetCurrentIndex()) return;
    pages.SetCurrentBranch(index);
    RedrawControl(pages);
  });
}

// ---- Controls that the plug-in draws ----

// The framework's function for one of the plug-in, or none.
template <class Wrapped, class Function>
static Wrapped Wrap(Function function) {
  if (!function) return {};
  return [function](FWUserControl* control, FWDrawContext* context, auto... where) {
    const Zq_ModalDialog::Use use(Zq_ModalDialog::Of(*control));
    return function(HandleOf<ZqControl>(control), HandleOf<ZqContext>(context), where...);
  };
}

void Zq_SetUserControlDraw(ZqControl* control, ZqControlFunction function) {
  WithControl<FWUserControl>(control, [function](FWUserControl& userControl) {
    userControl.SetDrawFunction(Wrap<FWUserControl::DrawFunction>(function));
    RedrawControl(userControl);
  });
}

void Zq_SetUserControlClick(ZqControl* control, ZqClickFunction function) {
  WithControl<FWUserControl>(control, [function](FWUserControl& userControl) {
    userControl.SetClickFunction(Wrap<FWUserControl::ClickFunction>(function));
  });
}

void Zq_SetUserControlMouseMoved(ZqControl* control, ZqMouseMovedFunction function) {
  WithControl<FWUserControl>(control, [function](FWUserControl& userControl) {
    userControl.SetMouseMovedFunction(Wrap<FWUserControl::MouseMovedFunction>(function));
  });
}
