#pragma once

namespace engine {

struct LightRec;

// Once rays can be traced: parts of an area light with something close before them stop to shine.
void CullBlockedNodes(LightRec& light);

}  // namespace engine
