#include "engine/lighting/indirect_light/light_lookup.h"

namespace engine {

bool GillBuildFalloffTables() { return true; }
bool GillLookupIrradiance(ShadingSampleRec&, GatheredLight&) { return true; }
float GillSampleWeight(const GiSample&, const GiSample&) { return 0; }

}  // namespace engine
