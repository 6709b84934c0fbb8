#include "framework/foundation/pictures/mac_color_tables.h"

// A cube of 6 × 6 × 6 colours from white on, without black; ramps of red, green, blue and grey between its
// steps; black.
static constexpr std::array<PictColor, 256> MakeColors256() {
  std::array<PictColor, 256> colors;
  auto* next = colors.data();
  for (int i = 0; i < 215; ++i) {
    const auto step = [](int number) { return uint8_t(255 - 51 * number); };
    *next++ = {0, step(i / 36), step(i / 6 % 6), step(i % 6)};
  }
  for (int ramp = 0; ramp < 4; ++ramp) {
    for (const int shade : {14, 13, 11, 10, 8, 7, 5, 4, 2, 1}) {
      const auto channel = [=](int number) { return uint8_t(ramp == number || ramp == 3 ? shade * 17 : 0); };
      *next++ = {0, channel(0), channel(1), channel(2)};
    }
  }
  return colors;
}

const std::array<PictColor, 256>& MacColors256() {
  static constexpr std::array<PictColor, 256> kColors = MakeColors256();
  return kColors;
}

const std::array<PictColor, 256>& MacColors16() {
  static constexpr std::array<PictColor, 256> kColors = {{
      {0, 0, 0, 0},
      {0, 252, 243, 5},
      {0, 255, 100, 2},
      {0, 221, 8, 6},
      {0, 242, 8, 132},
      {0, 70, 0, 65},
      {0, 0, 0, 212},
      {0, 2, 171, 234},
      {0, 31, 183, 20},
      {0, 0, 100, 17},
      {0, 86, 44, 5},
      {0, 144, 113, 58},
      {0, 192, 192, 192},
      {0, 128, 128, 128},
      {0, 64, 64, 64},
      {0, 0, 0, 0},
  }};
  return kColors;
}
