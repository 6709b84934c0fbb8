#include "engine/output/pixels/depth_samples.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "engine/output/pixels/pixel_sampling.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/surfaces/projection.h"

namespace engine {

static bool IsDepthPicture() { return frame.settings.invertedLevels && !frame.settings.depthMode; }

// From the eye's plane, or with high levels from the eye itself.
static float SampleDepthValue(double x, double y, double depth) {
  if (!frame.settings.invertedHighLevels) {
    return frame.camera.projection.perspective ? -1 / float(depth) : float(depth);
  }
  Point point{x, y, depth};
  ClcsUnprojectPoint(point.x, point.y, point.z);
  return float(PointLength(point));
}

static void IncludeDepth(float depth) {
  if (depth < samplingState.minimumDepth) samplingState.minimumDepth = depth;
  if (depth > samplingState.maximumDepth) samplingState.maximumDepth = depth;
}

// The samples from begin to end show the same facet. Its depths run from one end to the other, so only these
// two are looked at.
static void SampleRun(uint32_t* begin, uint32_t* end, int32_t x, int32_t y) {
  const FacetRec& facet = *FacetOfRef(*begin);
  double depth = FacetDepthAt(facet, x, y);
  for (uint32_t* word = begin; word < end; ++word, ++x, depth += facet.depthPlane[0]) {
    *word = std::bit_cast<uint32_t>(IsDepthPicture() ? SampleDepthValue(x, y, depth) : float(depth));
  }
  IncludeDepth(std::bit_cast<float>(*begin));
  IncludeDepth(std::bit_cast<float>(end[-1]));
}

// Whether some sample was empty.
static bool SampleRow(uint32_t* words, const Rect& band, int32_t y, uint32_t emptyDepth) {
  bool hasEmpty = false;
  uint32_t* const rowEnd = words + band.width;
  for (uint32_t *begin = words, *end; begin < rowEnd; begin = end) {
    end = std::find_if(begin, rowEnd, [facet = *begin](uint32_t word) { return word != facet; });
    if (*begin == 0) {
      std::fill(begin, end, emptyDepth);
      hasEmpty = true;
    } else {
      SampleRun(begin, end, band.left + int32_t(begin - words), y);
    }
  }
  return hasEmpty;
}

void SampleZBuffer(BandRec& band) {
  const Rect& rect = band.sampleRect;
  const float emptyDepth = IsDepthPicture() ? std::numeric_limits<float>::infinity() : 0;
  const auto emptyWord = std::bit_cast<uint32_t>(emptyDepth);
  bool hasEmpty = false;
  for (int32_t row = 0; row < rect.height; ++row) {
    if (!WorkStep2(uint32_t(rect.height), uint32_t(row), FrameFacetCount())) break;
    uint32_t* words = band.colorRows[row];
    if (!band.hasSurfaces) {
      FillBuffer(words, uint64_t(rect.width), emptyWord);
      hasEmpty = true;
    } else if (SampleRow(words, rect, rect.top + row, emptyWord)) {
      hasEmpty = true;
    }
  }
  if (hasEmpty && !IsDepthPicture()) samplingState.maximumDepth = 0;
}

}  // namespace engine
