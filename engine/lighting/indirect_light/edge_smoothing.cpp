#include "engine/lighting/indirect_light/edge_smoothing.h"

#include "engine/lighting/indirect_light/contact_shadows.h"
#include "engine/lighting/indirect_light/light_sharing.h"

namespace engine {
namespace {

// ---- Two neighbours ----

struct Direction {
  GiPlace step;
  uint32_t forward, backward;  // what notes that two samples are done
};
constexpr Direction kAlongRow{{1, 0}, kGiSmoothedRight, kGiSmoothedLeft};
constexpr Direction kAlongColumn{{0, 1}, kGiSmoothedDown, kGiSmoothedUp};

void AddToSmoothed(GiSample& sample, const GatheredLight& light, float weight) {
  GiLight& own = gi.lights[sample.light];
  const float sum = own.smoothingWeight + weight;
  own.smoothed = (own.smoothed * own.smoothingWeight + light * weight) * (1 / sum);
  own.smoothingWeight = sum;
}

void SmoothPair(GiSample& sample, GiSample& next, const Direction& direction) {
  constexpr float kLeastWeight = 1e-5f;
  const float weight = GillSampleWeight(sample, next);
  if (weight <= kLeastWeight) return;
  if (!(sample.flags & direction.forward)) AddToSmoothed(sample, SeenBy(next).light, weight);
  if (!(next.flags & direction.backward)) AddToSmoothed(next, SeenBy(sample).light, weight);
  sample.flags |= direction.forward;
  next.flags |= direction.backward;
}

// ---- A line ----

void SmoothLine(const GiPlace& start, int32_t length, const Direction& direction, LookAround lookAround) {
  GiSample* last = nullptr;
  int32_t lastPlace = 0;
  for (int32_t i = 0; i <= length; ++i) {
    GiSample* const sample = SampleAt(start + direction.step * i);
    if (!HasLight(sample)) continue;
    if (!(sample->flags & kGiSmoothedSelf)) {
      sample->flags |= kGiSmoothedSelf;
      AddToSmoothed(*sample, SeenBy(*sample).light, 1);
    }
    if (last && !(last->flags & direction.forward && sample->flags & direction.backward)) {
      if (lastPlace == i - 1) {
        GillRelocateSample(start + direction.step * lastPlace, start + direction.step * i, lookAround);
      }
      SmoothPair(*last, *sample, direction);
    }
    last = sample;
    lastPlace = i;
  }
}

// ---- Squares ----

enum Edge : uint32_t { kTop = 1, kLeft = 2, kBottom = 4, kRight = 8, kAllEdges = 15 };

// Inside the smallest squares no sample has light of its own.
void SmoothSquare(const GiPlace& corner, int32_t size, uint32_t edges, LookAround lookAround) {
  const int32_t half = size / 2;
  const auto smoothPart = [&](uint32_t touched, const GiPlace& place) {
    if (edges & touched) SmoothSquare(corner + place, half, edges, lookAround);
  };
  const auto smoothEdge = [&](uint32_t edge, const GiPlace& place, const Direction& direction) {
    if (edges & edge) SmoothLine(corner + place, size, direction, lookAround);
  };
  if (size > 1 && !IsPlain(SampleAt(corner + GiPlace{half, half}))) {
    smoothPart(kTop | kLeft, {0, 0});
    smoothPart(kTop | kRight, {half, 0});
    smoothPart(kLeft | kBottom, {0, half});
    smoothPart(kBottom | kRight, {half, half});
  } else {
    smoothEdge(kTop, {0, 0}, kAlongRow);
    smoothEdge(kLeft, {0, 0}, kAlongColumn);
    smoothEdge(kBottom, {0, size}, kAlongRow);
    smoothEdge(kRight, {size, 0}, kAlongColumn);
  }
}

// A block beside the one that is smoothed. Places count in halves of a block.
struct NeighborBlock {
  GiPlace corner;
  GiPlace touching[2];  // quadrants
  uint32_t edge;        // the one that goes on from the smoothed block
};
constexpr NeighborBlock kNeighborBlocks[] = {{{-2, 0}, {{1, 0}, {1, 1}}, kBottom},
                                             {{0, -2}, {{0, 1}, {1, 1}}, kRight},
                                             {{2, 0}, {{0, 0}, {0, 1}}, kTop},
                                             {{0, 2}, {{0, 0}, {1, 0}}, kLeft}};

}  // namespace

void GillSmoothEdges(const GiPlace& corner, LookAround lookAround) {
  const int32_t size = gi.grid.spacing, half = size / 2;
  SmoothSquare(corner, size, kAllEdges, lookAround);
  for (const NeighborBlock& block : kNeighborBlocks) {
    const GiPlace place = corner + block.corner * half;
    if (IsPlain(SampleAt(place + GiPlace{half, half}))) {
      SmoothSquare(place, size, block.edge, lookAround);
    } else {
      for (const GiPlace& part : block.touching) {
        SmoothSquare(place + part * half, half, block.edge, lookAround);
      }
    }
  }
}

}  // namespace engine
