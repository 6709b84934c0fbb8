#include "engine/output/pixels/line_drawing.h"

#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/shared_tables.h"

namespace engine {
namespace {

// Bits 0 and 1 of the frame's format word.
enum Fill : uint32_t { kBackground, kHalfGrey, kThresholds, kErrorSum };
constexpr uint32_t kFillBits = 3, kEdges = 1u << 2;

// Null for an empty sample, and for one that holds a colour instead.
const FacetRec* FacetOfSample(uint32_t word) {
  return word == 0 || word & kShadedBit ? nullptr : FacetOfRef(word);
}

uint32_t GreyOfSample(Fill fill, uint32_t word, const FacetRec* facet) {
  if (fill == kHalfGrey) return 128;
  if (fill == kBackground || word == 0) return frame.environment.backgroundGrey;
  return GreyOfColor(facet ? facet->color : ColorOfWord(word));
}

bool IsLight(Fill fill, uint32_t grey, int32_t x, int32_t y) {
  if (fill != kErrorSum) return grey >= tables.DitherMatrix[x & 7][y & 7];
  uint32_t& sum = samplingState.lineAccumulator;
  sum += grey;
  if (sum < 255) return false;
  sum -= 255;
  return true;
}

// The elements of a surface keep their number on all their facets, so that only their outlines are drawn.
bool IsOutline(const FacetRec* facet, const FacetRec* neighbor) {
  if (facet == neighbor || (neighbor && neighbor->VertexCount() < 3)) return false;
  const uint32_t element = facet ? facet->flags >> kFacetElementShift : 0;
  return element == 0 || !neighbor || neighbor->flags >> kFacetElementShift != element;
}

bool IsInk(const FacetRec* facet, uint32_t right, uint32_t below) {
  if (facet && facet->VertexCount() < 3) return true;
  return frame.settings.formatWord & kEdges &&
         (IsOutline(facet, FacetOfSample(right)) || IsOutline(facet, FacetOfSample(below)));
}

}  // namespace

void SampleLineDrawing(BandRec& band) {
  const Rect& rect = band.sampleRect;
  const auto fill = Fill(frame.settings.formatWord & kFillBits);
  const bool inkIsLight = frame.environment.backgroundGrey < 128;
  for (int32_t row = 0; row < rect.height - 1 && CheckHostCallback(); ++row) {
    uint32_t* words = band.colorRows[row];
    const uint32_t* below = band.colorRows[row + 1];
    for (int32_t column = 0; column < rect.width - 1; ++column) {
      const FacetRec* facet = FacetOfSample(words[column]);
      const uint32_t grey = GreyOfSample(fill, words[column], facet);
      bool light = IsLight(fill, grey, rect.left + column, rect.top + row);
      if (light != inkIsLight && IsInk(facet, words[column + 1], below[column])) light = inkIsLight;
      words[column] = WordOfColor(light ? kOpaqueWhite : kOpaqueBlack);
    }
  }
}

}  // namespace engine
