#pragma once

#include <cstdint>

// Bends four views of 90 degrees, whose corners meet, into a cylinder around the viewer.
namespace engine {

// Side by side in rows of colour words.
struct ViewStrip {
  uint32_t* pixels = nullptr;
  int32_t viewWidth = 0, height = 0;

  int32_t Width() const { return 4 * viewWidth; }
};

// The cylinder lies on its side: each of its rows is a direction, and goes from the top to the bottom of the
// views.
struct PanoramaSize {
  static constexpr int32_t kTiles = 24;

  int32_t rows = 0, columns = 0;
  int32_t TileHeight() const { return rows / kTiles; }
};

// Rows for tiles of whole groups of four rows. Formats that count the bytes of a row in 14 bits limit the
// columns.
PanoramaSize SizeOfPanorama(int32_t viewWidth, int32_t viewHeight, bool hasShortRows);

// Rows behind the last direction go on with the first ones. The second bar of the progress display shows how
// far it is.
constexpr uint32_t kWarpProgress = 16384;
void WarpViews(const ViewStrip& strip, const PanoramaSize& size, uint32_t* panorama);

}  // namespace engine
