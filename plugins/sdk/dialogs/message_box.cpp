#include "plugins/sdk/dialogs/message_box.h"

#include "plugins/sdk/dialogs/control_access.h"

namespace plugins {

static ZqControl* FindText(const CZqU_Win& window, std::string_view text) {
  const int32_t count = Zq_CountControls(window.dialog);
  for (int32_t i = 0; i < count; ++i) {
    ZqControl* const control = Zq_FindControlByIndex(window.dialog, i);
    const int32_t type = Zq_GetControlType(control);
    const bool isText = type == kZqStaticText || type == kZqEditText;
    if (isText && PluginGetControlText(control) == text) return control;
  }
  return nullptr;
}

int32_t PluginFindTextItem(const CZqU_Win& window, std::string_view text) {
  ZqControl* const control = FindText(window, text);
  return control ? Zq_GetControlID(control) : -1;
}

bool PluginReplaceTextItem(const CZqU_Win& window, std::string_view marker, std::string_view text) {
  ZqControl* const control = FindText(window, marker);
  PluginSetControlText(control, text);
  return control;
}

CZqU_ModalBox::CZqU_ModalBox(int32_t layoutId, const char* title, std::string_view line0,
                             std::string_view line1)
    : CZqU_Window(layoutId, title) {
  if (!line0.empty()) PluginReplaceTextItem(*this, "^0", line0);
  if (!line1.empty()) PluginReplaceTextItem(*this, "^1", line1);
}

void CZqU_ModalBox::ItemHit(int32_t itemId) {
  if (Zq_GetControlType(Find(itemId)) == kZqPushButton) Zq_StopDialog(dialog, itemId == 1);
}

void PluginShowMessage(std::string_view line0, std::string_view line1, const char* title) {
  constexpr int32_t kLayout = 9000;
  CZqU_ModalBox(kLayout, title, line0, line1).Run();
}

}  // namespace plugins
