#include <algorithm>
#include <array>
#include <numeric>
#include <span>

#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/tree/bsp_layout.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/raytracing/tree/cell_merging.h"
#include "engine/raytracing/tree/facet_parts.h"
#include "engine/raytracing/tree/leaf_sketches.h"
#include "engine/raytracing/tree/split_choice.h"
#include "engine/raytracing/tree/split_limit.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/surface_passes.h"

namespace engine {
namespace {

constexpr uint32_t kLeafLimit = 8;  // facets that are not worth a split
constexpr uint64_t kReferencesPerFacet = 10;

// A leaf that may yet be split.
struct OpenLeaf {
  SpaceBox box;
  FacetList facets;
  uint32_t cell = 0;  // its place in the tree
  uint32_t level = 0;
  uint32_t depth = 0;  // the levels above that it took to divide facets
  // For the last splits above it, the latest first: the facets on each side where both got as many, else 0.
  std::array<uint32_t, 7> evenCounts = {};
  // How often facets would stand in lists if the splits of all others had divided them as badly.
  double copies = 1;

  uint16_t Crowding() const { return SplitLimit::CrowdingOf(facets.count, depth); }
};

template <class Visit>
void ForEachTraceableFacet(Visit visit) {
  for (GroupRec* group = groups.first; group; group = group->next) {
    ForEachRecord<FacetRec>(group->facets,
                            [&](FacetRec& facet) { return facet.VertexCount() < 3 || visit(facet); });
  }
}

// Parts of the scene that fit into the processor's cache.
struct Regions {
  GrowingArray<OpenLeaf> leaves;
  GrowingArray<uint32_t> lists;
  uint32_t cellsAbove = 0;
  uint32_t begun = 0;
  uint64_t comingFacets = 0;  // in those that have not begun

  void Add(const OpenLeaf& leaf, FacetNumbers facets) {
    const FacetList list{lists.Count(), leaf.facets.count};
    for (const uint32_t facet : facets) lists.Append(facet);
    leaves[leaves.Append(leaf)].facets = list;
  }

  // Neighbours are far from each other in this order.
  const OpenLeaf& InTurn(uint32_t turn) const {
    const uint64_t count = leaves.Count();
    uint64_t step = count * 618 / 1000 + 1;
    while (std::gcd(step, count) > 1) ++step;
    return leaves[uint32_t(turn * step % count)];
  }

  uint32_t MostFacets() const {
    uint32_t most = 0;
    for (uint32_t i = 0; i < leaves.Count(); ++i) most = std::max(most, leaves[i].facets.count);
    return most;
  }
};

class Builder {
 public:
  explicit Builder(uint64_t facetCount) : facetCount(facetCount) {}
  void Build();

 private:
  FacetNumbers FacetsOf(const OpenLeaf& leaf) const {
    return {&waitingLists[leaf.facets.first], leaf.facets.count};
  }
  void FindParts(FacetNumbers facets, const SpaceBox& cell);
  void DivideFacets(const OpenLeaf& leaf, const Split& split, FacetList (&halves)[2]);
  void Wait(const OpenLeaf& leaf);
  void CloseLeaf(const OpenLeaf& leaf);
  void SplitLeaf(const OpenLeaf& leaf);
  void TakeBackSplits();
  bool MakeRoom(const OpenLeaf& leaf);
  template <class IsEnough>
  bool SplitWaiting(IsEnough isEnough, void (Builder::*end)(const OpenLeaf&));
  void KeepRegion(const OpenLeaf& leaf);
  bool BeginRegions();
  void SplitRegions();
  void SplitAll();
  bool AllocateAll();
  void CollectFacets();

