#include "colorpicker/color_conversions.h"
#include "colorpicker/swatches.h"

// What people have who never made a swatch: 256 colours each.

constexpr int32_t kLast = 255;

template <class MakeColor>
static void AddRamp(CSwatchList& list, const char* name, MakeColor makeColor) {
  CSwatch& swatch = *list.Append(std::make_unique<CSwatch>());
  swatch.name = name;
  for (int32_t j = 0; j <= kLast; ++j) swatch.colors.push_back(makeColor(j));
}

// A cube of six steps in each direction, then finer steps between them in red, green, blue and grey.
static void AddSystemColors(CSwatchList& list) {
  CSwatch& swatch = *list.Append(std::make_unique<CSwatch>());
  swatch.name = "System";
  auto& colors = swatch.colors;
  constexpr uint8_t kSteps[] = {255, 204, 153, 102, 51, 0};
  for (const uint8_t red : kSteps) {
    for (const uint8_t green : kSteps) {
      for (const uint8_t blue : kSteps) colors.push_back({red, green, blue});
    }
  }
  colors.pop_back();  // black comes last of all

  constexpr uint8_t kBetween[] = {14, 13, 11, 10, 8, 7, 5, 4, 2, 1};
  for (const FWRGBTriple unit : {FWRGBTriple{17, 0, 0}, {0, 17, 0}, {0, 0, 17}, {17, 17, 17}}) {
    for (const uint8_t n : kBetween)
      colors.push_back({uint8_t(n * unit.red), uint8_t(n * unit.green), uint8_t(n * unit.blue)});
  }
  colors.push_back({0, 0, 0});
}

// As iron glows when it gets hotter: red, yellow, white.
static FWRGBTriple BlackBodyColor(int32_t j) {
  if (j <= 85) return {uint8_t(3 * j), 0, 0};
  if (j <= 170) return {255, uint8_t(3 * (j - 85)), 0};
  return {255, 255, uint8_t(3 * (j - 170))};
}

void AddDefaultSwatches(CSwatchList& list) {
  AddSystemColors(list);
  AddRamp(list, "Black Body", BlackBodyColor);
  AddRamp(list, "Gray Scale", [](int32_t j) { return FWRGBTriple{uint8_t(j), uint8_t(j), uint8_t(j)}; });
  AddRamp(list, "Spectrum", [](int32_t j) { return HSVToRGB8({uint8_t(210 * j / kLast), 255, 255}); });
  AddRamp(list, "Metals", [](int32_t j) {
    return HSVToRGB8({150, uint8_t(180 - 127 * j / kLast), uint8_t(76 + 179 * j / kLast)});
  });
}
