#pragma once

#include "plugins/sdk/dialogs/window.h"

namespace plugins {

// A few words and buttons: item 1 confirms, every other button cancels.
class CZqU_ModalBox : public CZqU_Window {
 public:
  // The lines take the place of the texts "^0" and "^1" in the layout. An empty one leaves its mark there.
  CZqU_ModalBox(int32_t layoutId, const char* title, std::string_view line0, std::string_view line1);
  void ItemHit(int32_t itemId) override;
};

void PluginShowMessage(std::string_view line0, std::string_view line1 = "", const char* title = "");

// The first text that reads just like this; -1 for none.
int32_t PluginFindTextItem(const CZqU_Win& window, std::string_view text);
bool PluginReplaceTextItem(const CZqU_Win& window, std::string_view marker, std::string_view text);

}  // namespace plugins
