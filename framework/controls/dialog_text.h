#pragma once

#include "framework/foundation/text/text_style.h"

// The text of dialogs that lay themselves out.
struct FWDialogText {
  static constexpr FWTextStyle kStyle{.font = 1, .size = 9, .style = FWTextStyle::kBold};

  const FWFontMetrics metrics = kStyle.GetFontMetrics();
  const int32_t lineHeight = metrics.ascent + 2 * metrics.descent;
  const int32_t fieldHeight = metrics.ascent + metrics.descent + 6;
};
