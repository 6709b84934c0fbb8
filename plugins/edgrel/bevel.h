#pragma once

#include "plugins/edgrel/edge_cache.h"
#include "plugins/edgrel/parameters.h"

namespace plugins {

// How a point of a facet lies to its hard edges.
struct Bevel {
  float closeness = 0;  // 1 on an edge or corner, 0 where the bevel ends
  Vector3 direction;    // of the normal there, if it is asked for
};

// False for a point outside the bevels.
bool EdgrelQueryBevel(const BevelledFacet& facet, const plugin_protocol::Double3& point,
                      const EdgrelParameters& parameters, Bevel& out);

}  // namespace plugins
