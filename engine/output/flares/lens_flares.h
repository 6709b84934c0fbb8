#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// Lens flares: plug-ins draw them into two pictures of the frame's size, one that lies between objects and
// the background, and one that shines over everything. Errors carry the tag 'LENS'.
namespace engine {

struct LightRec;

// Two pictures at most, for as long as the frame lasts: a plug-in needs a whole one in any case. Their words
// are those of the plug-ins, 0xAARRGGBB. Null where nothing shines.
struct FlarePictures {
  const uint32_t* behindObjects = nullptr;
  const uint32_t* overAll = nullptr;
};
inline FlarePictures flarePictures;

void LensSetupFlares();  // finds out how strong each one is, before groups are read that may hide it
void RenderFlares();     // both pictures, before the first band

// What the light's plug-in adds to a picture.
void LensRunFlarePlugin(LightRec& light, uint32_t* picture);

// Behind the objects at a pixel; alpha 0 where nothing shines.
ColorARGB FlareBehindObjects(int32_t x, int32_t y);

inline bool HasFlaresOverAll() { return flarePictures.overAll; }

// Adds the flares over everything to finished rows: in spite of its name, not those behind the objects.
void LensCompositeBackgroundFlare(uint32_t** rows, const Rect& rect);

}  // namespace engine
