#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "engine/raytracing/tree/bsp_cells.h"
#include "engine/raytracing/tree/bsp_leaf.h"

namespace engine {

// Which cells may be split, as far as references and memory reach: the most crowded for their depth.
//
// How crowded a cell has to be turns out on the way, and some splits are taken back in the end. A cell is
// never more crowded than the one that it was a part of.
class SplitLimit {
 public:
  SplitLimit() = default;
  SplitLimit(uint64_t mostReferences, uint64_t memory) : mostReferences(mostReferences), memory(memory) {}

  // In steps of which 64 make twice as much.
  static uint16_t CrowdingOf(uint32_t facetCount, uint32_t depth) {
    const float crowding = float(facetCount) / float(std::max(depth, 1u));
    return uint16_t((std::bit_cast<uint32_t>(crowding) >> 17) - kLeastBits);
  }

  bool Allows(uint16_t crowding) const { return crowding >= least; }
  uint32_t Least() const { return least; }
  uint64_t References() const { return settled + total.references; }

  // All splits until now stay, whatever comes.
  void Settle() {
    mostReferences -= double(total.references);
    memory -= double(total.Memory());
    settled += total.references;
    total = {};
    std::ranges::fill(splits, Sum());
  }

  // How much of the scene has been split to the end. What that took tells what the rest will take, nearly.
  void SetShare(double seen) { share = std::min(seen + 0.05, 1.0); }

  // A cell has become two, which refer to some facets twice.
  void AddSplit(uint16_t crowding, uint64_t references) {
    splits[crowding].Add({1, references});
    total.Add({1, references});
    while (least < kSteps &&
           (double(total.references) > mostReferences * share || double(total.Memory()) > memory * share))
      Raise();
  }

  // Takes back an eighth of all splits, for there is less memory than it seemed.
  void Tighten() {
    const uint64_t wanted = total.splits - total.splits / 8;
    while (total.splits >= wanted && least < kSteps) Raise();
  }

 private:
  static constexpr uint32_t kLeastBits = std::bit_cast<uint32_t>(1.0f / 16) >> 17, kSteps = 37 * 64;

  struct Sum {
    uint64_t splits = 0, references = 0;

    void Add(const Sum& added) { splits += added.splits, references += added.references; }

    // Of two cells, which become one leaf more and a part of a node, and of a sketch and three lists for each
    // reference. Quadrangles have two sketches. A few splits less cost rays less than facets without any.
    uint64_t Memory() const {
      constexpr uint64_t kSplit = 2 * sizeof(BspCell) + sizeof(BspLeaf) + sizeof(BspNode) / 4;
      constexpr uint64_t kReference = 3 * sizeof(FacetRef) + sizeof(FacetSketch) * 3 / 2;
      return splits * kSplit + references * kReference;
    }
  };

  void Raise() {
    const Sum& last = splits[least++];
    total.splits -= last.splits;
    total.references -= last.references;
  }

  double mostReferences = 0, memory = 0, share = 1;
  uint64_t settled = 0;
  Sum total, splits[kSteps] = {};
  uint32_t least = 0;
};

}  // namespace engine
