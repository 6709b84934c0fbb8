#include "engine/lighting/indirect_light/block_refinement.h"

#include <algorithm>

#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/lighting/indirect_light/light_sharing.h"

namespace engine {

// ---- Edges of surfaces ----

static bool IsBetweenSurfaces(const GiSample* sample, const GiSample* neighbor) {
  constexpr float kLeastWeight = 0.5f;
  if (!sample || !neighbor) return sample != neighbor;
  return !(sample->flags & neighbor->flags & kGiEvaluated) &&
         GillSampleWeight(*neighbor, *sample) < kLeastWeight;
}

void GillRefineEdges(const GiPlace& corner, LookAround lookAround) {
  // What lies to the left has met its right neighbours already.
  static constexpr GiPlace kWays[] = {{0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}, {-1, -1}, {-1, 0}, {-1, 1}};
  for (int32_t column = 0; column < gi.grid.spacing; ++column) {
    const int wayCount = column == 0 ? 8 : 5;
    for (int32_t row = 0; row < gi.grid.spacing; ++row) {
      const GiPlace place = corner + GiPlace{column, row};
      GiSample* const sample = SampleAt(place);
      for (int way = 0; way < wayCount; ++way) {
        const GiPlace beside = place + kWays[way];
        if (!gi.grid.Holds(beside.column, beside.row)) continue;
        GiSample* const neighbor = SampleAt(beside);
        if (!IsBetweenSurfaces(sample, neighbor)) continue;
        if (sample) lookAround(*sample);
        if (neighbor) lookAround(*neighbor);
      }
    }
  }
}

// ---- Changes of light ----

namespace {

// Through the middle of a square, or along an edge of it. Places in it count in halves of its size.
struct Line {
  GiPlace start, way;
};
struct Edge : Line {
  int quadrants[2];  // beside it
};
constexpr GiPlace kQuadrants[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
constexpr Edge kEdges[] = {{{{0, 0}, {0, 1}}, {0, 2}},
                           {{{0, 0}, {1, 0}}, {0, 1}},
                           {{{2, 0}, {0, 1}}, {1, 3}},
                           {{{0, 2}, {1, 0}}, {2, 3}}};

// A square between four places that have light or show nothing.
class Square {
 public:
  Square(const GiPlace& corner, int32_t size, LookAround lookAround)
      : corner(corner), half(size / 2), lookAround(lookAround) {}

  void Refine() {
    if (half == 0) return;
    for (const Edge& edge : kEdges) TestLine(edge);
    TestLine({{0, 0}, {1, 1}});
    const bool isEven = TestCenter();
    bool isMarked[4];
    for (int i = 0; i < 4; ++i) isMarked[i] = !isEven || HasDetails(kQuadrants[i]);
    if (std::ranges::count(isMarked, true) == 0) return;

    for (const Edge& edge : kEdges) {
      const bool isBesideMarked = isMarked[edge.quadrants[0]] || isMarked[edge.quadrants[1]];
      Settle(SampleAt(PlaceOf(edge.start + edge.way)), half > 1 && differs && isBesideMarked);
    }
    Settle(SampleAt(PlaceOf({1, 1})), differs);
    for (int i = 0; i < 4; ++i) {
      if (isMarked[i]) Square(PlaceOf(kQuadrants[i]), half, lookAround).Refine();
    }
  }

 private:
  GiPlace PlaceOf(const GiPlace& halves) const { return corner + halves * half; }

  struct End {
    const GiSample* sample = nullptr;
    float weight = 0;
    int32_t distance = 0;
  };

  // The next one that has light for the sample; none across a gap or an edge.
  End FindEnd(const GiSample& middle, const GiPlace& place, const GiPlace& step) const {
    constexpr float kLeastWeight = 0.25f;
    for (int32_t distance = 1; distance <= half; ++distance) {
      const GiSample* sample = SampleAt(place + step * distance);
      if (IsPlain(sample)) continue;
      const float weight = sample ? GillSampleWeight(middle, *sample) : 0;
      return weight < kLeastWeight ? End() : End{sample, weight, distance};
    }
    return {};
  }

  static bool AreDifferent(const GatheredLight& a, const GatheredLight& b) {
    return std::max(LargestPart(a.diffuse - b.diffuse), LargestPart(a.specular - b.specular)) >
           lightSharing.colorTolerance;
  }

  // Gives a sample the light between the next ones before and behind it. False where that won't do.
  bool Interpolate(GiSample& sample, const GiPlace& place, const GiPlace& way) {
    const End before = FindEnd(sample, place, way * -1);
    const End behind = before.sample ? FindEnd(sample, place, way) : End();
    if (!behind.sample) return false;
    const SeenLight &first = SeenBy(*before.sample), &second = SeenBy(*behind.sample);
    if (AreDifferent(first.light, second.light)) {
      sample.flags |= kGiDiffers;
      differs = true;
      return false;
    }
    LightMean mean;
    mean.Add(first, before.weight * float(behind.distance));
    mean.Add(second, behind.weight * float(before.distance));
    GillLightRecordOf(sample).seen = mean.Result();
    sample.flags |= kGiInterpolated;
    return true;
  }

  void TestLine(const Line& line) {
    const GiPlace place = PlaceOf(line.start + line.way);
    GiSample* const middle = SampleAt(place);
    if (!middle) return;
    if (middle->flags & kGiDiffers) differs = true;
    if (middle->flags & (kGiEvaluated | kGiInterpolated)) return;
    if (!Interpolate(*middle, place, line.way)) lookAround(*middle);
  }

  // False when the sample in the centre looks around. Else it gets the mean of what both diagonals give.
  bool TestCenter() {
    GiSample* const center = SampleAt(PlaceOf({1, 1}));
    if (!center || center->flags & kGiEvaluated) return false;
    const GatheredLight first = SeenBy(*center).light;
    center->flags &= ~kGiInterpolated;
    TestLine({{0, 2}, {1, -1}});
    if (center->flags & kGiEvaluated) return false;
    GatheredLight& light = GillLightRecordOf(*center).seen.light;
    light = (light + first) * 0.5f;
    return true;
  }

  // Whether something in the quadrant shows nothing or has looked around. The square's corner doesn't count.
  bool HasDetails(const GiPlace& quadrant) const {
    const GiPlace first = PlaceOf(quadrant), ownCorner = PlaceOf(quadrant * 2);
    for (int32_t row = first.row; row <= first.row + half; ++row) {
      for (int32_t column = first.column; column <= first.column + half; ++column) {
        if (column == ownCorner.column && row == ownCorner.row) continue;
        const GiSample* sample = SampleAt({column, row});
        if (!sample || sample->flags & kGiEvaluated) return true;
      }
    }
    return false;
  }

  void Settle(GiSample* sample, bool looks) const {
    if (!sample) return;
    if (looks) {
      lookAround(*sample);
    } else if (!(sample->flags & kGiEvaluated)) {
      sample->flags |= kGiAccepted;
    }
  }

  const GiPlace corner;
  const int32_t half;
  const LookAround lookAround;
  bool differs = false;  // the light between some ends
};

}  // namespace

void GillRefineBlock(const GiPlace& corner, int32_t size, LookAround lookAround) {
  Square(corner, size, lookAround).Refine();
}

}  // namespace engine
