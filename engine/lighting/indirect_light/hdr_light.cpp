#include "engine/lighting/indirect_light/hdr_light.h"

namespace engine {

bool SetupGlossyCone(GlossyCone&, const GroupRec&, const Vec3&, const Vec3&) { return false; }
bool HdriLight::Reaches(const HdriLightSample&, const Vec3&, const Vec3&) const { return false; }
void HdriLight::Illuminate(const HdriLightSample&, const GlossyCone&, const Vec3&, const Color3&,
                           Color3&) const {}
bool SplitHdriIntoLights(const MapLayerRec&, const GiSettings&, HdriLight* const*, int) { return true; }

}  // namespace engine
