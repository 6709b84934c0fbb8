#pragma once

#include <algorithm>
#include <cstring>

#include "engine/raytracing/tree/bsp_cells.h"

namespace engine {

// Takes back splits of cells that were less crowded than others, whose places are needed more.
template <class MoveWaiting>
class CellMerger {
 public:
  // The first cells stay where they are. Calls moveWaiting(place in the queue, new place of the cell) for
  // cells that wait to be split.
  CellMerger(CellTree& tree, uint32_t leastCrowding, uint32_t firstCells, MoveWaiting moveWaiting)
      : tree(tree), leastCrowding(leastCrowding), moveWaiting(moveWaiting), cellCount(firstCells) {
    tree.SumUp();
  }

  // For one of the first cells after the other, in the order in which they were split. So all moves towards
  // the front, and nothing is overwritten before its turn.
  void MoveBelow(uint32_t place) {
    BspCell& cell = tree.cells[place];
    if (cell.kind == BspCell::kWaiting) return moveWaiting(cell.first, place);
    if (cell.kind == BspCell::kParent && !cell.isOpen && cell.crowding < leastCrowding) MakeLeaf(cell);
    if (cell.kind == BspCell::kLeaf) {
      std::memmove(&tree.lists[listed], &tree.lists[cell.first], cell.count * sizeof(uint32_t));
      cell.first = std::exchange(listed, listed + cell.count);
      return;
    }
    const uint32_t children = std::exchange(cellCount, cellCount + 2);
    std::memmove(&tree.cells[children], &tree.cells[cell.first], 2 * sizeof(BspCell));
    cell.first = children;
    MoveBelow(children + 1);
    MoveBelow(children);
  }

  void Finish() {
    tree.cells.SetCount(cellCount);
    tree.lists.SetCount(listed);
  }

 private:
  // The lists of all leaves below a parent lie side by side.
  void MakeLeaf(BspCell& cell) {
    const BspCell *first = &cell, *last = &cell;
    while (first->kind == BspCell::kParent) first = &tree.cells[first->first + 1];
    while (last->kind == BspCell::kParent) last = &tree.cells[last->first];
    uint32_t* const facets = &tree.lists[first->first];
    uint32_t* const end = &tree.lists[last->first] + last->count;
    std::sort(facets, end);
    cell.first = first->first;
    cell.count = uint32_t(std::unique(facets, end) - facets);
    cell.kind = BspCell::kLeaf;
  }

  CellTree& tree;
  const uint32_t leastCrowding;
  MoveWaiting moveWaiting;
  uint32_t cellCount, listed = 0;
};

}  // namespace engine
