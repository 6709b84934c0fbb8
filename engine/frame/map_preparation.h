#pragma once

namespace engine {

void RfrmCountMaps();           // orders the groups' maps, and finds out what they need
void RfrmAllocNeighborCells();  // anew, for another raster
void RfrmPrepareMaps();         // loads the images
void RfrmReleaseMaps();         // closes what is open when the frame ends early

}  // namespace engine
