#pragma once

#include <cstdint>

struct FWFloatColor;

// In memory as a little-endian word 0xAARRGGBB.
struct FWColor {
  uint8_t blue = 0, green = 0, red = 0, alpha = 0;

  FWColor() = default;
  constexpr FWColor(uint8_t alpha, uint8_t red, uint8_t green, uint8_t blue)
      : blue(blue), green(green), red(red), alpha(alpha) {}
  explicit FWColor(const FWFloatColor& color);
  bool operator==(const FWColor&) const = default;
};

constexpr FWColor kFWBlack(255, 0, 0, 0), kFWWhite(255, 255, 255, 255), kFWYellow(255, 255, 255, 0);

// Each channel from 0 to 1.
struct FWFloatColor {
  float blue = 0, green = 0, red = 0, alpha = 0;

  FWFloatColor() = default;
  FWFloatColor(float alpha, float red, float green, float blue)
      : blue(blue), green(green), red(red), alpha(alpha) {}
};

struct FWRGBTriple {
  uint8_t red = 0, green = 0, blue = 0;
  bool operator==(const FWRGBTriple&) const = default;
};

// The colours in which windows and controls are drawn, from 0 to 27; colors.cpp lists those without a name.
// The application sets them as it starts.
enum FWInterfaceColor : int32_t {
  kFWFace = 0,     // of windows and controls
  kFWLight = 1,    // edges towards the light
  kFWDark = 2,     // the others
  kFWDimmed = 10,  // what cannot be used now
};
void FWInitInterfaceColors();
FWColor FWGetInterfaceColor(int32_t index);
