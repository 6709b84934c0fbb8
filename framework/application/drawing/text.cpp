#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/drawing/draw_target.h"
#include "framework/desktop/font.h"
#include "framework/foundation/pictures/screens.h"
#include "framework/foundation/text/text.h"

// ---- Fonts ----

// Where a unit has so many pixels.
static const desktop::Font& FontOf(const FWTextStyle& style, float scale) {
  using Face = desktop::FontChoice::Face;
  return desktop::Font::Find({.face = style.font == 0   ? Face::system
                                      : style.font == 2 ? Face::serif
                                                        : Face::sans,
                              .cellHeight = int32_t(float(style.size + 3) * scale),
                              .isBold = style.IsBold(),
                              .isItalic = style.IsItalic(),
                              .isUnderlined = style.IsUnderlined()});
}

static int32_t Measure(const FWTextStyle& style, float scale, std::string_view text) {
  return int32_t(std::ceil(float(FontOf(style, scale).Width(text)) / scale));
}

static FWFontMetrics MetricsOf(const FWTextStyle& style, float scale) {
  const desktop::Font& font = FontOf(style, scale);
  const auto inUnits = [scale](int32_t pixels) { return int32_t(float(pixels) / scale); };
  return {inUnits(font.Ascent()), inUnits(font.Descent()), inUnits(font.Leading())};
}

int32_t FWTextStyle::MeasureText(std::string_view text) const {
  return Measure(*this, FWGetDisplayScale(), text);
}
FWFontMetrics FWTextStyle::GetFontMetrics() const { return MetricsOf(*this, FWGetDisplayScale()); }

int32_t FWDrawContext::MeasureText(std::string_view text) const {
  return Measure(holder->font, DrawTarget(*this).scale, text);
}
FWFontMetrics FWDrawContext::GetFontMetrics() const {
  return MetricsOf(holder->font, DrawTarget(*this).scale);
}

FWTextStyle FWTextStyle::OrInternational() const {
  return FWGetInternationalText() ? FWTextStyle{.font = -1, .size = 12} : *this;
}

// ---- Lines ----

// Answers the width in pixels.
static int32_t DrawLine(const DrawTarget& target, const desktop::Font& font, const desktop::Point& baseline,
                        std::string_view text, const FWColor& color) {
  const int32_t width = font.Draw(target.canvas, baseline, text, color);
  const desktop::Rect cell{baseline.x, baseline.y - font.Ascent(), baseline.x + width,
                           baseline.y + font.Descent()};
  target.Changed(cell.GrownBy(font.Ascent()));  // letters may reach out of their cells
  return width;
}

void FWDrawContext::DrawString(std::string_view text) {
  const DrawTarget target(*this);
  FWPoint& pen = holder->penLocation;
  const int32_t width =
      DrawLine(target, FontOf(holder->font, target.scale), target.Scaled(pen), text, holder->foreColor);
  pen.Set(int32_t(float(pen.h) + float(width) / target.scale), pen.v);
}

void FWDrawContext::DrawTextToFit(std::string_view text, int32_t width, bool /*flag*/) {
  constexpr std::string_view kDots = "...";
  const DrawTarget target(*this);
  const int32_t left = holder->penLocation.h, available = target.Scaled(left + width) - target.Scaled(left);
  const desktop::Font& font = FontOf(holder->font, target.scale);
  if (font.Width(text) <= available) return DrawString(text);

  const std::string_view kept = text.substr(0, font.Fit(text, available - font.Width(kDots)));
  if (!kept.empty()) DrawString(std::string(kept).append(kDots));
}

void FWDrawContext::DrawTextToFitAt(int32_t h, int32_t v, std::string_view text, int32_t width, bool flag) {
  MoveTo(h, v);
  DrawTextToFit(text, width, flag);
}

// ---- Paragraphs ----

