#pragma once

#include <cstdint>

// Who may take how much memory in a frame, and who gives way.
//
// No frame can do without its scene, the least tree for rays, a band of a few rows, and one page of maps.
// Where one of these finds no room, the frame ends with an error.
//
// All else makes it faster. Each takes what those before it leave, so the last is given up first:
//
//   1. pages for all maps of the frame
//   2. bands of so many rows that few are rendered twice
//   3. splits of the tree, and sketches of its facets
//   4. what neighbouring samples tell each other about rays
//   5. bands that are higher still
//
// Who can't do without more memory later takes it from the control file's pool, then from pages.
namespace engine {

// ---- While the maps are loaded ----

// The budget of their pages: half of what the scene has left, but never less than a tenth of all. Afterwards
// they keep what they fill.
uint64_t MostMemoryOfPages();

// ---- While a ray tracer is made ----

// To be kept free for bands, whose rows take that much for each row of pixels.
uint64_t MemoryOfBands(uint64_t pixelRowSize);

uint64_t MostMemoryOfSketches();

// ---- When a band begins ----

// For up to `rowCount` rows of pixels, which becomes what there is room for. Only the least band takes memory
// from pages; null when that doesn't do.
void* AllocBandRows(uint64_t pixelRowSize, int32_t leastRows, int32_t& rowCount);

// ---- Whenever there is no room ----

bool CacbPurgeHook(uint64_t size);  // of the heaps; whether it freed something

}  // namespace engine
