#pragma once

#include <cstdint>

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
};
