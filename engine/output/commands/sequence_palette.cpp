#include "engine/output/commands/sequence_palette.h"

#include <algorithm>
#include <cstdlib>

#include "common/four_char_code.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

constexpr uint32_t kBlack = 0x000000FF, kWhite = 0xFFFFFFFF;
constexpr uint8_t kWhiteEntry = 0, kBackgroundEntry = 254, kBlackEntry = 255;
constexpr int32_t kWhiteKey = SequencePalette::kCellCount - 1;
static_assert(sizeof(ColorCell) == 8 && sizeof(ColorBox) == 1030);

int32_t CellKey(ColorARGB color) { return color.red >> 3 << 10 | color.green >> 3 << 5 | color.blue >> 3; }
int32_t ExactKey(ColorARGB color) { return (color.red & 7) << 6 | (color.green & 7) << 3 | (color.blue & 7); }

ColorARGB ColorOfCell(int32_t key) {
  const auto widen = [](int32_t channel) { return uint8_t((channel & 31) * 255 / 31); };
  return {255, widen(key >> 10), widen(key >> 5), widen(key)};
}

ColorARGB ColorInBox(const ColorBox& box, int32_t exactKey) {
  return {255, uint8_t(box.red + (exactKey >> 6)), uint8_t(box.green + (exactKey >> 3 & 7)),
          uint8_t(box.blue + (exactKey & 7))};
}

// Of equally near ones the first.
int32_t NearestEntry(const SequencePalette& palette, ColorARGB color) {
  int32_t nearest = 0, smallest = INT32_MAX;
  for (int32_t i = 0; i < 256 && smallest > 0; ++i) {
    const ColorARGB entry = palette.colors[i];
    const int32_t distance = std::abs(color.red - entry.red) + std::abs(color.green - entry.green) +
                             std::abs(color.blue - entry.blue);
    if (distance < smallest) {
      smallest = distance;
      nearest = i;
    }
  }
  return nearest;
}

}  // namespace

// ---- Counting ----

bool AllocSequencePalette(SequencePalette& palette) {
  const auto alloc = [](int32_t errorNumber, uint64_t size) {
    void* const block = EngineAlloc(size);
    if (!block) ReportOutOfMemory(FourCC("CVTI"), errorNumber, size);
    return block;
  };
  palette = SequencePalette();
  palette.cells = static_cast<ColorCell*>(alloc(12, SequencePalette::kCellCount * sizeof(ColorCell)));
  if (!palette.cells) return false;
  std::fill_n(palette.cells, SequencePalette::kCellCount, ColorCell());
  palette.boxes = static_cast<ColorBox*>(alloc(13, SequencePalette::kBoxCount * sizeof(ColorBox)));
  if (!palette.boxes) return false;
  std::ranges::fill(palette.colors, ColorARGB{255, 128, 128, 128});
  palette.colors[kWhiteEntry] = kOpaqueWhite;
  palette.colors[kBlackEntry] = kOpaqueBlack;
  return true;
}

void FreeSequencePalette(SequencePalette& palette) {
  EngineFree(palette.cells);
  EngineFree(palette.boxes);
  palette = SequencePalette();
}

void SetSequenceBackground(SequencePalette& palette, ColorARGB background) {
  palette.background = WordOfColor(background);
  if (palette.background == kBlack || palette.background == kWhite) return;
  palette.colorLimit = 253;
  palette.colors[kBackgroundEntry] = background;
}

static void CountExactColor(SequencePalette& palette, ColorCell& cell, ColorARGB color, int32_t copies) {
  if (palette.usedCells > palette.colorLimit) return;
  if (cell.box == 0) {
    if (++palette.usedCells > palette.colorLimit) return;
    cell.box = uint16_t(palette.usedCells);
    const auto base = [](uint8_t channel) { return uint16_t(channel & ~7); };
    palette.boxes[cell.box - 1] = {base(color.red), base(color.green), base(color.blue)};
  }
  int16_t& count = palette.boxes[cell.box - 1].counts[ExactKey(color)];
  if (count == 0) ++palette.exactColors;
  count = int16_t(std::min<int64_t>(int64_t{count} + copies, INT16_MAX));
}

void CvtiCountColour(SequencePalette& palette, uint32_t word, int32_t copies) {
  constexpr int64_t kLargestCount = 0x40000000;
  if (word == kBlack || word == kWhite || word == palette.background) return;
  const ColorARGB color = ColorOfWord(word);
  ColorCell& cell = palette.cells[CellKey(color)];
  cell.count = int32_t(std::min(int64_t{cell.count} + copies, kLargestCount));
  palette.largestCount = std::max(palette.largestCount, cell.count);
  CountExactColor(palette, cell, color, copies);
}

