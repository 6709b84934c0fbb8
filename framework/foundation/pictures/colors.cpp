#include "framework/foundation/pictures/colors.h"

#include <array>
#include <cstddef>

#include "common/saturated.h"

FWColor::FWColor(const FWFloatColor& color)
    : blue(Saturated<uint8_t>(color.blue * 255.0)),
      green(Saturated<uint8_t>(color.green * 255.0)),
      red(Saturated<uint8_t>(color.red * 255.0)),
      alpha(Saturated<uint8_t>(color.alpha * 255.0)) {}

// ---- Interface colours ----

struct InterfaceColors {
  std::array<FWColor, 28> colors = {};  // transparent until the application starts
};
static InterfaceColors interfaceColors;

static constexpr FWRGBTriple kInterfaceColors[] = {
    {204, 204, 204},  // 0   faces of windows and controls
    {255, 255, 255},  // 1   light edges, and the shadow under labels
    {119, 119, 119},  // 2   dark edges
    {134, 134, 134}, {165, 165, 165}, {173, 173, 173}, {188, 188, 188},  // 3   shading, mostly of tabs
    {219, 219, 219}, {223, 223, 223}, {154, 154, 154}, {144, 144, 144},  // 10  labels
    {255, 255, 102},                                                     // 11  popup menus
    {0, 0, 0},       {255, 255, 255},                                    // 12  and a ramp of greys
    {238, 238, 238}, {221, 221, 221}, {204, 204, 204}, {187, 187, 187}, {170, 170, 170},
    {153, 153, 153}, {136, 136, 136}, {119, 119, 119}, {102, 102, 102}, {85, 85, 85},
    {68, 68, 68},    {51, 51, 51},    {34, 34, 34},    {17, 17, 17},
};
static_assert(std::size(kInterfaceColors) == sizeof interfaceColors.colors / sizeof(FWColor));

void FWInitInterfaceColors() {
  size_t index = 0;
  for (const auto& [red, green, blue] : kInterfaceColors) {
    interfaceColors.colors[index++] = FWColor(255, red, green, blue);
  }
}

FWColor FWGetInterfaceColor(int32_t index) { return interfaceColors.colors[size_t(index)]; }
