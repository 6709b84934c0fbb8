#include "engine/raytracing/tree/bsp_cells.h"

namespace engine {

void CellTree::SumUp() {
  for (uint32_t i = cells.Count(); i-- > 0;) {
    BspCell& cell = cells[i];
    cell.isOpen = cell.kind == BspCell::kWaiting;
    if (cell.kind != BspCell::kParent) continue;
    cell.bounds = cells[cell.first].bounds;
    cell.count = 0;
    for (const uint32_t child : {cell.first, cell.first + 1}) {
      cell.bounds.Include(cells[child].bounds);
      cell.count += cells[child].LeafCount();
      cell.isOpen |= cells[child].isOpen;
    }
  }
}

}  // namespace engine
