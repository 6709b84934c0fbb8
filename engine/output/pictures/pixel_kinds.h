#pragma once

#include <algorithm>
#include <bit>
#include <limits>

#include "engine/output/pictures/pixel_rows.h"
#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/run_coding.h"

// What the pixels of a picture become in a file. Each kind tells
//   Clear      what a row holds in which nothing was drawn
//   Prepare    what happens to a row before it is written
//   Unit       the i-th of the row's units, asked for once and in their order
//   Put, Next  how the engine's own files code the units
//   Show       what the preview shows of a row, written or not
namespace engine {

inline ColorARGB OpaqueBackground() {
  const ColorARGB color = frame.environment.background;
  return {255, color.red, color.green, color.blue};
}

struct Color32 {
  static constexpr PutUnits& Put = PutRun32;
  static constexpr NextUnit& Next = NextRunValue32;
  static void Clear(uint32_t* row, int32_t width) { std::fill_n(row, width, 0u); }
  static void Prepare(uint32_t*, int32_t) {}
  static int32_t UnitCount(int32_t width) { return width; }
  static uint32_t Unit(const uint32_t* row, int32_t, int32_t i) { return row[i]; }
  static void Show(uint32_t* row, int32_t width) { CompositeOverBackground(row, width, OpaqueBackground()); }
};

struct Color24 : Color32 {
  static constexpr PutUnits& Put = PutRun24;
  static constexpr NextUnit& Next = NextRunValue24;
  static void Prepare(uint32_t* row, int32_t width) { Show(row, width); }
};

// Five bits a channel, with one draw of noise for all three.
struct Color16 : Color24 {
  static constexpr PutUnits& Put = PutRun16;
  static constexpr NextUnit& Next = NextRunValue16;
  static uint32_t Unit(const uint32_t* row, int32_t, int32_t i) {
    const int32_t noise = int32_t(RandomNumbers().Draw(3)) - 4;
    const auto reduce = [=](uint8_t channel) { return uint32_t(std::clamp(channel + noise, 0, 255)) >> 3; };
    const ColorARGB pixel = ColorOfWord(row[i]);
    return reduce(pixel.red) << 10 | reduce(pixel.green) << 5 | reduce(pixel.blue);
  }
};

// Places in a palette from white to black.
struct Grey8 : Color32 {
  static constexpr PutUnits& Put = PutRun8;
  static constexpr NextUnit& Next = NextRunValue8;
  static void Prepare(uint32_t* row, int32_t width) { Show(row, width); }
  static uint32_t Unit(const uint32_t* row, int32_t, int32_t i) { return 255u - ColorOfWord(row[i]).blue; }
  static void Show(uint32_t* row, int32_t width) {
    GreyOverBackground(row, width, frame.environment.backgroundGrey);
  }
};

// Eight pixels a byte, the leftmost in the highest bit; black ones are set. Line drawings have their
// background in the pixels.
struct Line1 {
  static constexpr PutUnits& Put = PutRun8;
  static constexpr NextUnit& Next = NextRunValue8;
  static void Clear(uint32_t*, int32_t) {}
  static void Prepare(uint32_t*, int32_t) {}
  static int32_t UnitCount(int32_t width) { return (width + 7) / 8; }
  static uint32_t Unit(const uint32_t* row, int32_t width, int32_t i) {
    const bool padding = frame.environment.backgroundGrey != 255;
    uint32_t bits = 0;
    for (int32_t x = 8 * i; x < 8 * i + 8; ++x) {
      bits = bits << 1 | (x < width ? row[x] == WordOfColor(kOpaqueBlack) : padding);
    }
    return bits;
  }
  static void Show(uint32_t*, int32_t) {}
};

struct Depth : Color32 {
  static constexpr PutUnits& Put = PutRunFloat;
  static constexpr NextUnit& Next = NextRunValueFloat;
  static void Clear(uint32_t* row, int32_t width) {
    std::fill_n(row, width, std::bit_cast<uint32_t>(std::numeric_limits<float>::infinity()));
  }
  static void Show(uint32_t* row, int32_t width) {
    DepthToGrey(row, width, samplingState.minimumDepth, samplingState.maximumDepth);
  }
};

}  // namespace engine
