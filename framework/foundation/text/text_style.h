#pragma once

#include <cstdint>
#include <string_view>

struct FWFontMetrics {
  int32_t ascent = 0, descent = 0, leading = 0;
};

// How a text looks.
struct FWTextStyle {
  enum Bits : uint8_t { kPlain = 0, kBold = 1, kItalic = 2, kUnderline = 4, kOutline = 8, kShadow = 16 };

  int16_t font = 1;  // that of dialogs
  int16_t size = 9;
  uint8_t style = kPlain;

  bool IsBold() const { return style & kBold; }
  bool IsItalic() const { return style & kItalic; }
  bool IsUnderlined() const { return style & kUnderline; }
  bool operator==(const FWTextStyle&) const = default;

  // Defined with the drawing of text. Measures are in units of the framework.
  int32_t MeasureText(std::string_view text) const;
  int32_t MeasureHeight(std::string_view text, int32_t width,
                        bool breaksWords = false) const;  // as DrawTextInRect() breaks its lines
  FWFontMetrics GetFontMetrics() const;
  FWTextStyle OrInternational() const;  // another one, where the person's texts need it
};
