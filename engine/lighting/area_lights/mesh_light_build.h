#pragma once

namespace engine {

struct LightRec;

// Makes the facets of a mesh light from the groups linked to it. They shine as their surfaces show, which
// takes a ray tracer. False, and reported, without memory.
bool MeshLightBuild(LightRec& light);

// Works out what holds for all facets together, once none of them will go any more.
void MeshLightFinish(const LightRec& light);

}  // namespace engine
