#pragma once

#include "plugins/sdk/dialogs/window.h"
#include "plugins/tessmo/settings.h"

namespace plugins {

// Into the host's channels and the scene.
void TessmoApply(TessmoInstance& instance);

// Edits a copy of the settings, which OK and Apply put into their place.
class CTessmoDialog : public CZqU_Window {
 public:
  explicit CTessmoDialog(TessmoInstance& instance);
  bool Run() override;
  RangeValue GetItemRange(int32_t itemId) override;
  void ItemHit(int32_t itemId) override;
  int32_t KeyFilter(int32_t character, int32_t modifiers) override;

 private:
  void EnableColorChannel();
  bool Apply();  // false when the host has finished the object meanwhile

  const std::weak_ptr<TessmoInstance> instance;
  TessmoInstance edited;
};

}  // namespace plugins
