#include "colorpicker/drop_slots.h"

static FWPoint Exchanged(const FWPoint& point) { return {point.h, point.v}; }
static FWRect Exchanged(const FWRect& rect) { return {rect.top, rect.left, rect.bottom, rect.right}; }

namespace {

// In a row: between which pages, or above or below one of them.
struct RowSlot {
  int32_t index = 0;
  bool turns = false;  // into a column
  FWRect mark;
};

constexpr int32_t kMark = 12, kOverhang = 3, kBefore = 7, kBehind = 5;

FWRect UprightMark(const FWRect& frame, int32_t left) {
  return {left, frame.top - kOverhang, left + kMark, frame.bottom + kOverhang};
}
FWRect LyingMark(const FWRect& frame, int32_t top) {
  return {frame.left - kOverhang, top, frame.right + kOverhang, top + kMark};
}

}  // namespace

// The diagonals of a frame part it into four. Its upper and lower eighths ask for a column, as far as they
// lie in the upper and lower part.
static RowSlot FindSlotInRow(const FWPoint& point, std::span<const FWRect> frames) {
  constexpr double kEdge = 1.0 / 8;
  int32_t index = 0;
  for (const FWRect& frame : frames) {
    const double x = double(point.h - frame.left) / frame.Width();
    const double y = double(point.v - frame.top) / frame.Height();
    if (y < kEdge && y < x && y < 1 - x) return {index, true, LyingMark(frame, frame.top - kBefore)};
    if (y > 1 - kEdge && y > x && y > 1 - x)
      return {index + 1, true, LyingMark(frame, frame.bottom - kBehind)};
    if (x < 0.5) return {index, false, UprightMark(frame, frame.left - kBefore)};
    ++index;
  }
  return {index, false, UprightMark(frames.back(), frames.back().right - kBehind)};
}

std::optional<PickerDropSlot> FindDropSlot(const FWPoint& point, std::span<const FWRect> frames, bool isRow,
                                           int32_t pagesTop) {
  if (frames.empty() || point.v <= pagesTop) return std::nullopt;
  if (isRow) {
    const RowSlot slot = FindSlotInRow(point, frames);
    return PickerDropSlot{slot.index, slot.turns, slot.mark};
  }
  // A column is a row with its axes exchanged.
  std::vector<FWRect> exchanged;
  for (const FWRect& frame : frames) exchanged.push_back(Exchanged(frame));
  const RowSlot slot = FindSlotInRow(Exchanged(point), exchanged);
  return PickerDropSlot{slot.index, !slot.turns, Exchanged(slot.mark)};
}
