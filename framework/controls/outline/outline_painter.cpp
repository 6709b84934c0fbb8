#include "framework/controls/outline/outline_painter.h"

#include <string>

#include "framework/controls/outline/outline_view.h"
#include "framework/controls/pen.h"

static constexpr int32_t kSeparatorColor = 7;
static constexpr FWColor kSelectionColor = kFWBlack, kSelectedTextColor = kFWWhite;

OutlinePainter::OutlinePainter(FWDrawContext& context, const FWOutlineView& outline)
    : context(context), outline(outline), layout(outline.GetLayout()) {}

// ---- Between the rows and the columns ----

void OutlinePainter::DrawSeparator(int32_t index, const FWRect& area) const {
  const int32_t v = layout.GetSeparator(index);
  if (!layout.HasFlag(kOutlineNoSeparators))
    FWPen(context).Color(kSeparatorColor).Line(area.left, v, area.right, v);
}

void OutlinePainter::DrawColumnLines(const FWRect& area) const {
  FWPen pen(context);
  pen.Color(kFWDark);
  for (const int32_t column : {0, 1, 2, 3}) {
    const int32_t h = layout.GetColumnLeft(column + 1);
    if (column == 0 ? !layout.HasFlag(kOutlineHideNumbers) : layout.ShowsColumn(column))
      pen.Line(h, area.top, h, area.bottom);
  }
}

// ---- One row ----

void OutlinePainter::DrawRow(int32_t index, const OutlineRow& row, bool withName) const {
  if (!layout.HasFlag(kOutlineHideNumbers)) DrawNumber(index, row);
  DrawFlags(index, *row.item);
  if (!layout.HasFlag(kOutlineNoTriangles)) DrawTriangle(index, *row.item);
  if (!layout.HasFlag(kOutlineNoTreeLines)) DrawTreeLines(index, row);
  if (!layout.IsCompact()) DrawIcon(row);
  if (withName) DrawName(row);
}

// Two digits have room.
void OutlinePainter::DrawNumber(int32_t index, const OutlineRow& row) const {
  const std::string number = std::to_string(layout.GetFirstRow() + index + 1).substr(0, 2);
  const FWTextStyle style = outline.GetTextStyle();
  context.SetFont(style);
  context.SetForeColor(FWGetInterfaceColor(kFWDark));
  context.MoveTo(layout.GetColumnLeft(1) - 2 - style.MeasureText(number), row.nameBaseline.v);
  context.DrawString(number);
}

void OutlinePainter::DrawFlags(int32_t index, const FWViewableNode& item) const {
  const auto draw = [&](int32_t column, const ImageBuffer* image, bool canChange) {
    const FWRect cell = layout.GetFlag(index, column);
    context.DrawImageAt(image, cell);
    if (!canChange) context.BlendRect(cell, 0.6, FWGetInterfaceColor(kFWFace));
  };
  if (layout.ShowsColumn(1) && item.HasColumn1() && item.GetColumn1())
    draw(1, outline.GetImage(OutlineImagesUser::kColumn1), item.CanChangeColumn1());
  if (layout.ShowsColumn(2) && item.GetColumn2())
    draw(2, outline.GetImage(OutlineImagesUser::kColumn2), item.CanChangeColumn2());
  if (layout.ShowsColumn(3) && item.GetColumn3()) draw(3, images.Get(OutlineImagesUser::kColumn3), true);
}

void OutlinePainter::DrawTriangle(int32_t index, const FWViewableNode& item) const {
  if (!item.FirstChild()) return;
  const auto image = item.IsExpanded() ? OutlineImagesUser::kExpanded : OutlineImagesUser::kCollapsed;
  context.DrawImageAt(images.Get(image), layout.GetTriangle(index));
}

void OutlinePainter::DrawTreeLines(int32_t index, const OutlineRow& row) const {
  FWPen pen(context);
  pen.Color(kFWDark);
  for (int32_t level = 0; level < int32_t(row.lines.size()); ++level) {
    const char kind = row.lines[size_t(level)];
    if (kind == ' ') continue;
    const FWRect cell = layout.GetLines(index, level);
    const int32_t middle = (cell.top + cell.bottom) / 2;
    pen.Line(cell.left, cell.top, cell.left, kind == 'L' ? middle : cell.bottom + 3);
    if (kind == 'I') continue;
    const bool hasIcon = !layout.IsCompact() && row.item->GetIcon();
    pen.Line(cell.left, middle, (hasIcon ? row.icon : row.name).left - 3, middle);
  }
}

void OutlinePainter::DrawIcon(const OutlineRow& row) const {
  const ImageBuffer* const icon = row.item->GetIcon();
  if (!icon) return;
  FWRect place = icon->GetBounds();
  if (place.Width() < row.icon.Width() || place.Height() < row.icon.Height()) {
    place.CenterIn(row.icon);
  } else {
    place = row.icon;
  }
  const FWColor background = FWGetInterfaceColor(kFWFace);
  context.DrawImageAt(icon, place);
  if (row.item->IsSelected()) context.BlendRect(place, 0.5, kSelectionColor, &background);
  if (row.item->IsDimmed()) context.BlendRect(place, 0.6, background);
}

void OutlinePainter::DrawName(const OutlineRow& row) const {
  FWColor color = row.item->IsDimmed() ? FWGetInterfaceColor(kFWDimmed) : row.item->GetTextColor();
  if (row.item->IsSelected()) {
    context.FillRectWithColor(row.name, kSelectionColor);
    if (FWColorsMatch(color, kFWBlack)) color = kSelectedTextColor;
  }
  context.SetFont(row.nameStyle);
  context.SetForeColor(color);
  row.item->DrawName(context, row.nameBaseline);
}
