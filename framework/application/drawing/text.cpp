#include <algorithm>
#include <cmath>
#include <string>

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/drawing/draw_target.h"
#include "framework/desktop/font.h"
#include "framework/foundation/pictures/screens.h"
#include "framework/foundation/text/text.h"

// ---- Fonts ----

static int32_t CellHeight(const FWTextStyle& style) {
  return int32_t(float(style.size + 3) * FWGetDisplayScale());
}

static const desktop::Font& FontOf(const FWTextStyle& style, int32_t cellHeight) {
  using Face = desktop::FontChoice::Face;
  return desktop::Font::Find({.face = style.font == 0   ? Face::system
                                      : style.font == 2 ? Face::serif
                                                        : Face::sans,
                              .cellHeight = cellHeight,
                              .isBold = style.IsBold(),
                              .isItalic = style.IsItalic(),
                              .isUnderlined = style.IsUnderlined()});
}

static const desktop::Font& FontOf(const FWTextStyle& style) { return FontOf(style, CellHeight(style)); }

int32_t FWTextStyle::MeasureText(std::string_view text) const {
  return int32_t(std::ceil(float(FontOf(*this).Width(text)) / FWGetDisplayScale()));
}

FWFontMetrics FWTextStyle::GetFontMetrics() const {
  const desktop::Font& found = FontOf(*this);
  const auto inUnits = [](int32_t pixels) { return int32_t(float(pixels) / FWGetDisplayScale()); };
  return {inUnits(found.Ascent()), inUnits(found.Descent()), inUnits(found.Leading())};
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
  int32_t cellHeight = CellHeight(holder->font);
  if (image) cellHeight = int32_t(float(cellHeight) / FWGetDisplayScale());
  FWPoint& pen = holder->penLocation;
  const int32_t width =
      DrawLine(target, FontOf(holder->font, cellHeight), target.Scaled(pen), text, holder->foreColor);
  pen.Set(int32_t(float(pen.h) + float(width) / target.scale), pen.v);
}

void FWDrawContext::DrawTextToFit(std::string_view text, int32_t width, bool /*flag*/) {
  constexpr std::string_view kDots = "...";
  const DrawTarget target(*this);
  const int32_t left = holder->penLocation.h, available = target.Scaled(left + width) - target.Scaled(left);
  const desktop::Font& font = FontOf(holder->font);
  if (font.Width(text) <= available) return DrawString(text);

  const std::string_view kept = text.substr(0, font.Fit(text, available - font.Width(kDots)));
  if (!kept.empty()) DrawString(std::string(kept).append(kDots));
}

void FWDrawContext::DrawTextToFitAt(int32_t h, int32_t v, std::string_view text, int32_t width, bool flag) {
  MoveTo(h, v);
  DrawTextToFit(text, width, flag);
}

// ---- Paragraphs ----

// Takes a line off the text, with the blanks and the line break behind it. A word that is too long for any
// line stays whole.
static std::string_view TakeLine(std::string_view& text, const desktop::Font& font, int32_t width) {
  const std::string_view paragraph = text.substr(0, text.find_first_of("\r\n"));
  size_t end = font.Fit(paragraph, width);
  if (end < paragraph.size()) {
    const size_t lastBlank = paragraph.rfind(' ', end);
    end = std::min(lastBlank != text.npos ? lastBlank : paragraph.find(' ', end), paragraph.size());
  }
  text.remove_prefix(std::min(text.find_first_not_of(' ', end), text.size()));
  if (text.starts_with("\r\n")) {
    text.remove_prefix(2);
  } else if (text.starts_with('\r') || text.starts_with('\n')) {
    text.remove_prefix(1);
  }
  return paragraph.substr(0, end);
}

void FWDrawContext::DrawTextInRect(const FWRect& rect, std::string_view text) {
  const DrawTarget target(*this);
  const desktop::Rect area = target.Pixels(rect);
  const desktop::Font& font = FontOf(holder->font);
  desktop::Point baseline{area.left, area.top + font.Ascent()};
  while (!text.empty()) {
    DrawLine(target, font, baseline, TakeLine(text, font, area.Width()), holder->foreColor);
    baseline.y += font.Ascent() + font.Descent();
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
  DrawCenteredTextWidth(rect, text, GetFont().MeasureText(text), isLabel);
}

void FWDrawContext::DrawCenteredTextWidth(const FWRect& rect, std::string_view text, int32_t width,
                                          bool isLabel) {
  const int32_t h = rect.left + (rect.Width() - width) / 2;
  const int32_t v = rect.bottom - (rect.Height() - GetFont().size) / 2 - 2;
  if (isLabel) return DrawLabelText(h, v, text, false);
  MoveTo(h, v);
  DrawString(text);
}