  const uint64_t facetCount;
  CellTree tree;
  GrowingArray<SpaceBox> boxes;         // by the facets' numbers
  GrowingArray<uint32_t> waitingLists;  // depth first, the one at the end is the next
  OpenLeaf waiting[kBspDepth + 2];
  uint32_t waitingCount = 0;
  Regions regions;
  GrowingArray<uint32_t>* endedLists = &regions.lists;  // where a list goes when its leaf waits no more
  SplitLimit limit;
  uint32_t mergedBelow = 0;     // how crowded cells had to be when splits were last taken back
  SpaceBox parts[kFacetBatch];  // of the facets of a batch
  ProgressMeter meter;
};

// Splits that divide nothing are given up after some levels, and those of a few facets around one corner
// sooner.
bool IsWorthSplit(const OpenLeaf& leaf) {
  constexpr uint32_t kMostDepth = 48, kFew = 16;
  const uint32_t most = leaf.facets.count > kFew ? kBspDepth : kMostDepth;
  if (leaf.depth >= kMostDepth || leaf.level >= most) return false;
  return leaf.evenCounts.front() == 0 || leaf.evenCounts.front() != leaf.evenCounts.back();
}

void Builder::FindParts(FacetNumbers facets, const SpaceBox& cell) {
  const FacetRec* records[kFacetBatch];
  for (size_t i = 0; i < facets.size(); ++i) records[i] = FacetOfRef(tree.facets[facets[i]]);
  PartsOfFacets({records, facets.size()}, cell, parts);
}

// The half below the plane stays where the list was, the other one goes to the end of all lists. No branch
// depends on a facet, since none could be foreseen.
void Builder::DivideFacets(const OpenLeaf& leaf, const Split& split, FacetList (&halves)[2]) {
  enum Side : uint8_t { kLow = 1, kHigh = 2, kBoth = kLow | kHigh };
  const auto sidesOf = [axis = split.axis, position = split.position](const SpaceBox& box) {
    return Side((box.minimum.*axis <= position) * kLow | (box.maximum.*axis >= position) * kHigh);
  };
  const uint32_t start = leaf.facets.first, highStart = waitingLists.Count();
  uint32_t low = start, high = highStart;
  ForEachBatch(FacetsOf(leaf), [&](FacetNumbers batch) {
    // Of those whose box lies on both sides, the part within the cell decides.
    Side sides[kFacetBatch];
    uint32_t places[kFacetBatch], crossing[kFacetBatch], crossingCount = 0;
    for (uint32_t i = 0; i < batch.size(); ++i) {
      sides[i] = sidesOf(boxes[batch[i]]);
      places[crossingCount] = i;
      crossing[crossingCount] = batch[i];
      crossingCount += sides[i] == kBoth;
    }
    FindParts({crossing, crossingCount}, leaf.box);
    for (uint32_t i = 0; i < crossingCount; ++i)
      sides[places[i]] = parts[i].IsEmpty() ? kBoth : sidesOf(parts[i]);

    for (uint32_t i = 0; i < batch.size(); ++i) {
      waitingLists[low] = waitingLists[high] = batch[i];
      low += sides[i] & kLow;
      high += sides[i] != kLow;
    }
    return true;
  });
  // Else the way down to a thing that is small beside the scene would take a list of all its facets a level.
  uint32_t* const lists = &waitingLists[0];
  if (low < highStart) std::copy(lists + highStart, lists + high, lists + low);
  halves[0] = {start, low - start};
  halves[1] = {low, high - highStart};
  waitingLists.SetCount(low + halves[1].count);
}

void Builder::Wait(const OpenLeaf& leaf) {
  tree.cells[leaf.cell].first = waitingCount;
  waiting[waitingCount++] = leaf;
}

// Puts it into the tree, shrunk to what it holds, while its facets are still in the processor's cache.
void Builder::CloseLeaf(const OpenLeaf& leaf) {
  SpaceBox used;
  const uint32_t first = tree.lists.Count();
  ForEachBatch(FacetsOf(leaf), [&](FacetNumbers batch) {
    FindParts(batch, leaf.box);
    for (uint32_t i = 0; i < batch.size(); ++i) {
      // Rounding may have put a facet into the wrong cell.
      used.Include(parts[i].IsEmpty() ? boxes[batch[i]] : parts[i]);
      tree.lists.Append(batch[i]);
    }
    return true;
  });
  tree.cells[leaf.cell] = {
      .bounds = CellBounds::Around(used), .first = first, .count = leaf.facets.count, .kind = BspCell::kLeaf};
}

// On the way from the horizon down to a thing nearly all facets stay together for many levels. These don't
// count: the thing needs its own.
uint32_t DepthBelow(const OpenLeaf& leaf, uint32_t childCount) {
  constexpr uint64_t kMany = 64;
  const uint64_t count = leaf.facets.count;
  return leaf.depth + (count < kMany || childCount * uint64_t{16} < count * 15);
}

// A leaf with facets on one side only becomes smaller and keeps its place in the tree.
void Builder::SplitLeaf(const OpenLeaf& leaf) {
  const Split split = ChooseSplit(FacetsOf(leaf), &boxes[0], leaf.box);
  FacetList halves[2];
  if (split.fullSide < 0)
    DivideFacets(leaf, split, halves);
  else
    halves[split.fullSide] = leaf.facets;

  const bool isParent = halves[0].count > 0 && halves[1].count > 0;
  const uint32_t children = tree.cells.Count();
  if (isParent) {
    tree.cells[leaf.cell] = {.first = children, .crowding = leaf.Crowding(), .kind = BspCell::kParent};
    tree.cells.Append({});
    tree.cells.Append({});
    limit.AddSplit(leaf.Crowding(), halves[0].count + halves[1].count - leaf.facets.count);
  }
  for (uint32_t side = 0; side < 2; ++side) {
    if (halves[side].count == 0) continue;
    OpenLeaf child{leaf.box, halves[side], isParent ? children + side : leaf.cell, leaf.level + 1,
                   DepthBelow(leaf, halves[side].count)};
    Point& border = side == 0 ? child.box.maximum : child.box.minimum;
    border.*split.axis = split.position;
    child.box.Grow({kCellMargin, kCellMargin, kCellMargin});
    child.copies = leaf.copies * (halves[0].count + halves[1].count) / leaf.facets.count;
    child.evenCounts[0] = halves[0].count == halves[1].count ? halves[0].count : 0;
    std::copy(leaf.evenCounts.begin(), leaf.evenCounts.end() - 1, child.evenCounts.begin() + 1);
    Wait(child);
  }
}

void Builder::TakeBackSplits() {
  mergedBelow = limit.Least();
  CellMerger merger(tree, mergedBelow, regions.cellsAbove,
                    [&](uint32_t place, uint32_t cell) { waiting[place].cell = cell; });
  for (uint32_t i = 0; i < regions.begun; ++i) merger.MoveBelow(regions.InTurn(i).cell);
  merger.Finish();
}

// For the two halves of a leaf, and for all leaves once they wait no more. When memory ends, splits that
// matter less give theirs back.
bool Builder::MakeRoom(const OpenLeaf& leaf) {
  const uint64_t added = leaf.facets.count;
  while (!tree.cells.MakeRoom(2) || !waitingLists.MakeRoom(added) ||
         !endedLists->MakeRoom(waitingLists.Count() + added + regions.comingFacets) ||
         !regions.leaves.MakeRoom(waitingCount + 1)) {
    if (regions.begun == 0) return false;
    if (mergedBelow == limit.Least()) limit.Tighten();
    TakeBackSplits();
    if (!limit.Allows(leaf.Crowding())) return false;
  }
  return true;
}

// Splits what waits, a leaf with all its parts after the other, and ends each leaf that is split enough.
// False when the run stops.
template <class IsEnough>
bool Builder::SplitWaiting(IsEnough isEnough, void (Builder::*end)(const OpenLeaf&)) {
  while (waitingCount > 0) {
    const OpenLeaf& last = waiting[waitingCount - 1];
    waitingLists.SetCount(last.facets.first + last.facets.count);
    const bool isSplit =
        !isEnough(last) && IsWorthSplit(last) && limit.Allows(last.Crowding()) && MakeRoom(last);
    const OpenLeaf leaf = waiting[--waitingCount];
    isSplit ? SplitLeaf(leaf) : (this->*end)(leaf);
    meter.done = limit.References() * 100 / facetCount;
    if (!ProgressMeterAdd(meter, 0)) return false;
  }
  return true;
}

void Builder::KeepRegion(const OpenLeaf& leaf) { regions.Add(leaf, FacetsOf(leaf)); }

// From now on leaves that wait no more are those of the tree. Their lists go where those of the whole scene
// have been.
bool Builder::BeginRegions() {
  const uint64_t listed = regions.comingFacets = regions.lists.Count();
  tree.lists.Swap(waitingLists);
  tree.lists.SetCount(0);
  endedLists = &tree.lists;
  regions.cellsAbove = tree.cells.Count();
  limit.Settle();
  return tree.lists.Reserve(listed) && waitingLists.Reserve(regions.MostFacets());
}

void Builder::SplitRegions() {
  if (!BeginRegions()) return RaytReportNoMemory(regions.comingFacets * sizeof(uint32_t));
  const uint64_t listed = regions.comingFacets;
  while (regions.begun < regions.leaves.Count()) {
    OpenLeaf region = regions.InTurn(regions.begun++);
    waitingLists.SetCount(0);
    for (uint32_t i = 0; i < region.facets.count; ++i) {
      waitingLists.Append(regions.lists[region.facets.first + i]);
    }
    region.facets.first = 0;
    regions.comingFacets -= region.facets.count;
    if (regions.comingFacets == 0) regions.lists.Free();
    limit.SetShare(1 - double(regions.comingFacets) / double(listed));
    Wait(region);
    const auto isSmall = [](const OpenLeaf& leaf) { return leaf.facets.count <= kLeafLimit; };
    if (!SplitWaiting(isSmall, &Builder::CloseLeaf)) return;
  }
  if (mergedBelow < limit.Least()) TakeBackSplits();
}

// Halves of what lies beyond would not come down to the things that rays see.
SpaceBox WithinReach(SpaceBox box) {
  for (Point* corner : {&box.minimum, &box.maximum}) {
    for (const auto axis : kCoordinates)
      corner->*axis = std::clamp(corner->*axis, double{-kBspReach}, double{kBspReach});
  }
  return box;
}

// Each region is split to the end before the next. Regions from everywhere take turns, so that the first ones
// tell how crowded a cell has to be in all of them.
//
// The splits above them are never taken back. So there are none where most planes only copy facets into both
// halves, and none with little memory.
void Builder::SplitAll() {
  constexpr uint64_t kRegions = 512, kSmallest = 256, kMemoryPerFacet = 64;
  constexpr double kMostCopies = 2;
  for (uint32_t i = 0; i < facetCount; ++i) waitingLists.Append(i);
  tree.cells.Append({});
  Wait({.box = WithinReach(bsp.box), .facets = {0, uint32_t(facetCount)}});
  const bool hasRegions = HeapFreeBudget() > facetCount * kMemoryPerFacet;
  const uint64_t enough = hasRegions ? std::max(facetCount / kRegions, kSmallest) : facetCount;
  const auto isRegion = [&](const OpenLeaf& leaf) {
    return leaf.facets.count <= enough || leaf.copies >= kMostCopies;
  };
  if (SplitWaiting(isRegion, &Builder::KeepRegion)) SplitRegions();
}

// ---- The whole tree ----

bool Builder::AllocateAll() {
  if (!boxes.Reserve(facetCount) || !tree.facets.Reserve(facetCount) || !waitingLists.Reserve(facetCount) ||
      !regions.lists.Reserve(facetCount) || !regions.leaves.Reserve(1) || !tree.cells.Reserve(1)) {
    return false;
  }
  limit = SplitLimit((kReferencesPerFacet - 1) * facetCount, HeapFreeBudget());

  // To grow step by step takes longer than the splitting itself.
  const uint64_t listed = facetCount * 7, cells = facetCount * 2;
  const bool isPlenty = listed * sizeof(uint32_t) + cells * sizeof(BspCell) < HeapFreeBudget() / 2;
  return !isPlenty || (waitingLists.Reserve(listed) && tree.cells.Reserve(cells));
}

void Builder::CollectFacets() {
  const uint32_t step = uint32_t(facetCount / 100) + 1;
  ForEachTraceableFacet([&](FacetRec& facet) {
    boxes.Append(BoxOf(ShapeOf(facet)));
    tree.facets.Append(facet.self | uint32_t(facet.VertexCount() > 3));
    return boxes.Count() % step != 0 || ProgressMeterAdd(meter, 1);
  });
}

// With less room for splits, each ray would meet nearly all facets, and the frame hardly end.
uint64_t MemoryOfSplits(uint64_t facetCount) {
  constexpr uint64_t kFewFacets = 1000, kMemoryPerFacet = 16;
  return facetCount > kFewFacets ? facetCount * kMemoryPerFacet : 0;
}

void Builder::Build() {
  constexpr uint64_t kMemoryPerFacet = sizeof(SpaceBox) + sizeof(FacetRef) + 2 * sizeof(uint32_t);
  const uint64_t forSplits = MemoryOfSplits(facetCount);
  if (!AllocateAll() || HeapFreeBudget() < forSplits)
    return RaytReportNoMemory(facetCount * kMemoryPerFacet + forSplits);
  ProgressMeterBegin(meter, "Building BSP", "", 1000, 1000);
  CollectFacets();
  if (!errors.AbortFlag) SplitAll();
  boxes.Free();
  waitingLists.Free();
  regions.lists.Free();
  while (!errors.AbortFlag && !LayOutBsp(tree)) {
    if (tree.cells.Count() == regions.cellsAbove) return RaytReportNoMemory(facetCount * sizeof(FacetRef));
    limit.Tighten();
    TakeBackSplits();
  }
}

}  // namespace

void RaytBuildBsp() {
  ForgetBsp();
  bsp.box = {rayTracedBounds.minimum, rayTracedBounds.maximum};
  if (bsp.box.IsEmpty()) return;
  Point size = bsp.box.Size();
  bsp.rayLength = PointLength(size) * 1.001;
  bsp.box.Grow(PointScale(size, size, 0.001));

  uint32_t facetCount = 0;
  ForEachTraceableFacet([&](FacetRec&) {
    ++facetCount;
    return CheckHostCallback();
  });
  if (facetCount == 0 || errors.AbortFlag) return;
  Builder(facetCount).Build();
  if (!errors.AbortFlag) SketchLeaves();
  if (errors.AbortFlag) bsp.nodes = nullptr;
}

void ForgetBsp() { bsp = BspTree(); }

double MaximumRayLength() { return bsp.rayLength; }

}  // namespace engine
