#pragma once

#include "engine/runtime/axes.h"
#include "engine/runtime/random_numbers.h"

// Where photons go.
namespace engine {

Axes AxesAround(RandomSteps& random, Point normal);  // which is the last one

// Number i of many that fill a cone around the z axis evenly, with its turn around the axis in radians.
Point DirectionInCone(double leastCosine, int64_t i, double turn);
constexpr double kAllAround = -1, kForwards = 0;  // as least cosines

// Light leaves a dull surface most likely along its normal.
Point ScatteredDirection(RandomSteps& random, const Vec3& normal);

}  // namespace engine
