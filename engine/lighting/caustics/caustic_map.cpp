#include "engine/lighting/caustics/caustic_map.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/four_char_code.h"
#include "engine/lighting/caustics/light_lattice.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"

namespace engine {

void ReportNoMemoryForCaustics(uint64_t size) { ReportOutOfMemory(FourCC("RAYT"), 10, size); }

// ---- Photons ----

static void Include(CausticMap& map, const Vec3& place) {
  const Point point = PointFromVec3(place);
  for (const auto axis : kCoordinates) {
    const bool isFirst = map.photons.count == 1;
    map.minimum.*axis = isFirst ? point.*axis : std::min(map.minimum.*axis, point.*axis);
    map.maximum.*axis = isFirst ? point.*axis : std::max(map.maximum.*axis, point.*axis);
  }
}

static bool AddPhoton(CausticMap& map, const Point& place, const Color3& light) {
  const CausticPhoton photon{Vec3Of(place), light};
  if (!map.photons.Append(photon)) return false;
  Include(map, photon.place);
  return true;
}

static bool IsLinked(const GroupRec& group, const CausticMap& map) {
  const CausticMapLink* link = group.causticMaps;
  while (link && link->map != &map) link = link->next;
  return link;
}

void CausticMap::Keep(const Point& place, const Color3& arriving, GroupRec& group) {
  if (!AddPhoton(*this, place, arriving)) {
    return ReportNoMemoryForCaustics(uint64_t(photons.count) * sizeof(CausticPhoton));
  }
  if (IsLinked(group, *this)) return;
  auto* link = EngineNew<CausticMapLink>();
  if (!link) return ReportNoMemoryForCaustics(sizeof(CausticMapLink));
  *link = {this, group.causticMaps};
  group.causticMaps = link;
}

// ---- Cells ----

// Those that are too far away for the bits of a key share the last one, and stay beside their neighbours.
constexpr int kCellBits = 21;
constexpr int64_t kLastCell = (int64_t{1} << kCellBits) - 1;

static int64_t CellOn(const CausticMap& map, double Point::*axis, const Point& place) {
  return int64_t(std::clamp((place.*axis - map.minimum.*axis) / map.radius + 1, 0.0, double(kLastCell)));
}

static uint64_t KeyOf(int64_t x, int64_t y, int64_t z) {
  return uint64_t(x) << 2 * kCellBits | uint64_t(y) << kCellBits | uint64_t(z);
}

static uint64_t KeyAt(const CausticMap& map, const Vec3& place) {
  const Point point = PointFromVec3(place);
  return KeyOf(CellOn(map, &Point::x, point), CellOn(map, &Point::y, point), CellOn(map, &Point::z, point));
}

struct KeyedPhoton {
  uint64_t key;
  CausticPhoton photon;
};

static bool SortPhotons(CausticMap& map) {
  GrowArray<KeyedPhoton> keyed;
  if (!keyed.Reserve(map.photons.count)) return false;
  for (const CausticPhoton& photon : map.photons) keyed.Append({KeyAt(map, photon.place), photon});
  std::sort(keyed.begin(), keyed.end(),
            [](const KeyedPhoton& a, const KeyedPhoton& b) { return a.key < b.key; });
  std::transform(keyed.begin(), keyed.end(), map.photons.begin(),
                 [](const KeyedPhoton& each) { return each.photon; });
  keyed.Free();
  return true;
}

static bool FindCells(CausticMap& map) {
  for (int64_t i = 0; i < map.photons.count; ++i) {
    const uint64_t key = KeyAt(map, map.photons[i].place);
    if (i > 0 && map.cells[map.cells.count - 1].key == key) continue;
    if (!map.cells.Append({key, i})) return false;
  }
  return map.cells.Append({UINT64_MAX, map.photons.count});
}

static bool SortMap(CausticMap& map) { return SortPhotons(map) && FindCells(map); }

void CausticMap::Sort() {
  if (!SortMap(*this)) ReportNoMemoryForCaustics(uint64_t(photons.count) * sizeof(KeyedPhoton));
}

// ---- Light ----

static bool IsNear(const CausticMap& map, const Point& place) {
  return std::ranges::all_of(kCoordinates, [&](const auto axis) {
    return place.*axis >= map.minimum.*axis - map.radius && place.*axis <= map.maximum.*axis + map.radius;
  });
}

static void AddPhotons(const CausticMap& map, const CausticPhoton* photon, const CausticPhoton* end,
                       const Vec3& place, Color3& sum) {
  const auto squares = float(1 / (map.radius * map.radius));
  for (; photon < end; ++photon) {
    const float x = photon->place.x - place.x, y = photon->place.y - place.y, z = photon->place.z - place.z;
    const float square = (x * x + y * y + z * z) * squares;
    if (square < 1) sum += photon->light * float(map.bell->At(square));
  }
}

Color3 CausticMap::SumAround(const Point& place) const {
  Color3 sum;
  if (!IsNear(*this, place)) return sum;
  const int64_t x = CellOn(*this, &Point::x, place), y = CellOn(*this, &Point::y, place),
                z = CellOn(*this, &Point::z, place);
  const auto before = [](int64_t cell) { return std::max<int64_t>(cell - 1, 0); };
  const auto behind = [](int64_t cell) { return std::min(cell + 1, kLastCell); };
  const Vec3 middle = Vec3Of(place);
  const Cell* cell = cells.begin();
  for (int64_t i = before(x); i <= behind(x); ++i) {
    for (int64_t j = before(y); j <= behind(y); ++j) {
      const uint64_t last = KeyOf(i, j, behind(z));
      cell = std::lower_bound(cell, cells.end(), KeyOf(i, j, before(z)),
                              [](const Cell& each, uint64_t key) { return each.key < key; });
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

Color3 CausticMap::LightAt(const Point& place) const {
  const Color3 light = SumAround(place) * float(1 / evenSum);
  return Color3{Shaped(light.red, exponent), Shaped(light.green, exponent), Shaped(light.blue, exponent)} *
         strength;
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
  if (!isFilled) ReportNoMemoryForCaustics(uint64_t(field.photons.count) * sizeof(KeyedPhoton));
  const double sum = isFilled ? MeasuredSum(field) : mean;
  field.photons.Free();
  field.cells.Free();
  return sum;
}

CausticMap* NewCausticMap(const LightRec& light, const GroupRec& source, CausticMap::Kind kind,
                          double spacing, const BellCurve& bell) {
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
  map->evenSum = EvenSum(radius, bell);
  return map;
}

}  // namespace engine