// Where the first line of a paragraph ends. A word that is too long for any line stays whole, or is broken
// behind a slash, so that names in a path can be read.
static size_t FindLineEnd(std::string_view paragraph, const desktop::Font& font, int32_t width,
                          bool breaksWords) {
  const size_t fitting = font.Fit(paragraph, width);
  if (fitting == paragraph.size()) return fitting;
  const size_t lastBlank = paragraph.rfind(' ', fitting);
  if (lastBlank != paragraph.npos) return lastBlank;
  if (!breaksWords || fitting == 0) return std::min(paragraph.find(' ', fitting), paragraph.size());
  const size_t lastSlash = paragraph.rfind('/', fitting - 1);
  return lastSlash != paragraph.npos && lastSlash > 0 ? lastSlash + 1 : fitting;
}

// Without the blanks and the line breaks between them.
static std::vector<std::string_view> BreakLines(std::string_view text, const desktop::Font& font,
                                                int32_t width, bool breaksWords) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    const std::string_view paragraph = text.substr(0, text.find_first_of("\r\n"));
    const size_t end = FindLineEnd(paragraph, font, width, breaksWords);
    lines.push_back(paragraph.substr(0, end));
    text.remove_prefix(std::min(text.find_first_not_of(' ', end), text.size()));
    if (text.starts_with("\r\n")) {
      text.remove_prefix(2);
    } else if (text.starts_with('\r') || text.starts_with('\n')) {
      text.remove_prefix(1);
    }
  }
  return lines;
}

static int32_t LineDistance(const desktop::Font& font) { return font.Ascent() + font.Descent(); }

int32_t FWTextStyle::MeasureHeight(std::string_view text, int32_t width, bool breaksWords) const {
  const float scale = FWGetDisplayScale();
  const desktop::Font& found = FontOf(*this, scale);
  const size_t lines = BreakLines(text, found, int32_t(float(width) * scale), breaksWords).size();
  return int32_t(float(lines) * float(LineDistance(found)) / scale);
}

void FWDrawContext::DrawTextInRect(const FWRect& rect, std::string_view text, bool breaksWords) {
  const DrawTarget target(*this);
  const desktop::Font& font = FontOf(holder->font, target.scale);
  desktop::Point baseline = target.Pixel(rect.left, rect.top) + desktop::Point{0, font.Ascent()};
  for (const std::string_view line : BreakLines(text, font, target.Scaled(rect.Width()), breaksWords)) {
    DrawLine(target, font, baseline, line, holder->foreColor);
    baseline.y += LineDistance(font);
  }
  MoveTo(rect.right, rect.bottom);
}

// ---- Labels ----

void FWDrawContext::DrawShadowedText(int32_t h, int32_t v, std::string_view text, const FWColor& color,
                                     const FWColor& shadow, int32_t width, bool flag) {
  const FWForeColorSaver saver(*this);
  const auto draw = [&](int32_t distance, const FWColor& drawnColor) {
    SetForeColor(drawnColor);
    MoveTo(h + distance, v + distance);
    if (width != 0) return DrawTextToFit(text, width, flag);
    DrawString(text);
  };
  draw(1, shadow);
  draw(0, color);
}

void FWDrawContext::DrawLabelText(int32_t h, int32_t v, std::string_view text, bool isDisabled, int32_t width,
                                  bool flag) {
  DrawShadowedText(h, v, text, isDisabled ? FWGetInterfaceColor(kFWDimmed) : kFWBlack,
                   FWGetInterfaceColor(kFWLight), width, flag);
}

void FWDrawContext::DrawCenteredText(const FWRect& rect, std::string_view text, bool isLabel) {
  DrawCenteredTextWidth(rect, text, MeasureText(text), isLabel);
}

void FWDrawContext::DrawCenteredTextWidth(const FWRect& rect, std::string_view text, int32_t width,
                                          bool isLabel) {
  const int32_t h = rect.left + (rect.Width() - width) / 2;
  const int32_t v = rect.bottom - (rect.Height() - GetFont().size) / 2 - 2;
  if (isLabel) return DrawLabelText(h, v, text, false);
  MoveTo(h, v);
  DrawString(text);
}
