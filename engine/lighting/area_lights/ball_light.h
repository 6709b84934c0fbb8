#pragma once

namespace engine {

struct AreaLightQuery;

// A ball looks like a disc from everywhere.
bool EvaluateDisc(AreaLightQuery& query);

}  // namespace engine
