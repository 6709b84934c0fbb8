#pragma once

#include <vector>

#include "engine/scene/group_records.h"

namespace engine {

struct Ball {
  Point middle;
  double radius = 0;
};

Ball BallAround(const GroupRec& group);  // all of its vertices

// A few balls that hold all polygons of the group. Where it is long, or falls into parts, they hold much less
// besides than a single one does.
std::vector<Ball> BallsAround(const GroupRec& group);

// From a place to the nearest polygon, however they divide the surface.
double DistanceToSurface(const GroupRec& group, const Point& place);

}  // namespace engine
