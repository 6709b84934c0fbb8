#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/maps/texels/texel_reader.h"
#include "engine/runtime/random_numbers.h"
#include "engine/runtime/shared_tables.h"

// The two ways over a footprint: a small one is taken texel by texel, each weighted by the part of it that is
// covered, a large one by a fixed number of random points.
namespace engine {

// Holds a footprint where texels can be counted. What is no number goes far to the left and down, or gets no
// size.
inline MapFootprint Limited(const MapFootprint& footprint) {
  constexpr float kFar = 0x1p30f;
  const Floats values = std::bit_cast<Floats>(footprint);
  return std::bit_cast<MapFootprint>(Smaller(Larger(values, Floats{-kFar, -kFar, 0, 0}), Floats{} + kFar));
}

inline bool IsExact(const MapImageRec& image, const MapFootprint& footprint) {
  constexpr float kLongestSide = 65536;  // no map has more; a sliver beyond is not worth its texels
  return footprint.width * footprint.height <= image.exactFilterArea &&
         std::max(footprint.width, footprint.height) <= kLongestSide;
}

// With its lookups beginning at the footprint's lower left corner. What can't be read is off the map.
inline MapWindow WindowAt(const MapImageRec& image, const MapFootprint& footprint, TexelUse use) {
  const int32_t columns = IsReadable(image, use) ? image.cropRect.width : 0;
  return MapWindow(image, columns, footprint.x - footprint.width / 2, footprint.y - footprint.height / 2);
}

// What lies a hair below a texel belongs to it.
inline int32_t FloorToTexel(float value) {
  const auto whole = int32_t(value);
  return whole - (float(whole) - value > 1e-9f);
}

// The texels that a side of a footprint covers.
struct CoveredTexels {
  int32_t first, last;
  float firstWeight, lastWeight;  // the others weigh 1
  float length;                   // the sum of all

  CoveredTexels(float center, float size) : length(size) {
    const float start = center - size / 2, end = start + size;
    first = FloorToTexel(start);
    last = FloorToTexel(end);
    firstWeight = 1 - (start - float(first));
    lastWeight = end - float(last);
    if (first == last) firstWeight = length = 1;
  }

  // Leaves those that are on the map. True when some were not.
  bool ClipTo(const MapAxis& axis) {
    const int32_t size = axis.Size();
    if (axis.Wraps() || (first >= 0 && last < size)) [[likely]]
      return false;
    if (last >= size) last = size - 1, lastWeight = 1;
    if (first < 0) first = 0, firstWeight = last == 0 ? lastWeight : 1;
    return true;
  }
  bool IsEmpty() const { return first > last; }

  // What all of them sum up to when each is `value`: added up like texels, so that a white map stays white.
  float Sum(float value) const {
    float sum = value * firstWeight;
    for (int32_t i = first + 1; i < last; ++i) sum += value;
    return first < last ? sum + value * lastWeight : sum;
  }
};

// `blockAt` finds the texels from (x, y) on, `valueOf` reads one.
template <class BlockAt, class ValueOf>
Floats SumExactly(const CoveredTexels& columns, const CoveredTexels& rows, BlockAt blockAt, ValueOf valueOf) {
  Floats sum = {};
  TexelBlock block = {};
  for (int32_t y = rows.first; y <= rows.last; ++y) {
    if (block.rows == 0) block = blockAt(columns.first, y);
    const uint8_t* texel = block.first;
    int32_t step = block.step, left = block.columns - 1;
    block.first += block.rowStep;
    --block.rows;
    const auto next = [&](int32_t x) {
      texel += step;
      if (left == 0) [[unlikely]] {
        const TexelBlock following = blockAt(x, y);
        texel = following.first, step = following.step, left = following.columns;
        block.rows = 0;  // its page may have had to make room
      }
      --left;
      return valueOf(texel);
    };
    Floats row = valueOf(texel) * columns.firstWeight;
    for (int32_t x = columns.first + 1; x < columns.last; ++x) row += next(x);
    if (columns.first < columns.last) row += next(columns.last) * columns.lastWeight;
    sum += row * (y == rows.first ? rows.firstWeight : y == rows.last ? rows.lastWeight : 1);
  }
  return sum;
}

// Cuts the footprint into N x N cells, and calls `visit` with the corner (x, y) and the size of each.
template <class Visit>
void VisitCells(const MapImageRec& image, const MapFootprint& footprint, Visit visit) {
  const Floats center = {footprint.x, footprint.y}, size = {footprint.width, footprint.height};
  const Floats start = center - size / 2, cell = size * image.cellFraction;
  for (uint32_t row = 0; row < image.sampleCount; ++row) {
    Floats place = {0, float(row)};
    for (uint32_t column = 0; column < image.sampleCount; ++column, place += Floats{1, 0}) {
      visit(start + place * cell, cell);
    }
  }
}

// Calls `visit` with the texel nearest to a random point of each cell. Draws two random numbers.
template <class Visit>
void VisitRandomTexels(const MapImageRec& image, const MapFootprint& footprint, Visit visit) {
  const auto draw = [] {
    return uint8_t(RandomNumbers().Draw(8));
  };  // a state that lived on would slow the walk
  uint8_t a = draw(), b = draw();
  VisitCells(image, footprint, [&, fractions = tables.RandomFloatTable](Floats corner, Floats cell) {
    const Floats point = corner + Floats{fractions[a++], fractions[b++]} * cell;
    const Ints nearest = __builtin_convertvector(point + CopySign(0.5f, point), Ints);
    visit(nearest[0], nearest[1]);
  });
}

}  // namespace engine
