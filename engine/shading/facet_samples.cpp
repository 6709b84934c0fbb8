#include "engine/shading/facet_samples.h"

#include <algorithm>

#include "engine/runtime/color_math.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/shared_tables.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/pixel_fragment.h"
#include "engine/shading/sample_maps.h"
#include "engine/shading/sample_shading.h"

namespace engine {

// By its first row and column in the band. Bands consist of whole pixels, and so of whole blocks.
struct ShadingBlock {
  int32_t row, column, size;
};

// Visits the blocks that the outline of the band's facet touches, whether or not the facet is hidden there.
template <class Visit>
static void ForEachBlock(BandRec& band, int32_t size, Visit visit) {
  const FacetRec& facet = *band.facet;
  const Rect& rect = band.sampleRect;
  const int32_t lastRow = std::min(facet.lastRow, rect.bottom - 1) - rect.top;
  for (int32_t row = std::max(facet.firstRow, rect.top) - rect.top; row <= lastRow;) {
    const int32_t top = row - row % size;
    RowExtent columns;
    for (; row <= lastRow && row < top + size; ++row) {
      int32_t first, last;
      if (!ClcsNextSpan(band.scan, rect.top + row, first, last)) continue;
      columns.first = std::min(columns.first, first - rect.left);
      columns.end = std::max(columns.end, last - rect.left + 1);
    }
    for (int32_t left = columns.first - columns.first % size; left < columns.end; left += size) {
      visit(ShadingBlock{top, left, size});
      if (errors.AbortFlag) return;
    }
  }
}

// ---- Before a sample is shaded ----

static bool FindFirstSample(const BandRec& band, const ShadingBlock& block, int32_t& row, int32_t& column) {
  const FacetRef facet = band.facet->self;
  for (row = block.row; row < block.row + block.size; ++row) {
    const uint32_t* words = band.surfaceRows[row];
    for (column = block.column; column < block.column + block.size; ++column) {
      if (words[column] == facet) return true;
    }
  }
  return false;
}

// Which samples of the block the facet has, bit by bit and row by row, and what they weigh in their pixel.
static void DescribeShare(BandRec& band, const ShadingBlock& block) {
  const FacetRef facet = band.facet->self;
  uint8_t* mask = band.sample.coverageMask;
  uint32_t count = 0, bit = 0, byte = 0;
  for (int32_t row = block.row; row < block.row + block.size; ++row) {
    const uint32_t* words = band.surfaceRows[row] + block.column;
    for (int32_t i = 0; i < block.size; ++i, ++bit) {
      const bool shows = words[i] == facet;
      byte = (bit % 8 == 0 ? 0 : byte) | uint32_t(shows) << bit % 8;
      mask[bit / 8] = uint8_t(byte);
      count += shows;
    }
  }
  band.sample.sampleWeight = float(count) * frame.settings.raster.sampleWeight;
}

// What the layers in front let through to the sample.
static Color3 FilterOfSample(const BandRec& band, int32_t row, int32_t column) {
  if (ColorOfWord(band.colorRows[row][column]).alpha == 0) return {1, 1, 1};
  const ColorARGB passing = ColorOfWord(band.transmissionRows[row][column]);
  return {passing.red / 255.0f, passing.green / 255.0f, passing.blue / 255.0f};
}

// The same for the facet's part of a block, which is described.
static Color3 FilterOfBlock(const BandRec& band, const ShadingBlock& block) {
  Color3 sum;
  float count = 0;
  for (int32_t bit = 0; bit < block.size * block.size; ++bit) {
    if (!(band.sample.coverageMask[bit / 8] >> bit % 8 & 1)) continue;
    sum += FilterOfSample(band, block.row + bit / block.size, block.column + bit % block.size);
    ++count;
  }
  return sum * (1 / count);
}

// ---- After a sample is shaded ----

// The first sample has spoken for the whole block.
static void RepeatInLayers(const BandRec& band, const ShadingBlock& block, int32_t firstRow,
                           int32_t firstColumn) {
  const FacetRef facet = band.facet->self;
  for (int32_t row = firstRow; row < block.row + block.size; ++row) {
    for (int32_t column = block.column; column < block.column + block.size; ++column) {
      const bool isFirst = row == firstRow && column == firstColumn;
      if (isFirst || band.surfaceRows[row][column] != facet) continue;
      layerSamples.services->repeat(band.sampleRect.left + column, band.sampleRect.top + row);
    }
  }
}

// The rows that take the result.
enum class Layers {
  single,  // surface rows: the colour replaces the facet
  first,   // colour and transmission rows, which are empty
  behind,  // colour and transmission rows, behind what they hold
};

// Puts one fragment behind the samples of a block, most of which hold the same.
class FragmentMerger {
 public:
  FragmentMerger(uint32_t color, uint32_t transmission) : fragment{color, transmission} {}

  void operator()(uint32_t& color, uint32_t& transmission) {
    const Words held{color, transmission};
    if (!known || held != before) {
      before = after = held;
      MergePixelFragment(after.color, after.transmission, fragment.color, fragment.transmission);
      known = true;
    }
    color = after.color;
    transmission = after.transmission;
  }