// ---- Few cells: exact colours ----

// The boxes take turns, each with its most frequent colour.
static void ChooseFrequentColors(SequencePalette& palette) {
  constexpr int16_t kTaken = -1;
  int32_t chosen = 0;
  for (int32_t i = 0; palette.exactColors > 0 && chosen < palette.colorLimit;
       i = (i + 1) % palette.usedCells) {
    ColorBox& box = palette.boxes[i];
    int16_t* const highest = std::ranges::max_element(box.counts);
    if (*highest <= 0) continue;
    palette.colors[++chosen] = ColorInBox(box, int32_t(highest - box.counts));
    *highest = kTaken;
    --palette.exactColors;
  }
}

static void CvtiChooseExact(SequencePalette& palette) {
  ChooseFrequentColors(palette);
  for (int32_t i = 0; i < palette.usedCells && CheckHostCallback(); ++i) {
    ColorBox& box = palette.boxes[i];
    for (int32_t key = 0; key < int32_t(std::size(box.counts)); ++key) {
      if (box.counts[key] != 0) box.counts[key] = int16_t(NearestEntry(palette, ColorInBox(box, key)));
    }
  }
}

// ---- Many cells: the most frequent of them ----

// Also marks the cells that have an entry already.
static int32_t CvtiFindThreshold(SequencePalette& palette, int32_t countBound) {
  palette.cells[CellKey(ColorOfWord(palette.background))].count = -kBackgroundEntry;
  palette.cells[0].count = -kBlackEntry;
  palette.cells[kWhiteKey].count = kWhiteEntry;
  int32_t threshold = countBound - 1, candidate = countBound / 2, step = countBound / 4;
  const auto isFrequent = [&](const ColorCell& cell) { return cell.count >= candidate; };
  while (step != 0 && CheckHostCallback() &&
         std::count_if(palette.cells, palette.cells + SequencePalette::kCellCount, isFrequent) <
             palette.colorLimit) {
    threshold = candidate;
    candidate = step - 1;
    step /= 2;
  }
  return threshold;
}

static bool HasChosenNeighbor(const SequencePalette& palette, int32_t key) {
  for (const int32_t step : {1 << 10, 1 << 5, 1}) {
    const int32_t channel = key / step & 31;
    if (channel > 0 && palette.cells[key - step].count < 0) return true;
    if (channel < 31 && palette.cells[key + step].count < 0) return true;
  }
  return false;
}

// From the most frequent cells down; at first none that lies beside a chosen one.
static void CvtiChooseByCount(SequencePalette& palette, int32_t threshold, int32_t countBound) {
  int32_t chosen = 0;
  for (const bool keepsApart : {true, false}) {
    int32_t high = countBound + 1;
    for (int32_t low = threshold; low > 0 && chosen < palette.colorLimit; high = low, low /= 2) {
      if (!CheckHostCallback()) return;
      for (int32_t key = 0; key < kWhiteKey && chosen < palette.colorLimit; ++key) {
        int32_t& count = palette.cells[key].count;
        if (count < low || count >= high || (keepsApart && HasChosenNeighbor(palette, key))) continue;
        palette.colors[++chosen] = ColorOfCell(key);
        count = -chosen;
      }
    }
  }
}

static void CvtiMapCells(SequencePalette& palette) {
  for (int32_t key = 0; key < SequencePalette::kCellCount; ++key) {
    int32_t& count = palette.cells[key].count;
    if (count <= 0) continue;
    count = NearestEntry(palette, ColorOfCell(key));
    if (!CheckHostCallback()) return;
  }
}

// ---- The palette ----

void ChoosePalette(SequencePalette& palette) {
  palette.isExact = palette.usedCells <= palette.colorLimit;
  if (palette.isExact) return CvtiChooseExact(palette);
  int32_t countBound = 2;
  while (countBound < palette.largestCount) countBound *= 2;
  const int32_t threshold = CvtiFindThreshold(palette, countBound);
  CvtiChooseByCount(palette, threshold, countBound);
  CvtiMapCells(palette);
}

uint8_t CvtiPaletteIndex(const SequencePalette& palette, uint32_t word) {
  if (word == kBlack) return kBlackEntry;
  if (word == kWhite) return kWhiteEntry;
  if (word == palette.background) return kBackgroundEntry;
  const ColorARGB color = ColorOfWord(word);
  const ColorCell& cell = palette.cells[CellKey(color)];
  if (!palette.isExact) return uint8_t(std::abs(cell.count));
  return cell.box == 0 ? kWhiteEntry : uint8_t(palette.boxes[cell.box - 1].counts[ExactKey(color)]);
}

}  // namespace engine
