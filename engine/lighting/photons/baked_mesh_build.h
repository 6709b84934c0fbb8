#pragma once

#include "engine/lighting/photons/baked_mesh.h"

namespace engine {

// Gives the group a mesh, still dark, as fine as the frame says. Without memory the run stops.
void BuildBakedMesh(GroupRec& group);

}  // namespace engine
