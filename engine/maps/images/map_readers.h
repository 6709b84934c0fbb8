#pragma once

#include "engine/maps/images/map_storage.h"
#include "engine/maps/texels/hdr_texel.h"

// From the files of a map into its pages. Errors carry the tag 'TRTN'.
namespace engine {

// Each tells whether the file holds a single picture, and not an animation.
bool TrtnReadNativeMap(CachedMapRec& map, FileSpec* file, MapPart part);
bool TrtnReadMapFile(CachedMapRec& map, FileSpec* file, MapPart part, const ToneCurveRec* toneCurve);

}  // namespace engine
