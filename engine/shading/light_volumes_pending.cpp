// Neutral until light volumes are built: none is seen.
#include "engine/shading/light_volumes.h"

namespace engine {

bool VolumeLightAlongRay(const LightRec&, const LightVolumeRec&, VolumeRay, float&, Color3&, const Point&,
                         const Point&) {
  return false;
}

}  // namespace engine
