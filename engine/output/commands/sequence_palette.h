#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// Finds one palette for all pictures of a sequence. Every colour is counted first, by cells of 5 bits a
// channel. Few cells also count each exact colour that they hold, so that these can stay as they are.
namespace engine {

struct ColorCell {
  int32_t count = 0;  // once the palette is chosen: its entry, or minus that
  uint16_t box = 0;   // from 1, 0 for none
  uint16_t reserved = 0;
};

struct ColorBox {
  uint16_t red = 0, green = 0, blue = 0;  // the smallest of the cell
  int16_t counts[512] = {};               // by the low three bits of each channel; later the entries
};

// Entry 0 is white, 255 black, and 254 the background when it is neither. Colours are opaque words.
struct SequencePalette {
  static constexpr int32_t kCellCount = 32768, kBoxCount = 256;

  ColorARGB colors[256] = {};
  uint32_t background = 0;
  int32_t colorLimit = 254;
  int32_t usedCells = 0;  // one above the limit: there are more
  int32_t exactColors = 0;
  int32_t largestCount = 0;
  bool isExact = false;
  ColorCell* cells = nullptr;
  ColorBox* boxes = nullptr;
};

bool AllocSequencePalette(SequencePalette& palette);  // what is missing has been reported under 'CVTI'
void FreeSequencePalette(SequencePalette& palette);

void SetSequenceBackground(SequencePalette& palette, ColorARGB background);
void CvtiCountColour(SequencePalette& palette, uint32_t word, int32_t copies);
void ChoosePalette(SequencePalette& palette);
uint8_t CvtiPaletteIndex(const SequencePalette& palette, uint32_t word);

}  // namespace engine