 private:
  struct Words {
    uint32_t color, transmission;
    bool operator==(const Words&) const = default;
  };
  const Words fragment;
  Words before{}, after{};
  bool known = false;
};

// Nothing behind the sample can change it.
static bool IsFinished(uint32_t color, uint32_t transmission) {
  return transmission == kNoTransmission || color == WordOfColor(kOpaqueWhite);
}

template <Layers layers>
static void StoreResult(BandRec& band, const ShadingBlock& block) {
  const FacetRef facet = band.facet->self;
  const uint32_t color = band.colorWord, transmission = band.transmissionWord;
  // The mark of a shaded sample costs a bit of alpha: rounded up and down in turns, it keeps its mean.
  const uint32_t marked[2] = {color ? color | kShadedBit : 0, color ? (color - 1) | kShadedBit : 0};
  const bool showsBehind = CapturesLayers() && LayrGroupHasLayers(*band.group);
  FragmentMerger merge(color, transmission);
  for (int32_t row = block.row; row < block.row + block.size; ++row) {
    uint32_t* words = band.surfaceRows[row] + block.column;
    uint32_t* colors = band.colorRows[row] + block.column;
    uint32_t* transmissions = band.transmissionRows[row] + block.column;
    for (int32_t i = 0; i < block.size; ++i) {
      if (words[i] != facet) continue;
      if constexpr (layers == Layers::single) {
        words[i] = marked[i & 1];
        continue;
      }
      if constexpr (layers == Layers::behind) {
        // Only render layers look behind finished samples.
        if (!IsFinished(colors[i], transmissions[i])) merge(colors[i], transmissions[i]);
      } else {
        colors[i] = color;
        transmissions[i] = transmission;
      }
      const bool isFinished = IsFinished(colors[i], transmissions[i]) && !showsBehind;
      words[i] = isFinished ? 0 : facet | kShadedBit;
    }
  }
}

// Only render layers look there.
static bool IsHidden(const BandRec& band, const ShadingBlock& block) {
  const FacetRef facet = band.facet->self;
  for (int32_t row = block.row; row < block.row + block.size; ++row) {
    for (int32_t column = block.column; column < block.column + block.size; ++column) {
      if (band.surfaceRows[row][column] == facet &&
          !IsFinished(band.colorRows[row][column], band.transmissionRows[row][column]))
        return false;
    }
  }
  return true;
}

static bool LayersNeedLight(const BandRec& band, const ShadingBlock& block) {
  for (int32_t row = block.row; row < block.row + block.size; ++row) {
    for (int32_t column = block.column; column < block.column + block.size; ++column) {
      if (band.surfaceRows[row][column] == band.facet->self &&
          layerSamples.services->needLight(*band.group, band.sampleRect.left + column,
                                           band.sampleRect.top + row))
        return true;
    }
  }
  return false;
}

// ---- Variants ----

// Ray tracing, effect data and layers look at a sample's share of its pixel.
static bool NeedsShare() {
  return frame.settings.effectOutput || CapturesLayers() ||
         (frame.settings.rayTracing && frame.needsRayTracer);
}

// Of the block's pixel. Samples look for it in the band's row.
static MotionVector* FindMotion(BandRec& band, const ShadingBlock& block) {
  const RasterSettings& raster = frame.settings.raster;
  const int32_t row = band.sampleRect.top + block.row - raster.sampleRect.top;
  band.motionRow = motionImage.Row(row >> raster.oversamplingShift);
  return band.motionRow + (block.column >> raster.oversamplingShift);
}

template <Layers layers>
static void ShadeBlocks(BandRec& band) {
  const Rect& rect = band.sampleRect;
  const int32_t size = int32_t(band.facet->group->shadingResolution);
  const bool describesShare = NeedsShare();
  const bool tracksMotion = band.group->flags & kGroupVectorBlur;
  ForEachBlock(band, size, [&](const ShadingBlock& block) {
    int32_t row, column;
    if (!FindFirstSample(band, block, row, column)) return;
    if (describesShare) DescribeShare(band, block);
    if (frame.settings.effectOutput) {
      band.sample.filterColor = layers == Layers::behind ? FilterOfBlock(band, block) : Color3{1, 1, 1};
    }
    const uint32_t random = tables.EngineRandomState;
    const bool isHidden = layers == Layers::behind && CapturesLayers() && IsHidden(band, block);
    band.isSampleHidden = isHidden && !LayersNeedLight(band, block);
    MotionVector* const motion = tracksMotion ? FindMotion(band, block) : nullptr;
    const MotionVector motionBefore = motion ? *motion : MotionVector();
    ShadeSample(band, rect.left + column, rect.top + row, rect.left + block.column, rect.top + block.row);
    if (CapturesLayers()) RepeatInLayers(band, block, row, column);
    if (isHidden) {  // the picture has the same noise and blur with layers and without
      tables.EngineRandomState = random;
      if (motion) *motion = motionBefore;
    }
    StoreResult<layers>(band, block);
  });
}

// A picture of depths is made from the facets themselves. Through the holes that maps cut into them the next
// layer shows.
static void KeepFacet(BandRec& band) {
  const Rect& rect = band.sampleRect;
  ForEachBlock(band, 1, [&](const ShadingBlock& block) {
    uint32_t& word = band.surfaceRows[block.row][block.column];
    if (word != band.facet->self) return;
    if (!MapsKeepSample(band, rect.left + block.column, rect.top + block.row)) {
      word |= kShadedBit;
      return;
    }
    band.colorRows[block.row][block.column] = word;
    word = 0;
  });
}

void ShadeFacetSamples(BandRec& band, bool firstPass) {
  if (!frame.layeredSamples) {
    ShadeBlocks<Layers::single>(band);
  } else if (frame.settings.singleSample) {
    KeepFacet(band);
  } else if (firstPass && !frame.visibleVolumes) {
    ShadeBlocks<Layers::first>(band);
  } else {
    ShadeBlocks<Layers::behind>(band);
  }
}

}  // namespace engine
