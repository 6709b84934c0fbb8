#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

namespace engine {

// How two facets lie to each other as the camera sees them; one of them is drawn earlier.
enum class DepthRelation : uint32_t {
  laterInFront = 1,    // wherever they overlap
  earlierInFront = 2,  // the same
  crossing = 3,        // the depths of their planes decide at each sample
};

// Facets of equal depth: the later one is in front, unless its group is an overlay. A line or a point that
// lies on a surface is in front of it.
DepthRelation CompareFacetDepths(const FacetRec& earlier, const FacetRec& later);

}  // namespace engine
