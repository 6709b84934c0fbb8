#include "engine/lighting/caustics/caustic_map.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <tuple>
#include <utility>

#include "common/four_char_code.h"
#include "engine/lighting/caustics/light_lattice.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/long_sorting.h"

namespace engine {

void ReportNoMemoryForCaustics(uint64_t size) { ReportOutOfMemory(FourCC("RAYT"), 10, size); }

// ---- Photons ----

static bool AddPhoton(CausticMap& map, const Point& place, const Color3& light) {
  const CausticPhoton photon{Vec3Of(place), light};
  if (!map.photons.Append(photon)) return false;
  map.box.Include(PointFromVec3(photon.place));
  return true;
}

static bool IsLinked(const GroupRec& group, const CausticMap& map) {
  const CausticMapListEntry* link = group.causticMaps;
  while (link && link->map != &map) link = link->next;
  return link;
}

void CausticDeposit(CausticMap& map, const Point& place, const Color3& light, GroupRec& group) {
  if (!AddPhoton(map, place, light)) {
    return ReportNoMemoryForCaustics(uint64_t(map.photons.count) * sizeof(CausticPhoton));
  }
  if (IsLinked(group, map)) return;
  auto* link = EngineNew<CausticMapListEntry>();
  if (!link) return ReportNoMemoryForCaustics(sizeof(CausticMapListEntry));
  *link = {&map, group.causticMaps};
  group.causticMaps = link;
}

// ---- Cells ----

// Those that are too far away for the bits of a key share the last one, and stay beside their neighbours.
constexpr int kCellBits = 21;
constexpr int64_t kLastCell = (int64_t{1} << kCellBits) - 1;

static int64_t CellOn(const CausticMap& map, double Point::*axis, const Point& place) {
  return int64_t(std::clamp((place.*axis - map.box.minimum.*axis) / map.radius + 1, 0.0, double(kLastCell)));
}

// The keys of two steps add up.
static uint64_t KeyOf(int64_t x, int64_t y, int64_t z) {
  return (uint64_t(x) << 2 * kCellBits) + (uint64_t(y) << kCellBits) + uint64_t(z);
}

static uint64_t KeyAt(const CausticMap& map, const Vec3& place) {
  const Point point = PointFromVec3(place);
  return KeyOf(CellOn(map, &Point::x, point), CellOn(map, &Point::y, point), CellOn(map, &Point::z, point));
}

// First a cell for each photon, which is quicker to sort.
static bool SortKeys(CausticMap& map) {
  const auto& [photons, cells] = std::tie(map.photons, map.cells);
  if (!photons.Reserve(photons.count) || !cells.Reserve(photons.count + 1)) return false;
  cells.count = photons.count;
  for (int64_t i = 0; i < cells.count && CheckHostNowAndThen(i); ++i) {
    cells[i] = {KeyAt(map, photons[i].place), i};
  }
  const auto isBefore = [](const CausticCell& a, const CausticCell& b) { return a.key < b.key; };
  return SortWithTurns(cells.count, isBefore, [&](auto compare) { std::ranges::sort(cells, compare); });
}

// Each to its cell, which tells where it was, and then where the one went that was there.
static void MovePhotons(CausticMap& map) {
  const auto& [photons, cells] = std::tie(map.photons, map.cells);
  for (int64_t i = 0; i < cells.count && CheckHostNowAndThen(i); ++i) {
    int64_t& place = cells[i].first;
    while (place < i) place = cells[place].first;
    std::swap(photons[i], photons[place]);
  }
}

static bool JoinCells(CausticMap& map) {
  GrowArray<CausticCell>& cells = map.cells;
  int64_t count = 0;
  for (int64_t i = 0; i < cells.count && CheckHostNowAndThen(i); ++i) {
    if (count == 0 || cells[count - 1].key != cells[i].key) cells[count++] = {cells[i].key, i};
  }
  cells[count++] = {UINT64_MAX, map.photons.count};
  return cells.Reserve(cells.count = count);
}

// Most places have no photons near them, which one bit tells without a search.
struct BitPlace {
  int64_t word;
  uint64_t mask;
};

static BitPlace BitOf(const CausticMap& map, uint64_t key) {
  const uint64_t scattered = key * 0x9E3779B97F4A7C15 >> 32;
  return {int64_t(scattered >> 6) & (map.surroundings.count - 1), uint64_t{1} << (scattered & 63)};
}

static bool MarkSurroundings(CausticMap& map) {
  const auto words = int64_t(std::bit_ceil(uint64_t(map.cells.count)));
  if (!map.surroundings.Reserve(words)) return false;
  map.surroundings.count = words;
  std::ranges::fill(map.surroundings, 0);
  for (int64_t i = 0; i < map.cells.count && CheckHostNowAndThen(i); ++i) {
    const CausticCell& cell = map.cells[i];
    for (const int x : {-1, 0, 1}) {
      for (const int y : {-1, 0, 1}) {
        for (const int z : {-1, 0, 1}) {
          const BitPlace bit = BitOf(map, cell.key + KeyOf(x, y, z));
          map.surroundings[bit.word] |= bit.mask;
        }
      }
    }
  }
  return true;
}

static bool HasSurroundings(const CausticMap& map, uint64_t key) {
  const BitPlace bit = BitOf(map, key);
  return map.surroundings[bit.word] & bit.mask;
}

static bool SortMap(CausticMap& map) {
  if (!SortKeys(map)) return false;
  MovePhotons(map);
  return JoinCells(map) && MarkSurroundings(map);
}

void CausticIndexMap(CausticMap& map) {
  map.reach = map.box;
  map.reach.Grow({map.radius, map.radius, map.radius});
  if (!SortMap(map)) ReportNoMemoryForCaustics(HeapLastRefused());
}

// ---- Light ----

// First finds those within the radius, without a branch that no processor could foresee.
static void AddPhotons(const CausticMap& map, const CausticPhoton* photon, const CausticPhoton* end,
                       const Vec3& place, Color3& sum) {
  constexpr int64_t kMost = 64;
  struct {
    const CausticPhoton* photon;
    float square;
  } found[kMost];
  const auto squares = float(1 / (map.radius * map.radius));
  while (photon < end) {
    int count = 0;
    for (const CausticPhoton* const stop = photon + std::min(end - photon, kMost); photon < stop; ++photon) {
      const float x = photon->place.x - place.x, y = photon->place.y - place.y, z = photon->place.z - place.z;
      found[count] = {photon, (x * x + y * y + z * z) * squares};
      count += found[count].square < 1;
    }
    for (int i = 0; i < count; ++i) sum += found[i].photon->light * float(map.bell->At(found[i].square));
  }
}

Color3 CausticMap::SumAround(const Point& place) const {
  Color3 sum;
  const int64_t x = CellOn(*this, &Point::x, place), y = CellOn(*this, &Point::y, place),
                z = CellOn(*this, &Point::z, place);
  if (!HasSurroundings(*this, KeyOf(x, y, z))) return sum;
  const auto before = [](int64_t cell) { return std::max<int64_t>(cell - 1, 0); };
  const auto behind = [](int64_t cell) { return std::min(cell + 1, kLastCell); };
  const Vec3 middle = Vec3Of(place);
  const CausticCell* cell = cells.begin();
  for (int64_t i = before(x); i <= behind(x); ++i) {
    for (int64_t j = before(y); j <= behind(y); ++j) {
      const uint64_t last = KeyOf(i, j, behind(z));
      cell = std::lower_bound(cell, cells.end(), KeyOf(i, j, before(z)),
                              [](const CausticCell& each, uint64_t key) { return each.key < key; });
      const int64_t first = cell->first;
      while (cell->key <= last) ++cell;
      AddPhotons(*this, photons.begin() + first, photons.begin() + cell->first, middle, sum);
    }
  }
  return sum;
}

static float Shaped(float light, float exponent) {
  if (!(light > 0)) return 0;
  return exponent == 1 ? light : CurvePower(light, exponent);
}

Color3 CausticMapLookup(const CausticMap& map, const Point& place) {
  const Color3 light = map.SumAround(place) * float(1 / map.evenSum);
  const auto shaped = [&](float part) { return Shaped(part, map.exponent); };
  return Color3{shaped(light.red), shaped(light.green), shaped(light.blue)} * map.strength;
}

// ---- A new map ----

// Photons at a distance of 1. False without memory.
static bool FillField(CausticMap& field) {
  const auto side = int64_t(4 * field.radius + 1);
  for (int64_t row = 0; row < side; ++row) {
    for (int64_t column = 0; column < side; ++column) {
      const LatticePlace place = PlaceInSquare(column, row);
      const Point middle{place.x - 2 * field.radius, place.y - 2 * field.radius, 0};
      if (!AddPhoton(field, middle, {1, 1, 1})) return false;
    }
  }
  return SortMap(field);
}

// Between the mean and the highest sum that places find.
static double MeasuredSum(const CausticMap& field) {
  constexpr int kPlaces = 2000;
  RandomSteps steps{819};
  double total = 0, highest = 0;
  for (int i = 0; i < kPlaces; ++i) {
    const double y = steps.Offset() * field.radius, x = steps.Offset() * field.radius;
    const double sum = field.SumAround({x, y, 0}).red;
    total += sum;
    highest = std::max(highest, sum);
  }
  return (total / kPlaces + highest) / 2;
}

static double EvenSum(double radius, const BellCurve& bell) {
  constexpr double kBellMean = 0.34674;  // over a disc
  constexpr double kWide = 30;           // where hardly any place differs from the mean
  const double mean = kBellMean * std::numbers::pi * radius * radius;
  if (radius > kWide) return mean;
  CausticMap field;
  field.bell = &bell;
  field.radius = radius;
  const bool isFilled = FillField(field);
  if (!isFilled) ReportNoMemoryForCaustics(HeapLastRefused());
  const double sum = isFilled ? MeasuredSum(field) : mean;
  field.photons.Free();
  field.cells.Free();
  field.surroundings.Free();
  return sum;
}

// Many groups may be of one material.
static double EvenSumLike(const GrowArray<CausticMap*>& others, double radius, double spacing,
                          const BellCurve& bell) {
  const auto* const alike =
      std::ranges::find(others, radius * spacing, [](const CausticMap* map) { return map->radius; });
  return alike != others.end() ? (*alike)->evenSum : EvenSum(radius, bell);
}

CausticMap* CausticMakeMap(const LightRec& light, const GroupRec& source, CausticMap::Kind kind,
                           double spacing, const BellCurve& bell, const GrowArray<CausticMap*>& others) {
  auto* map = EngineNew<CausticMap>();
  if (!map) {
    ReportNoMemoryForCaustics(sizeof(CausticMap));
    return nullptr;
  }
  const MaterialRec::Caustic& caustic = source.material.*kind;
  const double radius = std::max(1.0, 20 * caustic.spread / std::numbers::pi);  // in spacings
  map->light = &light;
  map->kind = kind;
  map->strength = caustic.source;
  map->exponent = caustic.exponent;
  map->bell = &bell;
  map->radius = radius * spacing;
  map->evenSum = EvenSumLike(others, radius, spacing, bell);
  return map;
}

}  // namespace engine
