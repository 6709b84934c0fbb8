#pragma once

#include <string>

#include "plugins/sdk/dialogs/window.h"

namespace plugins {

// One line for an expression, as wide as the person likes.
class CExprDialog : public CZqU_Window {
 public:
  CExprDialog(const std::string& text, int32_t width);  // 0: that of the layout
  void ItemHit(int32_t itemId) override;
  void Resized(int32_t dx, int32_t dy) override;

  std::string Text() const;
  int32_t Width() const { return GetClientSize().width; }

 private:
  WindowSize Widest() const;

  WindowSize start;  // of the layout
};

}  // namespace plugins
