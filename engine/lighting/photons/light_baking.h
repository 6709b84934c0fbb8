#pragma once

#include "engine/lighting/photons/baked_light.h"
#include "engine/lighting/photons/photon_file_head.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/scene/shading_sample.h"

// Light that surfaces keep: at their vertices, or in a finer mesh of their facets.
namespace engine {

// Asks the photons, which are those of this light alone. Its file, if it has one, gets a copy when it is to.
void PhmpBakeLight(int32_t light, bool writesFile);

// The same for light that comes from elsewhere. The file, if any, is written on from where it is.
void BakeLightField(const LightPhotonSettings& settings, const LightField& field, FileSpec* file);

// The same light from its file, which stands behind the head. False, with nothing changed, when it doesn't
// fit the groups of the frame.
bool PhmpLoadBakedLight(int32_t light, const PhotonFileHead& head);

// What the surface keeps at the sample's place, for the side that it shows.
Color3 BakedIlluminationAt(const ShadingSampleRec& sample);

}  // namespace engine
