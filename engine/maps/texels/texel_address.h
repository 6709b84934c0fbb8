#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/maps/map_records.h"
#include "engine/media/texel_formats.h"

// Where the texels of a map lie in its pages.
namespace engine {

// One axis of a map. Its indices may lie outside, where it may go on; places are inside.
class MapAxis {
 public:
  // From an index on: texels at places that follow each other (step 1 or -1) or are the same (step 0).
  struct Run {
    int32_t place;  // kOffMap: there are none
    int32_t step;
    int32_t count;
  };
  static constexpr int32_t kOffMap = -1;

  // Places are found fastest from the index `near` on, however often the map has repeated before.
  MapAxis(int32_t size, MapWrap wrap, int32_t near = 0) : size(size), wrap(size > 0 ? wrap : MapWrap::none) {
    if (uint32_t(near) >= uint32_t(size) && Repeats()) offset = InFirstPeriod(near) - near;
  }

  bool Wraps() const { return wrap != MapWrap::none; }
  int32_t Size() const { return size; }

  Run At(int32_t index) const {
    index += offset;
    if (uint32_t(index) < uint32_t(size)) [[likely]]
      return {index, 1, size - index};
    return Outside(index);
  }

 private:
  bool Repeats() const { return wrap != MapWrap::none && wrap != MapWrap::clamp; }

  int32_t InFirstPeriod(int32_t index) const {
    const int32_t period = wrap == MapWrap::mirror ? 2 * size : size;
    if (uint32_t(index) < uint32_t(period)) return index;
    const uint32_t next = uint32_t(index) - uint32_t(period);
    if (next < uint32_t(period)) return int32_t(next);
    const int32_t rest = index % period;
    return rest < 0 ? rest + period : rest;
  }

  Run Outside(int32_t index) const {
    if (Repeats()) {
      const int32_t place = InFirstPeriod(index);
      if (place < size) return {place, 1, size - place};
      return {2 * size - 1 - place, -1, 2 * size - place};
    }
    const int32_t nearest = index < 0 ? 0 : size - 1;
    return {Wraps() ? nearest : kOffMap, 0, index < 0 ? -std::max(index, -INT32_MAX) : INT32_MAX};
  }

  int32_t size;
  MapWrap wrap;
  int32_t offset = 0;
};

// The part of a map that the layer shows, which for a cube is all of a face. Columns and rows are those of
// the whole image, rows from its top.
struct MapWindow {
  MapAxis across, up;
  uint32_t left, lowestRow;

  // `columns`: of the crop, or 0 when nothing is to be seen. `x` and `y`: where the lookups begin.
  MapWindow(const MapImageRec& image, int32_t columns, float x, float y)
      : across(columns, image.wrapX, int32_t(x)),
        up(image.cropRect.height, image.wrapY, int32_t(y)),
        left(image.faceCount > 1 ? 0 : uint32_t(image.cropRect.left)),
        lowestRow(uint32_t(image.faceCount > 1 ? image.cropRect.height : image.cropRect.bottom) - 1) {}

  uint32_t Column(int32_t place) const { return left + uint32_t(place); }
  uint32_t Row(int32_t place) const { return lowestRow - uint32_t(place); }
};

}  // namespace engine
