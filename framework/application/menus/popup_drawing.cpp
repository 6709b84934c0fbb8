#include "framework/application/menus/popup_drawing.h"

#include <algorithm>

#include "framework/application/drawing/draw_savers.h"
#include "framework/application/menus/popup_menu.h"

// ---- Colours ----

namespace {

struct PopupColors {
  FWColor background = FWGetInterfaceColor(kFWFace);
  FWColor light = kFWWhite, dark = FWBlendColor(background, kFWBlack, 50);  // edges
  FWColor text = kFWBlack;

  PopupColors() = default;
  explicit PopupColors(const FWUserOp& item) : text(item.GetColor()) {
    if (item.HasFlags(FWUserOp::kDisabled)) {
      text = FWBlendColor(background, text, 50);
    } else if (item.HasFlags(FWUserOp::kHighlighted)) {
      background = FWGetInterfaceColor(11);
      light = FWBlendColor(light, background, 50);
      dark = FWBlendColor(dark, background, 50);
    }
  }
};

}  // namespace

static void FillSpan(FWDrawContext& context, int32_t h, int32_t v, int32_t width, const FWColor& color) {
  context.FillRectWithColor(FWRect(h, v, h + width, v + 1), color);
}

static void FillColumn(FWDrawContext& context, int32_t h, int32_t v, int32_t height, const FWColor& color) {
  context.FillRectWithColor(FWRect(h, v, h + 1, v + height), color);
}

// ---- An item ----

static void DrawCheckMark(FWDrawContext& context, int32_t h, int32_t v, const FWColor& color) {
  static constexpr int32_t kPixels[][2] = {{0, 3}, {1, 4}, {1, 5}, {2, 6}, {3, 5},
                                           {3, 4}, {4, 3}, {4, 2}, {5, 1}, {5, 0}};
  for (const auto& [dh, dv] : kPixels) FillSpan(context, h + dh, v + dv, 1, color);
}

// The part of the window's border that lies beside the item.
static void DrawItemBorder(FWDrawContext& context, const PopupMenuLevel& level, const FWUserOp& item,
                           const PopupColors& colors) {
  const FWRect rect = level.GetItemRect(item), content = level.GetContent();
  FillColumn(context, content.left - 1, rect.top, rect.Height(), colors.light);
  FillColumn(context, content.right, rect.top, rect.Height(), colors.dark);
  if (rect.top == content.top) FillSpan(context, content.left - 1, 0, content.Width() + 1, colors.light);
  if (rect.bottom == content.bottom) {
    FillSpan(context, content.left - 1, content.bottom, content.Width() + 2, colors.dark);
  }
}

static void DrawItemText(FWDrawContext& context, const FWUserOp& item, const FWRect& rect,
                         const FWColor& color) {
  const PopupMenuFont font;
  int32_t h = rect.left + 15, baseline = rect.top + font.ascent;
  if (const DiskImage* const icon = item.GetIcon()) {
    const int32_t lead = (icon->GetHeight() - font.ascent) / 2 + 1;  // of the icon over the text
    const int32_t top = rect.top + 1 + std::max(-lead, 0);
    context.DrawImageAt(icon, FWRect(h, top, h + icon->GetWidth(), top + icon->GetHeight()));
    baseline += std::max(lead, 0);
    h += icon->GetWidth() + 4;
  }
  FWDynamicString key;
  int32_t end = rect.right - 4;
  if (item.HasFlags(FWUserOp::kMenu)) {
    end = rect.right - 12;
  } else if (HasKeyEquivalentText(item)) {
    FWGetKeyEquivalentText(item, key);
    end = rect.right - font.style.MeasureText(key) - 12;
  }
  if (end > h) context.DrawShadowedText(h, baseline, item.GetTitle(), color, kFWWhite, end - h);
  if (key.GetLength() > 0) context.DrawShadowedText(end + 8, baseline, key, color, kFWWhite);
}

void DrawPopupMenuItem(FWDrawContext& context, const PopupMenuLevel& level, const FWUserOp& item) {
  const FWTextStyleSaver style(context);
  context.SetFont(PopupMenuFont().style);
  const PopupColors colors(item);
  const FWRect rect = level.GetItemRect(item);
  const int32_t middle = (rect.top + rect.bottom) / 2;
  context.FillRectWithColor(rect, colors.background);
  DrawItemBorder(context, level, item, colors);
  if (item.HasFlags(FWUserOp::kSeparator)) {
    FillSpan(context, rect.left, middle - 1, rect.Width(), colors.dark);
    FillSpan(context, rect.left, middle, rect.Width(), colors.light);
    return;
  }
  if (item.HasFlags(FWUserOp::kChecked)) {
    DrawCheckMark(context, rect.left + 5, rect.top + 4, kFWWhite);
    DrawCheckMark(context, rect.left + 4, rect.top + 3, colors.text);
  }
  DrawItemText(context, item, rect, colors.text);
  for (int32_t i = 0; item.HasFlags(FWUserOp::kMenu) && i < 4; ++i) {
    FillColumn(context, rect.right - 5 - i, middle - i, 2 * i + 1, colors.text);
  }
}

// ---- A menu ----

void DrawPopupMenuLevel(FWDrawContext& context, const PopupMenuLevel& level) {
  const PopupColors colors;
  const FWRect content = level.GetContent();
  context.FillRectWithColor(content, colors.background);
  FillSpan(context, 0, 0, content.right, colors.light);
  FillColumn(context, 0, 0, content.bottom, colors.light);
  FillSpan(context, 0, content.bottom, content.right + 1, colors.dark);
  FillColumn(context, content.right, 0, content.bottom, colors.dark);

  for (const FWUserOp* item = level.menu->GetFirstItem(); item; item = item->GetNext()) {
    if (level.IsItemVisible(*item)) DrawPopupMenuItem(context, level, *item);
  }
  for (int32_t i = 0; i < 4; ++i) {
    const int32_t h = content.left + 15 + i, width = 7 - 2 * i;
    if (level.CanScroll(false)) FillSpan(context, h, content.top + 6 - i, width, kFWBlack);
    if (level.CanScroll(true)) FillSpan(context, h, content.bottom - 7 + i, width, kFWBlack);
  }
}
