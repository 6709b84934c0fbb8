#pragma once

#include "engine/lighting/curve_table.h"

namespace engine {

struct LightRec;

// How a light's strength falls with the distance: 1 at one distance, by the inverse square beyond it, and
// along a curve in front of it.
struct FalloffRec {
  double distance = 1;        // of full strength
  double centerValue = 1;     // at the light itself
  double shape = 0;           // of the curve, 0 to 1
  double normalization = -1;  // of lights with a surface; negative until the frame is prepared
  CurveTable table;           // over the way to the distance of full strength
};

void FalloffBuildTable(FalloffRec& falloff);
double FalloffCurve(const FalloffRec& falloff, double distance);

// For lights with a surface, which looks smaller from farther away by itself: what the curve adds to that.
double FalloffNormalised(const FalloffRec& falloff, double distance);

// What the curve changes in front of the distance of full strength, for light that thins out by itself.
double FalloffRelative(const FalloffRec& falloff, double distance);

// The light's normalization, and its range: where it becomes too weak to be seen.
void FalloffPrepareLight(LightRec& light);

}  // namespace engine
