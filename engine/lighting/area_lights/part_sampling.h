#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "engine/lighting/area_lights/seen_part.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/random_numbers.h"

namespace engine {

struct PartRoom;

// Room for the parts of one light. It is the frame's, and questions may nest.
class SeenParts {
 public:
  explicit SeenParts(int64_t count);  // no parts, and reported, without memory
  ~SeenParts();
  SeenParts(const SeenParts&) = delete;

  std::span<SeenPart> parts;
  int64_t* joined = nullptr;  // the numbers of those that share a ray

 private:
  PartRoom* room;
};
void ForgetPartRooms();  // their memory goes with the frame's

// Shares shadow rays out among the parts of a light by their weights. Where several earn one together, one of
// them is chosen to stand for all.
struct PartSampling {
  RandomSteps& random;
  double rays = 0;           // to share out
  double weight = 0;         // of all parts
  double light = 0;          // of all parts
  double groupingShare = 1;  // of a ray that a group has to earn; 0: each part stands for itself

  // Light has:
  //   bool Sample(int64_t part, bool castsRay);       // whether light arrives from there
  //   void SampleOften(int64_t part, int64_t count);  // with rays, spread over the part
  //   bool EndsGroup(int64_t part);                   // the next one has nothing to do with it
  template <class Light>
  void Run(SeenParts& seen, bool castsRays, bool takesBack, Light& light) const;
};

template <class Light>
void PartSampling::Run(SeenParts& seen, bool castsRays, bool takesBack, Light& surface) const {
  // Of the mean share, so that a light with many more parts than rays does not fall apart into nothing.
  const double leastShare = 0.05 * std::min(rays / double(seen.parts.size()), 1.0);
  int64_t joinedCount = 0, chosen = -1;
  double earned = 0, joinedShare = 0, rest = 0;
  const auto finishGroup = [&](double left) {
    if (surface.Sample(chosen, castsRays)) {
      for (int64_t i = 0; i < joinedCount && CheckHostNowAndThen(i); ++i) {
        if (seen.joined[i] != chosen) surface.Sample(seen.joined[i], false);
      }
    }
    joinedCount = 0, chosen = -1;
    joinedShare = 0, earned = left;
  };

  ForEachWithTurns(int64_t(seen.parts.size()), [&](int64_t i) {
    const SeenPart& part = seen.parts[size_t(i)];
    const double share = rays * part.weight / weight, lightShare = rays * part.light / light;
    if (!(std::max(share, lightShare) >= leastShare)) return;
    if (part.cosine < 0 && !takesBack) {
      // Some of it may reach above the horizon.
      if (lightShare >= 2) surface.SampleOften(i, int64_t(lightShare));
      return;
    }
    if (share >= 1) {
      const auto count = int64_t(share + rest);
      rest += share - double(count);
      if (count == 1) {
        surface.Sample(i, castsRays);
      } else {
        surface.SampleOften(i, count);
      }
      return;
    }
    // Each stands for all of them as often as its share says: only then are shadows right in the mean.
    seen.joined[joinedCount++] = i;
    joinedShare += share;
    if (chosen < 0 || random.Fraction() * joinedShare < share) chosen = i;
    earned += share;
    if (earned >= 1) {
      finishGroup(earned - 1);
    } else if (earned > groupingShare || surface.EndsGroup(i)) {
      finishGroup(0);
    }
  });
  if (chosen >= 0) finishGroup(0);
}

}  // namespace engine
