#pragma once

#include <span>

#include "plugins/sdk/plugin_array.h"
#include "plugins/sdk/vectors.h"

namespace plugins {

// Whether two points differ by less than the welder's tolerance on every axis.
bool AreInOnePlace(const Vector3& a, const Vector3& b);

// Finds points in one place. Each joins the first one that was kept within the tolerance on every axis, or is
// kept itself.
class Welder {
 public:
  static constexpr double kTolerance = 0.00001;

  // Answers the number of the kept point: they count from 0, in the order in which they came. Only points of
  // one set join each other.
  uint32_t Join(const Vector3& point, uint32_t set = 0);
  void Join(std::span<const Vector3> points, uint32_t* sets);  // puts the answers in their place
  const Vector3& operator[](uint32_t number) const { return kept[number].point; }
  uint32_t Count() const { return uint32_t(kept.size()); }
  void Reserve(uint32_t count);

 private:
  static constexpr uint32_t kNone = UINT32_MAX;
  struct Kept {
    Vector3 point;
    uint32_t set;
    uint32_t next;  // with the same hash
  };
  void Grow(size_t size);
  struct Place;
  uint32_t Join(const Vector3& point, uint32_t set, const Place& place);
  void Enter(size_t number, uint64_t hash);

  PluginArray<Kept> kept;
  PluginArray<uint32_t> first;  // for each hash, of which there are a power of two
};

}  // namespace plugins
