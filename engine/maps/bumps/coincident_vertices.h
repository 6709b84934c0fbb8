#pragma once

#include "engine/scene/group_records.h"

namespace engine {

// Vertices at the same place, which displacement must leave at the same place: found before it, and brought
// together again behind it. Finding them fails for want of memory only.
bool SortCoincidentVertices(GroupRec& group);
void AverageCoincidentVertices(GroupRec& group);

}  // namespace engine
