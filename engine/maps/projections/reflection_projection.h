#pragma once

#include "engine/maps/map_records.h"

namespace engine {

constexpr int32_t kChooseCubeFace = 6;
// Reflects a ray that comes to the point, and projects where it goes; false when it misses the map. For cubes
// the point becomes the direction, from which the face's coordinates follow. Of the ray only the direction
// counts: from an eye at the origin that is the point itself.
bool TrtnProjectReflection(const MapLayerRec& layer, int32_t& face, const Vec3& ray, const Vec3& normal,
                           Vec3& point);
void TrtnCubeFaceCoords(const MapLayerRec& layer, int32_t face, Vec3& direction);

}  // namespace engine
