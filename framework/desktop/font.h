#pragma once

#include <string_view>

#include "framework/desktop/painting.h"

namespace desktop {

struct FontChoice {
  enum class Face : uint8_t { system, sans, serif };
  Face face = Face::sans;
  int32_t cellHeight = 12;  // about what lies between ascent and descent, in pixels
  bool isBold = false, isItalic = false, isUnderlined = false;

  auto operator<=>(const FontChoice&) const = default;
};

// A face in one size. Every letter is a whole number of pixels wide, so widths of parts add up to that of the
// whole. Text is UTF-8; bytes that are not are shown as Windows-1252.
class Font {
 public:
  // Stays valid. Takes the fonts that the system offers in place of "Arial" and "Times New Roman".
  static const Font& Find(const FontChoice& choice);

  virtual ~Font() = default;
  virtual int32_t Ascent() const = 0;
  virtual int32_t Descent() const = 0;
  virtual int32_t Leading() const = 0;
  virtual int32_t Width(std::string_view text) const = 0;

  // How many bytes of the text, in whole characters, fit into the width.
  virtual size_t Fit(std::string_view text, int32_t width) const = 0;

  // Answers the width. The line under underlined text is drawn too.
  virtual int32_t Draw(const Canvas& canvas, Point baseline, std::string_view text,
                       const FWColor& color) const = 0;
};

}  // namespace desktop
