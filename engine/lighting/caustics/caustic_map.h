#pragma once

#include "engine/lighting/bell_curve.h"
#include "engine/raytracing/tree/space_box.h"
#include "engine/runtime/growable_array.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"

namespace engine {

// Light that has landed somewhere.
struct CausticPhoton {
  Vec3 place;
  Color3 light;
};

// Photons in a cube as wide as the search for them. The key is that of its place, so that cubes behind each
// other follow each other.
struct CausticCell {
  uint64_t key;
  int64_t first;
};

// What one light throws through one group, or by it, onto others.
struct CausticMap {
  using Kind = MaterialRec::Caustic MaterialRec::*;

  const LightRec* light = nullptr;
  Kind kind = nullptr;
  float strength = 1, exponent = 1;
  const BellCurve* bell = nullptr;  // how photons count by their distance
  double radius = 0;                // within which they do
  double evenSum = 1;               // of photons that lie as densely as the light sends them
  GrowArray<CausticPhoton> photons;
  GrowArray<CausticCell> cells;      // in the order of their keys, with one more behind them
  GrowArray<uint64_t> surroundings;  // a bit for each cell near photons, and for few others: see BitOf()
  SpaceBox box;                      // around the photons
  SpaceBox reach;                    // and around all that they light

  Color3 SumAround(const Point& place) const;
};

// The maps that have photons on a group.
struct CausticMapListEntry {
  const CausticMap* map = nullptr;
  CausticMapListEntry* next = nullptr;
};

// For rays that one light sends through, or by, one group. It has other maps already. Null without memory.
CausticMap* CausticMakeMap(const LightRec& light, const GroupRec& source, CausticMap::Kind kind,
                           double spacing, const BellCurve& bell, const GrowArray<CausticMap*>& others);

void CausticDeposit(CausticMap& map, const Point& place, const Color3& light, GroupRec& group);
void CausticIndexMap(CausticMap& map);  // once all photons have landed
Color3 CausticMapLookup(const CausticMap& map, const Point& place);

void ReportNoMemoryForCaustics(uint64_t size);

}  // namespace engine
