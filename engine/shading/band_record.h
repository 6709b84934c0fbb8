#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"
#include "engine/scene/facet_ref.h"
#include "engine/scene/material.h"
#include "engine/scene/shading_sample.h"
#include "engine/shading/motion_image.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/scan_conversion.h"

namespace engine {

// A value that varies over a facet with its surface parameters: a + b u + (c u + d) v, where affine facets
// take c v alone.
struct FacetInterpolant {
  bool varies = false;
  float a = 0, b = 0, c = 0, d = 0;
};
inline constexpr uint32_t kVectorInterpolants = 3;  // one for each coordinate

// What the last sample of a column left for its neighbours. Its places on maps follow the record, as many as
// any group needs.
struct NeighborCell {
  int32_t row = 0;
  const FacetRec* facet = nullptr;
  Vec3 normal;  // as maps have bent it

  Vec3* Places() { return reinterpret_cast<Vec3*>(this + 1); }
  const Vec3* Places() const { return reinterpret_cast<const Vec3*>(this + 1); }
};

// Working tables of a frame, as long as its groups need them.
struct SampleTables {
  FacetInterpolant* interpolants = nullptr;
  // A `NeighborCell` for each column of samples, with a pixel's width of them in front.
  uint8_t* cells = nullptr;
  uint32_t cellSize = 0;
};
inline SampleTables sampleTables;

// Which columns of a row were written.
struct RowExtent {
  int32_t first = INT32_MAX;
  int32_t end = 0;  // exclusive
};

// A horizontal strip of the picture that fits in memory at once. Each row is an array of 32-bit words, one
// for each sample, with its extent behind them. Row 0 is the band's first.
struct BandRec {
  // The facet being shaded.
  FacetScanRec scan;
  FacetSampleRec facetSample;
  MaterialRec material;  // the working copy that maps change
  ShadingSampleRec sample;
  bool isSampleHidden = false;  // nobody sees its light
  float facetAlpha = 1;
  Color3 facetColor;
  FacetRec* facet = nullptr;
  GroupRec* group = nullptr;
  MotionVector* motionRow = nullptr;  // of the pixels being shaded, when their movement blurs
  uint32_t interpolantCount = 0;
  uint32_t firstMapInterpolant = 0;
  struct Switches {
    bool surfaceParameters = false;  // some interpolant varies
    bool lit = false;                // the facet has a normal, and lights count
    bool smoothNormal = false;
    bool vertexColors = false;
    bool lightMaps = false;        // some light projects a map onto the facet
    bool groupMaps = false;        // some map of the group shows on it
    bool neighborNormals = false;  // some reflection map wants them, or rays
    bool neighborPoints = false;   // some shader wants them
    bool pixelQuad = false;        // some light has a shadow buffer
  } switches;

  // What the last sample gave: its colour, and how much light passes it in each channel.
  uint32_t colorWord = 0;
  uint32_t transmissionWord = 0;

  Rect sampleRect;
  Rect pixelRect;
  int32_t capacity = 0;  // rows of samples
  int32_t layer = 0;     // of the surfaces that are looked for, 0 the front one

  // Without layered samples all are the same rows.
  uint32_t** surfaceRows = nullptr;   // FacetRef of what a sample shows, or with bit 0 set what became of it
  uint32_t** previousRows = nullptr;  // the surfaces of the layer in front
  uint32_t** frontRows = nullptr;     // from the third layer on, the surfaces of the first one
  uint32_t** colorRows = nullptr;
  uint32_t** transmissionRows = nullptr;
  void* rowMemory = nullptr;  // of all rows
  static constexpr uint32_t kRowArrays = 5;
  static uint32_t RowArrays();  // how many of them have rows of their own

  bool hasSurfaces = false;  // something was drawn into the band

  RowExtent& ExtentOf(uint32_t* row) const { return *reinterpret_cast<RowExtent*>(row + sampleRect.width); }
};

uint64_t PixelRowSize();  // of all rows for one row of pixels, in bytes

// Bit 0 marks the word of a surface that is shaded and still lets light through.
inline constexpr uint32_t kShadedBit = 1;
inline FacetRec* FacetOfWord(uint32_t word) { return FacetOfRef(word & ~3u); }

// A transmission word: nothing passes, or everything.
inline constexpr uint32_t kNoTransmission = 0x000000FF;
inline constexpr uint32_t kFullTransmission = 0xFFFFFFFF;

}  // namespace engine
