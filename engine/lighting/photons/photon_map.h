#pragma once

#include "engine/lighting/photons/photon.h"
#include "engine/lighting/photons/photon_window.h"
#include "engine/runtime/growable_array.h"

// Lights can send photons into the scene before it is rendered. Where they have landed tells how much light
// arrives around a place, over other surfaces too. A light may also bake what its photons tell into the
// surfaces, and forget the photons.
namespace engine {

struct FileSpec;
struct LightRec;
class RecordReader;

// As stored.
enum PhotonFlag : uint32_t {
  kPhotonsInRays = 1u << 1,         // show in what rays hit,
  kPhotonsInView = 1u << 2,         // and everywhere. Indirect light sees them in any case
  kPhotonsInFile = 1u << 4,         // that later frames take them from
  kPhotonsThroughWindow = 1u << 5,  // shine through a rectangle only
  kPhotonsAreDirect = 1u << 6,      // stay where they land first too: nothing else lights that place
  kPhotonsAskSurface = 1u << 7,     // how likely they travel on
  kPhotonsNeedFile = 1u << 8,       // which must belong to the light as it is
  kPhotonsBake = 1u << 10,
  kPhotonsBakeFacets = 1u << 11,  // more finely than at the vertices
};

// How a light sends photons, and how wide a place looks for them.
struct LightPhotonSettings {
  enum Range { forIndirectLight, ofDirectPhotons, ofOtherPhotons, kRanges };

  const LightRec* light = nullptr;  // null when the frame has none of it
  FileSpec* file = nullptr;
  uint32_t flags = 0;           // PhotonFlag
  int32_t count = 0;            // of photons sent
  float referenceDistance = 0;  // at which they lie as densely as the estimates expect
  int32_t mostBounces = 0;
  float survival = 0;  // chance to travel on from a surface
  float radius[kRanges] = {};
  PhotonWindow window;

  bool Has(uint32_t flag) const { return flags & flag; }
};

struct PhotonMap {
  GrowArray<LightPhotonSettings> lights;
  GrowArray<Photon> photons;  // that have landed; of a light that bakes only until it has
  float saturation = 1;       // below 1, photons take less of the colours of surfaces

  // All lights that bake share their places, and so what can see them.
  uint32_t bakedFlags = 0;  // kPhotonsInRays, kPhotonsInView
  bool isBuilt = false;
};
inline PhotonMap photonMap;

// The light's record in the control file.
void PhmpReadLightSettings(LightRec& light, RecordReader& in);

}  // namespace engine
