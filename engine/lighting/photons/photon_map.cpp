#include "engine/lighting/photons/photon_map.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/rounding.h"
#include "engine/scene/control_fields.h"
#include "engine/scene/light_record.h"

namespace engine {

static void ReadSettings(LightPhotonSettings& settings, RecordReader& in) {
  constexpr float kLeastRadius = 0.00001f;
  float thousands = 0;
  auto& [inside, direct, others] = settings.radius;
  in.Fields(settings.flags, thousands, settings.referenceDistance, settings.mostBounces, settings.survival,
            inside, direct, others);
  settings.count = std::max(TruncateToInt(thousands * 1000.0f), 0);
  for (float& radius : settings.radius) radius = std::max(FiniteOrZero(radius), kLeastRadius);
  others = std::max(others, direct);
  if (settings.Has(kPhotonsInFile)) {
    uint32_t reference = 0;
    in.Fields(reference);
    AnioResolveReference(control.file, reference, &settings.file);
  }
  if (settings.Has(kPhotonsThroughWindow))
    in.Fields(settings.window.angle, settings.window.width, settings.window.height);
}

void PhmpReadLightSettings(LightRec& light, RecordReader& in) {
  LightPhotonSettings settings;
  ReadSettings(settings, in);
  if (photonMap.lights.count > int64_t{Photon::kLight} || !photonMap.lights.Append(settings)) {
    return ReportOutOfMemory(FourCC("CTRL"), 50, 12);
  }
  light.photonSettings = int32_t(photonMap.lights.count - 1);
  if (settings.Has(kPhotonsBake)) {
    light.baking =
        settings.Has(kPhotonsBakeFacets) ? LightRec::Baking::inFacets : LightRec::Baking::inVertices;
  }
  frame.needsRayTracer = true;
}

}  // namespace engine
