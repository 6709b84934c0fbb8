#include "plugins/sdk/dialogs/control_access.h"

#include "plugins/sdk/dialogs/drawing_context.h"
#include "plugins/sdk/dialogs/items.h"

namespace plugins {

namespace {

// Has a control drawn at once while it changes.
class DrawnAtOnce {
 public:
  explicit DrawnAtOnce(ZqControl* control)
      : control(control), wasImmediate(Zq_GetControlDrawImmediate(control)) {
    if (!wasImmediate) Zq_SetControlDrawImmediate(control, 1);
  }
  ~DrawnAtOnce() {
    if (!wasImmediate) Zq_SetControlDrawImmediate(control, 0);
  }

 private:
  ZqControl* control;
  bool wasImmediate;
};

}  // namespace

bool IsUserControl(ZqControl* control) {
  const int32_t type = Zq_GetControlType(control);
  return type == kZqOtherControl || type == kZqUserView;
}

static int32_t FirstValue(ZqControl* control) { return Zq_GetControlType(control) == kZqPopup ? 1 : 0; }

int32_t PluginGetControlValue(ZqControl* control) {
  if (!control) return 0;
  if (IsUserControl(control)) {
    const CZqU_Item1* const item = CZqU_Item1::Of(control);
    return item ? item->GetValue() : 0;
  }
  if (Zq_GetControlType(control) == kZqTabs) return Zq_GetCurrentTabPanel(control);
  return Zq_GetControlValue(control) + FirstValue(control);
}

void PluginSetControlValue(ZqControl* control, int32_t value) {
  if (!control) return;
  const DrawnAtOnce drawn(control);
  if (IsUserControl(control)) {
    if (CZqU_Item1* const item = CZqU_Item1::Of(control)) item->SetValue(int16_t(value));
    Zq_InvalControl(control);
  } else if (Zq_GetControlType(control) == kZqTabs) {
    Zq_SetCurrentTabPanel(control, value);
  } else {
    Zq_SetControlValue(control, value - FirstValue(control));
  }
}

std::string PluginGetControlText(ZqControl* control) {
  if (!control) return "";
  return Zq_GetControlType(control) == kZqEditText
             ? TakeText(Zq_GetEditTextStringSize, Zq_GetEditTextString, control)
             : TakeText(Zq_GetControlTitleSize, Zq_GetControlTitle, control);
}

void PluginSetControlText(ZqControl* control, std::string_view text) {
  if (!control || PluginGetControlText(control) == text) return;
  const DrawnAtOnce drawn(control);
  if (Zq_GetControlType(control) == kZqEditText) {
    Zq_SetEditTextString(control, std::string(text).c_str());
  } else {
    Zq_SetControlTitle(control, std::string(text).c_str());
  }
}

std::string PluginShorten(ZqControl* control, std::string_view text, int32_t width) {
  const CDialogDC drawing(control);
  const auto fits = [&](const std::string& shown) {
    return Zq_MeasureText(drawing.context, shown.c_str(), int32_t(shown.size())) <= width;
  };
  const auto withDots = [&](size_t length) { return std::string(text.substr(0, length)) + "..."; };
  if (width <= 0 || fits(std::string(text))) return std::string(text);
  size_t length = 0;
  while (length < text.size() && fits(withDots(length + 1))) ++length;
  const auto isInsideCharacter = [&] { return length < text.size() && (text[length] & 0xC0) == 0x80; };
  while (length > 0 && isInsideCharacter()) --length;
  return withDots(length);
}

void PluginSetFittingText(ZqControl* control, std::string_view text) {
  ZqRect bounds = {};
  Zq_GetControlBounds(control, &bounds);
  PluginSetControlText(control, PluginShorten(control, text, bounds.right - bounds.left));
}

void PluginSetControlTitleIfChanged(ZqControl* control, std::string_view title) {
  if (TakeText(Zq_GetControlTitleSize, Zq_GetControlTitle, control) != title) {
    Zq_SetControlTitle(control, std::string(title).c_str());
  }
}

void PluginSetControlEnableIfChanged(ZqControl* control, bool isEnabled) {
  if (bool(Zq_GetControlEnable(control)) != isEnabled) Zq_SetControlEnable(control, isEnabled);
}

}  // namespace plugins
