#pragma once

#include "engine/lighting/indirect_light/gi_state.h"

// The buffer's pixels as places to walk between, and what the sample in front says there.
namespace engine {

struct GiPlace {
  int32_t column = 0, row = 0;

  bool operator==(const GiPlace&) const = default;
  GiPlace operator+(const GiPlace& way) const { return {column + way.column, row + way.row}; }
  GiPlace operator*(int32_t count) const { return {column * count, row * count}; }
};

inline GiSample* SampleAt(const GiPlace& place) {
  const uint32_t number = gi.grid.At(place.column, place.row).first;
  return number != 0 ? &gi.samples[number] : nullptr;
}

// It can give light to others.
inline bool HasLight(const GiSample* sample) {
  return sample && (sample->flags & (kGiEvaluated | kGiAccepted));
}

// It takes its light from those around it.
inline bool IsPlain(const GiSample* sample) { return sample && !HasLight(sample); }

// Lets a sample find its own light: `GillEvaluateSample`.
using LookAround = bool (*)(GiSample&);

}  // namespace engine
